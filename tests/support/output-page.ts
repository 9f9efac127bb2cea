import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { until } from './selvane'

/** What the people in front of a screen see. */
export interface Picture {
  /** line by line, without what stands in the corners */
  readonly text: string
  /** the title and position in the corner */
  readonly header?: string
  /** the name of the file behind the text, or its colour */
  readonly background?: string
  /** the name of the picture or film that is the page itself */
  readonly page?: string
  /** the lines that come next */
  readonly next?: string
}

/** The page of one projector window. */
export class OutputPage {
  constructor(readonly page: Page) {}

  /** What the screen shows; nothing while one page still gives way to another. */
  read(): Promise<Picture | null> {
    return this.page.evaluate(readPicture)
  }

  settled(): Promise<Picture> {
    return until('a page at rest', () => this.read())
  }

  /** Waits until the screen shows a picture with these parts. */
  async shows(picture: Partial<Picture>): Promise<void> {
    await expect.poll(() => this.read()).toMatchObject(picture)
  }

  async isEmpty(): Promise<boolean> {
    return (await this.page.$('.slide-display.empty')) !== null
  }

  hasBrokenPictures(): Promise<boolean> {
    return this.page.$$eval('img', (images) => images.some((image) => image.complete && !image.naturalWidth))
  }

  size() {
    return this.page.evaluate(() => ({ width: innerWidth, height: innerHeight }))
  }

  /** Remembers an element, to tell later whether it is still the same one. */
  async marks(selector: string) {
    const element = await this.page.waitForSelector(selector)
    return {
      isStillThere: () =>
        element.evaluate((marked, selector) => document.querySelector(selector) === marked, selector),
      /** of a video, in seconds */
      position: () => element.evaluate((video) => (video as HTMLVideoElement).currentTime),
    }
  }

  /** Keeps the page busy with an endless loop. Answers how to end it. */
  async hangs(): Promise<() => Promise<unknown>> {
    const session = await this.page.context().newCDPSession(this.page)
    session.send('Runtime.evaluate', { expression: 'while (true);' }).catch(() => {})
    return () => session.send('Runtime.terminateExecution')
  }

  /** Ends the page's process, as a fault in a graphics driver does. */
  async crashes(): Promise<void> {
    const session = await this.page.context().newCDPSession(this.page)
    // The answer never comes.
    session.send('Page.crash').catch(() => {})
    await until('the end of the crashed page', () => this.page.isClosed())
  }
}

/** Runs in the page. */
function readPicture(): Picture | null {
  const layer = document.querySelector<HTMLElement>('.current')
  const backgrounds = [...document.querySelectorAll<HTMLElement>('.slide-background')]
  if (!layer || document.querySelector('.prev') || backgrounds.length > 1) return null

  const lines =
    'h1, p, li, td, th, .sermon-verse-text, .sermon-verse-ref, .sermon-title-subtitle, .video-overlay-text'
  const texts = [...layer.querySelectorAll<HTMLElement>(lines)]
    // Points still to come are there, but nobody sees them.
    .filter((line) => !line.classList.contains('hidden'))
    .map((line) => line.textContent.trim())

  const fileName = (address: string | null | undefined) =>
    address ? decodeURIComponent(address).split('/').at(-1) : undefined
  const drawnBehind = (element: HTMLElement | null | undefined) =>
    /url\("(.*)"\)/.exec(element?.style.backgroundImage ?? '')?.[1]
  const [background] = backgrounds
  const picture = background?.getAttribute('src') ?? drawnBehind(background)
  const page =
    layer.querySelector('img')?.src ??
    layer.querySelector('video')?.src ??
    drawnBehind(layer.querySelector<HTMLElement>('.sermon-image-bg'))
  const corner = [...layer.querySelectorAll('.slide-header-info > span')].map((part) => part.textContent)
  return {
    text: texts.filter(Boolean).join('\n'),
    header: corner.join(' ') || undefined,
    background: fileName(picture) ?? background?.style.backgroundColor,
    page: fileName(page),
    next: document.querySelector('.slide-teleprompter-next')?.textContent,
  }
}
