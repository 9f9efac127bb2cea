import { type RefObject, useLayoutEffect } from 'react'
import type { Widget } from '../../../bridge/records/widgets'

const GAP = 12
/** So far from the lower edge the next lines end where nothing is in their way. */
const EDGE = 24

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
      // A marquee at the upper edge runs through both.
      const inCorner = canvas.querySelectorAll<HTMLElement>(
        `.widget-container:is([data-position="${corner}"], [data-position^="top"][data-widget="marquee"])`,
      )
      const ends = [...inCorner].map((widget) => widget.offsetTop + widget.offsetHeight)
      const room = ends.length > 0 ? `${Math.max(...ends) + GAP}px` : null
      canvas.style.setProperty(`--below-${corner}`, room)
    }
    const below = next ? findBelow(canvas) : 0
    canvas.style.setProperty('--below-next', below > 0 ? `${below + GAP}px` : null)
  }, [canvasRef, widgets, next])
}

/**
 * How far the widgets reach up from the lower edge that lie in the middle of the next lines. Beside the middle they only
 * touch long ones, and the page would jump from one to the next.
 */
function findBelow(canvas: HTMLElement): number {
  const next = canvas.querySelector<HTMLElement>('.slide-teleprompter-next')
  if (!next) return 0
  const atEdge = canvas.querySelectorAll<HTMLElement>(
    '.widget-container[data-position^="bottom"]:not([data-widget="svg-animation"])',
  )
  const edge = canvas.getBoundingClientRect()
  const middle = edge.left + edge.width / 2
  const scale = edge.height / canvas.offsetHeight
  const reach = (place: number) => (edge.bottom - place) / scale
  // Somebody may have moved a widget far from its corner: what lies above the lines needs no room below them.
  const covering = [...atEdge]
    .map((widget) => widget.getBoundingClientRect())
    .filter(({ left, right }) => left < middle && right > middle)
    .filter(({ bottom }) => reach(bottom) < next.offsetHeight + EDGE)
  return Math.max(0, ...covering.map(({ top }) => reach(top)))
}
