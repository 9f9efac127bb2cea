import { type RefObject, useLayoutEffect } from 'react'
import type { Widget } from '../../../bridge/records/widgets'

const GAP = 12

/** A page has its title and its singers in the upper corners. Where a widget stands, they move below it. */
export function useCornerRoom(
  canvasRef: RefObject<HTMLElement | null>,
  widgets: readonly Widget[] | undefined,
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
  }, [canvasRef, widgets])
}
