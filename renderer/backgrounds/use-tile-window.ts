import { type CSSProperties, type RefObject, startTransition, useLayoutEffect, useState } from 'react'
import { followSight } from '../ui/follow-sight'

const GAP = 12
/** px around the tiles, for the frame of a chosen or focused one */
const FRAME = 3
/** above and below what is in sight */
const SPARE_ROWS = 2
interface View {
  readonly columns: number
  readonly firstRow: number
  readonly endRow: number
}

/** for a page that isn't laid out: hidden, or in a test */
const NO_LAYOUT: View = { columns: 1, firstRow: 0, endRow: 24 }

const sameView = (one: View, other: View) =>
  one.columns === other.columns && one.firstRow === other.firstRow && one.endRow === other.endRow

interface TileSize {
  readonly width: number
  readonly height: number
}

/** Places the tiles of a grid, and tells which are near enough to be drawn: a library may hold thousands. */
export function useTileWindow(
  grid: RefObject<HTMLElement | null>,
  count: number,
  { width, height }: TileSize,
) {
  const [view, setView] = useState<View>()
  const rowHeight = height + GAP

  // A grid that comes back from an empty library is another element.
  const isEmpty = count === 0
  useLayoutEffect(() => {
    const element = grid.current
    if (!element || isEmpty) return
    const scroller = findScroller(element)
    const look = (): View => {
      const columns = Math.max(1, Math.floor((element.clientWidth - 2 * FRAME + GAP) / (width + GAP)))
      const above = scroller.getBoundingClientRect().top - element.getBoundingClientRect().top
      const firstRow = Math.max(0, Math.floor(above / rowHeight) - SPARE_ROWS)
      const endRow = Math.ceil((above + scroller.clientHeight) / rowHeight) + SPARE_ROWS
      return { columns, firstRow, endRow }
    }
    // Nothing must ever wait for the tiles: neither a click that opens the grid nor a scroll that passes them.
    const follow = () => {
      if (element.clientWidth === 0) return
      const now = look()
      startTransition(() => setView((before) => (before && sameView(before, now) ? before : now)))
    }
    // Their places are known at once.
    const isShown = element.clientWidth > 0
    const now = isShown ? look() : NO_LAYOUT
    setView((before) => {
      if (!before) return isShown ? { ...now, endRow: 0 } : now
      return isShown && before.columns !== now.columns ? { ...before, columns: now.columns } : before
    })
    follow()
    return followSight(scroller, follow, element)
  }, [grid, isEmpty, width, rowHeight])

  const columns = view?.columns ?? 1
  return {
    style: { height: Math.ceil(count / columns) * rowHeight - GAP + 2 * FRAME } satisfies CSSProperties,
    isNear: (index: number) => {
      if (!view) return false
      const row = Math.floor(index / columns)
      return row >= view.firstRow && row < view.endRow
    },
    placeOf: (index: number): CSSProperties => ({
      left: FRAME + (index % columns) * (width + GAP),
      top: FRAME + Math.floor(index / columns) * rowHeight,
    }),
  }
}

/**
 * Tells which tiles of a row that is walked sideways are near enough to be drawn. `lead` other tiles stand before
 * them. What is left out keeps its room.
 */
export function useRowWindow(row: RefObject<HTMLElement | null>, count: number, width: number, lead: number) {
  const [view, setView] = useState({ first: 0, end: 24 })
  const step = width + GAP
  useLayoutEffect(() => {
    const element = row.current
    if (!element) return
    const follow = () => {
      if (element.clientWidth === 0) return
      const start = element.scrollLeft - lead * step
      const first = Math.max(0, Math.floor(start / step) - SPARE_ROWS)
      const end = Math.max(first, Math.ceil((start + element.clientWidth) / step) + SPARE_ROWS)
      startTransition(() =>
        setView((before) => (before.first === first && before.end === end ? before : { first, end })),
      )
    }
    return followSight(element, follow)
  }, [row, step, lead])

  // A search may leave fewer than the row has been walked.
  const first = Math.min(view.first, count)
  const end = Math.min(view.end, count)
  const roomFor = (tiles: number): CSSProperties => ({ flex: 'none', width: Math.max(0, tiles * step - GAP) })
  return { first, end, before: roomFor(first), after: roomFor(count - end) }
}

function findScroller(element: HTMLElement): HTMLElement {
  let scroller = element.parentElement
  while (scroller && !/auto|scroll/.test(getComputedStyle(scroller).overflowY))
    scroller = scroller.parentElement
  return scroller ?? document.documentElement
}
