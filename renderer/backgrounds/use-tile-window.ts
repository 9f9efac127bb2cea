import { type CSSProperties, type RefObject, startTransition, useLayoutEffect, useState } from 'react'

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
    const look = (spareRows: number) => {
      if (element.clientWidth === 0) {
        setView((before) => before ?? NO_LAYOUT)
        return
      }
      const columns = Math.max(1, Math.floor((element.clientWidth - 2 * FRAME + GAP) / (width + GAP)))
      const above = scroller.getBoundingClientRect().top - element.getBoundingClientRect().top
      const firstRow = Math.max(0, Math.floor(above / rowHeight) - spareRows)
      const endRow = Math.ceil((above + scroller.clientHeight) / rowHeight) + spareRows
      setView((before) =>
        before?.columns === columns && before.firstRow === firstRow && before.endRow === endRow
          ? before
          : { columns, firstRow, endRow },
      )
    }
    // A fast scroll must never wait for the tiles that it passes.
    const follow = () => startTransition(() => look(SPARE_ROWS))
    // What is in sight comes at once, the rest when there is time.
    look(0)
    const observer = new ResizeObserver(follow)
    observer.observe(element)
    observer.observe(scroller)
    scroller.addEventListener('scroll', follow, { passive: true })
    return () => {
      observer.disconnect()
      scroller.removeEventListener('scroll', follow)
    }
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
      position: 'absolute',
      left: FRAME + (index % columns) * (width + GAP),
      top: FRAME + Math.floor(index / columns) * rowHeight,
    }),
  }
}

function findScroller(element: HTMLElement): HTMLElement {
  let scroller = element.parentElement
  while (scroller && !/auto|scroll/.test(getComputedStyle(scroller).overflowY))
    scroller = scroller.parentElement
  return scroller ?? document.documentElement
}
