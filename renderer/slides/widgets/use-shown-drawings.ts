import { useEffect, useState } from 'react'
import { DRAWINGS_ON_SCREEN } from '../../../bridge/checks/limits'
import type { Widget } from '../../../bridge/records/widgets'

/** What the window's drawings were when it lost them. */
let lost: readonly string[] = []

/**
 * The drawings that can be shown. Those of a window share one process. One that can't be drawn takes the others along, and
 * the shell says so. They are left out until they aren't the same any more: tried again on each page, it would wear out a
 * small computer.
 */
export function useShownDrawings(widgets: readonly Widget[]): readonly Widget[] {
  const drawings = widgets.filter((widget) => widget.type === 'svg-animation').slice(0, DRAWINGS_ON_SCREEN)
  const [, draw] = useState(lost)
  useEffect(() => {
    const lose = () => {
      lost = drawings.map(({ svgContent }) => svgContent)
      draw(lost)
    }
    window.addEventListener('shell:frames-lost', lose)
    return () => window.removeEventListener('shell:frames-lost', lose)
  })
  const areLost =
    drawings.length === lost.length && drawings.every(({ svgContent }, index) => svgContent === lost[index])
  return areLost ? [] : drawings
}
