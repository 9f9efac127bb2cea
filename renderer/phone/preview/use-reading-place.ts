import { type RefObject, useLayoutEffect } from 'react'
import { type ReadingPlace, usePhone } from '../phone-store'

/**
 * Keeps the line at the upper edge of a text there: after a film in the middle of the sermon, a look at its pages, a phone
 * that was turned or has slept. The text lies in a box that scrolls, with one element for each line.
 */
export function useReadingPlace(textRef: RefObject<HTMLElement | null>, slideId: string): void {
  useLayoutEffect(() => {
    const text = textRef.current
    const box = text?.parentElement
    if (!text || !box) return
    let width = 0
    const goBack = () => {
      width = text.clientWidth
      goTo(box, text, usePhone.getState().places[slideId])
    }
    const note = () => {
      // The box has moved by itself, since the phone was turned.
      if (text.clientWidth !== width) return
      const place = findPlace(box, text)
      usePhone.setState(({ places }) => ({ places: { ...places, [slideId]: place } }))
    }
    goBack()
    const observer = new ResizeObserver(goBack)
    observer.observe(text)
    box.addEventListener('scroll', note, { passive: true })
    return () => {
      observer.disconnect()
      box.removeEventListener('scroll', note)
    }
  }, [textRef, slideId])
}

function goTo(
  box: HTMLElement,
  text: HTMLElement,
  { line = 0, passed = 0 }: Partial<ReadingPlace> = {},
): void {
  const place = text.children[line]?.getBoundingClientRect()
  const isAtStart = !place || (line === 0 && passed === 0)
  const moved = isAtStart
    ? -box.scrollTop
    : place.top + passed * place.height - box.getBoundingClientRect().top
  box.scrollTop += moved
}

function findPlace(box: HTMLElement, text: HTMLElement): ReadingPlace {
  const edge = box.getBoundingClientRect().top
  const lines = [...text.children].map((line) => line.getBoundingClientRect())
  const line = Math.max(
    0,
    lines.findIndex(({ bottom }) => bottom > edge),
  )
  const { top, height } = lines[line]
  return { line, passed: Math.max(0, (edge - top) / height) }
}
