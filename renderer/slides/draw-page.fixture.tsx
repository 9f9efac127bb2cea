/*
 * Draws a page of typed words over the whole window and reads back how the browser has laid it
 * out. drawPage comes first: it empties the body, so one page stands there at a time, and resolves
 * once the text has been fitted. The other functions then search the whole document and measure it
 * as it is at that moment, in px of the window.
 */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import type { LayoutStyle, SlideStyle } from '../../bridge/records/style'
import type { Widget } from '../../bridge/records/widgets'
import { fitStyle } from '../program/margins'
import { DEFAULT_STYLE } from '../program/style'
import { CanvasContext } from './canvas'
import { SermonSlideRenderer } from './SermonSlideRenderer'
import { SlideContentRenderer } from './SlideContentRenderer'
import { WidgetOverlay } from './widgets/WidgetOverlay'

/**
 * Told apart by their keys alone, so a new kind needs a key that no other has.
 */
type Words =
  | { readonly announcement: string }
  | { readonly reading: string; readonly title: string }
  | { readonly verse: string }
  | { readonly points: string[] }
  | { readonly table: string }

/** Draws a page of typed words on the whole window, and waits until it has its final size. */
export async function drawPage(
  words: Words,
  layout: Partial<LayoutStyle> = {},
  widgets: readonly Widget[] = [],
) {
  const screen = document.createElement('div')
  screen.style.cssText = 'position: absolute; inset: 0; container-type: size'
  document.body.replaceChildren(screen)
  const canvas = { width: window.innerWidth, height: window.innerHeight }
  const style = fitStyle({ ...DEFAULT_STYLE, layout: { ...DEFAULT_STYLE.layout, ...layout } }, canvas)
  // Without flushSync React may render later, and the frames awaited below could pass before there
  // is a page.
  flushSync(() =>
    createRoot(screen).render(
      <CanvasContext value={{ ...canvas, widgets }}>
        {drawWords(words, style)}
        <WidgetOverlay widgets={widgets} />
      </CanvasContext>,
    ),
  )
  // Callbacks of a frame run before its layout and its ResizeObserver reports. The second one
  // therefore comes after a whole frame in which the text could be fitted.
  await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)))
}

function drawWords(words: Words, style: SlideStyle) {
  if ('announcement' in words)
    return <SlideContentRenderer type="announcement" content={words.announcement} style={style} />
  if ('reading' in words)
    return <SlideContentRenderer type="bible" title={words.title} content={words.reading} style={style} />
  // Points are what is left when no other key is found. One of them counts as revealed, the others
  // are still to come.
  const page =
    'table' in words
      ? ({ sermonProjectionType: 'table', content: words.table } as const)
      : 'verse' in words
        ? ({ sermonProjectionType: 'verse', content: words.verse } as const)
        : ({
            sermonProjectionType: 'points',
            sermonReveal: { enabled: true, items: words.points, revealedCount: 1 },
          } as const)
  return <SermonSlideRenderer data={{ type: 'sermon', style, ...page }} />
}

/** What each line of some words says. */
export function readLines(selector: string): string[] {
  const range = document.createRange()
  return Array.from(document.querySelectorAll(selector)).flatMap((words) => {
    // Letters whose boxes end at the same height form a line, in the order in which the lines are
    // first met.
    const lines = new Map<number, string>()
    const texts = document.createTreeWalker(words, NodeFilter.SHOW_TEXT)
    while (texts.nextNode()) {
      const text = texts.currentNode as Text
      for (const [place, letter] of [...text.data].entries()) {
        range.setStart(text, place)
        range.setEnd(text, place + 1)
        const { bottom, width } = range.getBoundingClientRect()
        // Line breaks and collapsed blanks take up no width and are left out.
        if (width > 0) lines.set(bottom, (lines.get(bottom) ?? '') + letter)
      }
    }
    // Fitting may bind the last two words with a no-break space, which reads as a blank here.
    return Array.from(lines.values(), (line) => line.replaceAll('\u00a0', ' ').trim())
  })
}

/** Where the lines of some words begin and end. */
export function findLines(selector: string) {
  return Array.from(document.querySelectorAll(selector)).flatMap((words) => {
    const range = document.createRange()
    range.selectNodeContents(words)
    const lines = new Map<number, { left: number; right: number }>()
    for (const { bottom, left, right } of range.getClientRects()) {
      const line = lines.get(bottom)
      // Pieces of one line are joined: 10 to 50 and 50 to 90 give 10 to 90.
      lines.set(bottom, {
        left: Math.min(left, line?.left ?? left),
        right: Math.max(right, line?.right ?? right),
      })
    }
    return [...lines.values()]
  })
}

export const findBoxes = (selector: string) =>
  Array.from(document.querySelectorAll(selector), (element) => {
    const { top, right, bottom, left } = element.getBoundingClientRect()
    return { top, right, bottom, left }
  })

export function copyPage(): string {
  // The selection stays on the page afterwards.
  getSelection()?.selectAllChildren(document.body)
  return String(getSelection())
}
