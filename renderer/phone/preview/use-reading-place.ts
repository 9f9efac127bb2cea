import { type RefObject, useLayoutEffect } from 'react'
import { type ReadingPlace, usePhone } from '../phone-store'

/**
 * Keeps the line at the upper edge of a text there: after a film in the middle of the sermon, a look at its pages, a phone
 * that was turned or has slept, and while somebody corrects the text. It lies in a box that scrolls, with one element for
 * each line.
 */
export function useReadingPlace(textRef: RefObject<HTMLElement | null>, slideId: string, text: string): void {
  useLayoutEffect(() => {
    const article = textRef.current
    const box = article?.parentElement
    if (!article || !box) return
    const lines = text.split('\n')
    let width = 0
    const goBack = () => {
      width = article.clientWidth
      goTo(box, article, findAgain(usePhone.getState().places[slideId] ?? START, lines))
    }
    const note = () => {
      // The box has moved by itself, since the phone was turned.
      if (article.clientWidth !== width) return
      const place = findTopLine(box, article, lines)
      usePhone.setState(({ places }) => ({ places: { ...places, [slideId]: place } }))
    }
    goBack()
    const observer = new ResizeObserver(goBack)
    observer.observe(article)
    box.addEventListener('scroll', note, { passive: true })
    return () => {
      observer.disconnect()
      box.removeEventListener('scroll', note)
    }
  }, [textRef, slideId, text])
}

type Position = Pick<ReadingPlace, 'line' | 'passed'>

const START: ReadingPlace = { line: 0, words: [], passed: 0 }

/** A place belongs to words. Where none of them are left, it is another sermon, which is read from its start. */
function findAgain({ line: before, words, passed }: ReadingPlace, lines: readonly string[]): Position {
  for (const [offset, known] of words.entries()) {
    const distance = (line: number) => Math.abs(line - offset - before)
    const [found = -1] = [...lines.keys()]
      .filter((line) => known.trim() && lines[line] === known)
      .toSorted((one, other) => distance(one) - distance(other))
    if (found >= offset) return { line: found - offset, passed }
  }
  return START
}

function goTo(box: HTMLElement, article: HTMLElement, { line, passed }: Position): void {
  const place = article.children[line]?.getBoundingClientRect()
  const isAtStart = !place || (line === 0 && passed === 0)
  const moved = isAtStart
    ? -box.scrollTop
    : place.top + passed * place.height - box.getBoundingClientRect().top
  box.scrollTop += moved
}

/** Of the lines on the screen: the one that is being read may just be corrected. */
const KNOWN_LINES = 5

function findTopLine(box: HTMLElement, article: HTMLElement, lines: readonly string[]): ReadingPlace {
  const edge = box.getBoundingClientRect().top
  const places = [...article.children].map((line) => line.getBoundingClientRect())
  const line = Math.max(
    0,
    places.findIndex(({ bottom }) => bottom > edge),
  )
  const { top, height } = places[line]
  return {
    line,
    words: lines.slice(line, line + KNOWN_LINES),
    passed: Math.max(0, (edge - top) / height),
  }
}
