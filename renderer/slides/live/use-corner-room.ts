import { type RefObject, useLayoutEffect } from 'react'
import type { Widget } from '../../../bridge/records/widgets'

const GAP = 12

/**
 * A page has its title and its singers in the upper corners. Where a widget stands, they move below it. What comes next
 * moves above one that would lie on it.
 */
export function useCornerRoom(
  canvasRef: RefObject<HTMLElement | null>,
  widgets: readonly Widget[] | undefined,
  next: string | undefined,
): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: the widgets are measured on the page, not read here
  useLayoutEffect(() => {
    const canvas = canvasRef.current
    if (!canvas) return
    for (const corner of ['top-left', 'top-right']) {
      const inCorner = canvas.querySelectorAll<HTMLElement>(`.widget-container[data-position="${corner}"]`)
      const ends = [...inCorner].map((widget) => widget.offsetTop + widget.offsetHeight)
      const room = ends.length > 0 ? `${Math.max(...ends) + GAP}px` : null
      canvas.style.setProperty(`--below-${corner}`, room)
    }
    const below = next ? findBelow(canvas) : 0
    canvas.style.setProperty('--below-next', below > 0 ? `${below + GAP}px` : null)
  }, [canvasRef, widgets, next])
}

/** How far the widgets reach up from the lower edge that lie where the next lines are. */
function findBelow(canvas: HTMLElement): number {
  const next = canvas.querySelector('.slide-teleprompter-next')
  if (!next) return 0
  const range = document.createRange()
  range.selectNodeContents(next)
  const lines = [...range.getClientRects()]
  const atEdge = canvas.querySelectorAll<HTMLElement>(
    '.widget-container[data-position^="bottom"]:not([data-widget="svg-animation"])',
  )
  const covering = [...atEdge].filter((widget) => {
    const { left, right } = widget.getBoundingClientRect()
    return lines.some((line) => line.left < right && line.right > left)
  })
  return Math.max(0, ...covering.map(({ offsetTop }) => canvas.offsetHeight - offsetTop))
}
