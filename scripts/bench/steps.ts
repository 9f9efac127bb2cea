// Steps through a long programme and sees when the new text is there.
import { join } from 'node:path'
import type { CDPSession, Page } from 'playwright-core'
import type { ProgramDocument, Slide, Widget } from '../../bridge/records'
import { DEFAULT_STYLE } from '../../renderer/program/style'
import { makeSampleMedia, SAMPLE_OUTPUTS, writeProgram } from '../../tests/support/sample-program'
import { type Selvane, until } from '../../tests/support/selvane'

const MB = 1024 * 1024

/** 200 songs over a bright video, so that a black picture would stand out. */
export async function writeLongProgram(
  folder: string,
  globalWidgets: readonly Widget[] = [],
): Promise<string> {
  const media = await makeSampleMedia(folder)
  const program = Array.from(
    { length: 200 },
    (_, index): Slide => ({
      type: 'lyrics',
      id: `song-${index}`,
      title: `第 ${index + 1} 首`,
      sections: Array.from(
        { length: 4 },
        (_, section) => `第 ${index + 1} 首 第 ${section + 1} 段\n照亮我今天要走的路`,
      ),
      currentSection: 0,
    }),
  )
  const document: ProgramDocument = {
    program,
    defaultStyle: { ...DEFAULT_STYLE, background: { type: 'video', path: media.film } },
    profiles: SAMPLE_OUTPUTS.map((output) => ({ ...output, styleOverrides: {} })),
    displayAssignments: {},
    globalWidgets,
  }
  return writeProgram(join(folder, `long-${globalWidgets.length}.qz`), document)
}

/** Where keys are pressed, and where the text appears. */
export interface Setting {
  readonly keys: Page
  readonly screens: readonly Page[]
}

declare global {
  interface Window {
    /** when the last key was pressed, or the last new text painted; in ms since 1970 */
    happened?: number
  }
}

export async function watch({ keys, screens }: Setting): Promise<void> {
  await keys.evaluate(() => {
    const listen = (event: KeyboardEvent) => {
      window.happened = performance.timeOrigin + event.timeStamp
    }
    addEventListener('keydown', listen, true)
  })
  for (const page of screens) await page.evaluate(noticeNewText)
}

/** Runs in the page. Its transition doesn't count: the text is there when it begins to appear. */
function noticeNewText(): void {
  const afterPainting = (act: () => void) => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = act
    port2.postMessage('')
  }
  let lastFrame: unknown
  const followFrames = () => {
    afterPainting(() => {
      lastFrame = document.timeline.currentTime
    })
    requestAnimationFrame(followFrames)
  }
  followFrames()

  let shown = ''
  const look = () => {
    const layer = document.querySelector<HTMLElement>('.current')
    const text = layer?.querySelector('p')?.textContent ?? ''
    if (text === shown || layer?.style.opacity !== '1') return
    shown = text
    const notice = () =>
      afterPainting(() => {
        window.happened = performance.timeOrigin + performance.now()
      })
    // A change made while a frame is prepared is painted with it, any other with the next.
    if (document.timeline.currentTime === lastFrame) requestAnimationFrame(notice)
    else notice()
  }
  new MutationObserver(look).observe(document.documentElement, {
    subtree: true,
    childList: true,
    characterData: true,
    attributes: true,
    attributeFilter: ['style', 'class'],
  })
}

/** From the key to the new text on each screen, in ms. */
export async function timeStep({ keys, screens }: Setting): Promise<number[]> {
  for (const page of screens) {
    await page.evaluate(() => {
      window.happened = undefined
    })
  }
  await keys.keyboard.press('ArrowDown')
  const pressed = await keys.evaluate(() => window.happened!)
  const painted = await Promise.all(
    screens.map((page) => until('the new text', () => page.evaluate(() => window.happened))),
  )
  // The transition ends before the next step.
  await new Promise((resolve) => setTimeout(resolve, 300))
  return painted.map((time) => time - pressed)
}

export async function stepThrough(page: Page, count: number, pause: number): Promise<void> {
  for (let step = 0; step < count; step++) {
    // There and back again, a song at a time.
    await page.keyboard.press(step % 8 < 4 ? 'ArrowDown' : 'ArrowUp')
    if (pause) await new Promise((resolve) => setTimeout(resolve, pause))
  }
}

/** What is really in use, in MB: garbage is collected first where that can be asked for. */
export async function measureMemory(
  program: Selvane,
  { keys, screens }: Setting,
): Promise<Record<string, number>> {
  const readHeap = async (page: Page) => {
    const session: CDPSession = await page.context().newCDPSession(page)
    await session.send('HeapProfiler.collectGarbage')
    const { usedSize } = await session.send('Runtime.getHeapUsage')
    await session.detach()
    return usedSize / MB
  }
  return {
    editor: await readHeap(keys),
    screen: await readHeap(screens[0]),
    'main process': program.memory / MB,
  }
}

export const signed = (size: number) => `${size < 0 ? '−' : '+'}${Math.abs(size).toFixed(0)}`
