import { type RefObject, useLayoutEffect } from 'react'

/** Shares of the layer's height: what may stick out before text counts as cut, and the room left after shrinking. */
const TOLERANCE = 0.01
const MARGIN = 0.04
const SMALLEST = 0.25

/**
 * Text that would run off the picture is drawn just small enough to be read whole: a long announcement, or verses
 * that were divided for a larger screen. Text that fits is left alone. `text` is anything that changes with it.
 */
export function useFittedText(layerRef: RefObject<HTMLElement | null>, text: unknown): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: the text is measured on the page, not read here
  useLayoutEffect(() => {
    const layer = layerRef.current
    if (!layer) return
    const fit = () => fitText(layer)
    // Reports once at the start too, after layout and before the picture is painted.
    const observer = new ResizeObserver(fit)
    observer.observe(layer)
    document.fonts?.addEventListener('loadingdone', fit)
    return () => {
      observer.disconnect()
      document.fonts?.removeEventListener('loadingdone', fit)
    }
  }, [layerRef, text])
}

export function fitText(layer: HTMLElement): void {
  const blocks = [...layer.children].filter(
    (child): child is HTMLElement => child instanceof HTMLElement && !child.matches('.slide-corner'),
  )
  const draw = (size: number) => {
    for (const block of blocks) block.style.zoom = size === 1 ? '' : String(size)
  }
  draw(1)
  if (blocks.length === 0 || isInside(layer, blocks, -TOLERANCE)) return
  let [tooSmall, tooLarge] = [SMALLEST, 1]
  for (let step = 0; step < 6; step++) {
    const size = (tooSmall + tooLarge) / 2
    draw(size)
    if (isInside(layer, blocks, MARGIN)) tooSmall = size
    else tooLarge = size
  }
  draw(tooSmall)
}

/** Compares places on the screen, so a layer that is being moved or scaled gives the same answer. */
function isInside(layer: HTMLElement, blocks: readonly HTMLElement[], margin: number): boolean {
  const frame = layer.getBoundingClientRect()
  const room = frame.height * margin
  const last = blocks[blocks.length - 1]
  const top = blocks[0].getBoundingClientRect().top
  // The space below the last paragraph may be cut.
  const bottom = (last.lastElementChild ?? last).getBoundingClientRect().bottom
  return top >= frame.top + room && bottom <= frame.bottom - room
}
