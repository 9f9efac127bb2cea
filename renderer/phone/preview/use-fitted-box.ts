import { type RefObject, useLayoutEffect } from 'react'

const SMALLEST = 0.15

/**
 * Verses were divided for a screen on the wall. Where they don't fit on the phone, the box with its margins is drawn
 * smaller as a whole. `content` is anything that changes with the text.
 */
export function useFittedBox(boxRef: RefObject<HTMLElement | null>, content: unknown): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: the text is measured on the page, not read here
  useLayoutEffect(() => {
    const box = boxRef.current
    const area = box?.parentElement
    if (!box || !area) return
    // Reports once at the start too, before the picture is painted.
    const observer = new ResizeObserver(() => fitBox(box))
    observer.observe(area)
    return () => observer.disconnect()
  }, [boxRef, content])
}

function fitBox(box: HTMLElement): void {
  const draw = (size: number) => box.style.setProperty('--fit', String(size))
  draw(1)
  if (isInside(box)) return
  let [tooSmall, tooLarge] = [SMALLEST, 1]
  for (let step = 0; step < 7; step++) {
    const size = (tooSmall + tooLarge) / 2
    draw(size)
    if (isInside(box)) tooSmall = size
    else tooLarge = size
  }
  draw(tooSmall)
}

function isInside(box: HTMLElement): boolean {
  const text = box.firstElementChild as HTMLElement
  const { paddingTop, paddingBottom } = getComputedStyle(box)
  const room = box.clientHeight - Number.parseFloat(paddingTop) - Number.parseFloat(paddingBottom)
  return text.offsetHeight <= room && text.scrollWidth <= text.clientWidth
}
