import type { Page } from 'playwright-core'
import { expect } from 'vitest'

/** What the people in front of a screen see. */
export interface Picture {
  /** line by line, without what stands in the corners */
  readonly text: string
  /** the title and position in the corner */
  readonly header?: string
  /** the name of the file behind the text, or its colour */
  readonly background?: string
  /** the name of the picture that is the page itself */
  readonly page?: string
  /** the lines that come next */
  readonly next?: string
}

/** The page of one projector window. */
export class OutputPage {
  constructor(readonly page: Page) {}

  /** What the screen shows once the last page has left it. */
  read(): Promise<Picture | null> {
    return this.page.evaluate(() => {
      const layer = document.querySelector<HTMLElement>('.current')
      if (!layer || document.querySelector('.prev')) return null
      const fileName = (address: string | null | undefined) =>
        address ? decodeURIComponent(address).split('/').at(-1) : undefined
      const pictureIn = (style: CSSStyleDeclaration) => /url\("(.*)"\)/.exec(style.backgroundImage)?.[1]

      // Points still to come are there, but nobody sees them.
      const texts = [...layer.querySelectorAll<HTMLElement>('h1, p, li, td, th, .sermon-verse-text, .sermon-verse-ref, .sermon-title-subtitle, .video-overlay-text')]
      const isSeen = (element: HTMLElement) => getComputedStyle(element).opacity !== '0' && !element.closest('.hidden')
      const backgrounds = document.querySelectorAll<HTMLElement>('.slide-background')
      const background = backgrounds[backgrounds.length - 1]
      const colour = background && getComputedStyle(background).backgroundColor
      const find = (selector: string) => document.querySelector(selector)?.textContent ?? undefined
      return {
        text: texts.filter(isSeen).map((element) => element.innerText.trim()).filter(Boolean).join('\n'),
        header: layer.querySelector<HTMLElement>('.slide-header-info')?.innerText.replace(/\s+/g, ' '),
        background: background
          ? (fileName(background.getAttribute('src') ?? pictureIn(background.style)) ?? colour)
          : undefined,
        page: fileName(layer.querySelector('img')?.src ?? layer.querySelector('video')?.src),
        next: find('.slide-teleprompter-next'),
      }
    })
  }

  /** Waits until the screen shows a picture with these parts. */
  async shows(picture: Partial<Picture>): Promise<void> {
    await expect.poll(() => this.read(), { timeout: 10_000 }).toMatchObject(picture)
  }

  async isEmpty(): Promise<boolean> {
    return (await this.page.$('.slide-display.empty')) !== null
  }
}
