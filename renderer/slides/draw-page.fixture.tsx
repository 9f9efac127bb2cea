import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { DEFAULT_STYLE } from '../program/style'
import { SermonSlideRenderer } from './SermonSlideRenderer'
import { SlideContentRenderer } from './SlideContentRenderer'

/** Draws a page of typed words and waits until it has its final size. */
export async function drawPage(
  page: { readonly announcement: string } | { readonly points: string[] } | { readonly table: string },
) {
  const screen = document.createElement('div')
  screen.style.cssText = 'position: absolute; inset: 0; container-type: size'
  document.body.replaceChildren(screen)
  flushSync(() =>
    createRoot(screen).render(
      'table' in page ? (
        <SermonSlideRenderer
          data={{
            type: 'sermon',
            style: DEFAULT_STYLE,
            sermonProjectionType: 'table',
            content: page.table,
          }}
        />
      ) : 'points' in page ? (
        <SermonSlideRenderer
          data={{
            type: 'sermon',
            style: DEFAULT_STYLE,
            sermonProjectionType: 'points',
            sermonReveal: { enabled: true, items: page.points, revealedCount: 1 },
          }}
        />
      ) : (
        <SlideContentRenderer type="announcement" content={page.announcement} style={DEFAULT_STYLE} />
      ),
    ),
  )
  await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)))
}

/** Where the lines of some words begin and end. */
export function findLines(selector: string) {
  return Array.from(document.querySelectorAll(selector)).flatMap((words) => {
    const range = document.createRange()
    range.selectNodeContents(words)
    const lines = new Map<number, { left: number; right: number }>()
    for (const { bottom, left, right } of range.getClientRects()) {
      const line = lines.get(bottom)
      lines.set(bottom, {
        left: Math.min(left, line?.left ?? left),
        right: Math.max(right, line?.right ?? right),
      })
    }
    return [...lines.values()]
  })
}

/** What each line begins with. */
export function findFirstLetters(selector: string): string[] {
  const range = document.createRange()
  return Array.from(document.querySelectorAll(selector)).flatMap((words) => {
    const first = new Map<number, string>()
    const texts = document.createTreeWalker(words, NodeFilter.SHOW_TEXT)
    for (let text = texts.nextNode(); text; text = texts.nextNode()) {
      for (const [place, letter] of [...String(text.textContent)].entries()) {
        range.setStart(text, place)
        range.setEnd(text, place + 1)
        const { top } = range.getBoundingClientRect()
        if (!first.has(top)) first.set(top, letter)
      }
    }
    return [...first.values()]
  })
}

export function copyPage(): string {
  getSelection()?.selectAllChildren(document.body)
  return String(getSelection())
}
