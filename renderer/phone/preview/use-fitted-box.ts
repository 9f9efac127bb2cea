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

/** Of their size. Letters give up no more of it for lines that end where a reader would pause, as on the wall. */
const LEAST_FOR_PHRASES = 0.5

function fitBox(box: HTMLElement): void {
  const size = drawAsItFits(box, 'anywhere')
  const sizeOfPhrases = drawAsItFits(box, 'normal')
  if (sizeOfPhrases < size * LEAST_FOR_PHRASES) drawAsItFits(box, 'anywhere')
}

/** Answers the size. `mayEnd`: where a line may end that has no better place for it. */
function drawAsItFits(box: HTMLElement, mayEnd: 'anywhere' | 'normal'): number {
  const draw = (size: number) => box.style.setProperty('--fit', String(size))
  box.style.overflowWrap = mayEnd
  draw(1)
  if (isInside(box)) return 1
  let [tooSmall, tooLarge] = [SMALLEST, 1]
  for (let step = 0; step < 7; step++) {
    const size = (tooSmall + tooLarge) / 2
    draw(size)
    if (isInside(box)) tooSmall = size
    else tooLarge = size
  }
  draw(tooSmall)
  return tooSmall
}

function isInside(box: HTMLElement): boolean {
  const text = box.firstElementChild as HTMLElement
  const { paddingTop, paddingBottom } = getComputedStyle(box)
  const room = box.clientHeight - Number.parseFloat(paddingTop) - Number.parseFloat(paddingBottom)
  return text.offsetHeight <= room && text.scrollWidth <= text.clientWidth
}
