import { type RefObject, useEffect, useLayoutEffect, useState } from 'react'
import { followSight } from '../../ui/follow-sight'

/** As in the style sheet. */
const LEAST_WIDTH = 140
const GAP = 4
const EDGE = 8
const BELOW = 16
const SHAPE = 16 / 9
/** Rows beyond either edge are there before they are scrolled to, and for who steps through them by key. */
const SPARE_ROWS = 2

export interface Room {
  readonly width: number
  readonly height: number
  /** how far the list is scrolled */
  readonly top: number
}

/** Which cards a list in this room has to draw, and the padding that stands for the others. */
export function findCardsInSight(count: number, { width, height, top }: Room) {
  const content = Math.max(1, width - EDGE)
  const columns = Math.max(1, Math.floor((content + GAP) / (LEAST_WIDTH + GAP)))
  const rowHeight = ((content + GAP) / columns - GAP) / SHAPE + GAP
  const rows = Math.ceil(count / columns)
  // A list that became shorter is scrolled back only when it is drawn.
  const lastTop = Math.max(0, rows * rowHeight + BELOW - height)
  const seenFrom = Math.min(top, lastTop)
  const firstRow = Math.max(0, Math.floor(seenFrom / rowHeight) - SPARE_ROWS)
  const endRow = height > 0 ? Math.min(rows, Math.ceil((seenFrom + height) / rowHeight) + SPARE_ROWS) : 0
  return {
    first: Math.min(count, firstRow * columns),
    end: Math.min(count, endRow * columns),
    paddingTop: firstRow * rowHeight,
    paddingBottom: Math.max(0, rows - Math.max(firstRow, endRow)) * rowHeight + BELOW,
    columns,
    rowHeight,
  }
}

/** Follows the list's room and keeps the active card in it. A list out of sight draws none. */
export function useCardsInSight(
  list: RefObject<HTMLElement | null>,
  count: number,
  activeIndex: number | null,
) {
  const [room, setRoom] = useState<Room>({ width: 0, height: 0, top: 0 })
  useLayoutEffect(() => {
    const element = list.current!
    const look = () =>
      setRoom({ width: element.clientWidth, height: element.clientHeight, top: element.scrollTop })
    look()
    return followSight(element, look)
  }, [list])

  const sight = findCardsInSight(count, room)
  const { columns, rowHeight } = sight
  const isShown = room.height > 0
  // biome-ignore lint/correctness/useExhaustiveDependencies: who scrolls away from the active card may stay there
  useEffect(() => {
    const element = list.current
    if (!element || !isShown || activeIndex === null) return
    const top = Math.floor(activeIndex / columns) * rowHeight
    const lowest = top + rowHeight - element.clientHeight
    if (element.scrollTop > top) element.scrollTo({ top, behavior: 'smooth' })
    else if (element.scrollTop < lowest) element.scrollTo({ top: lowest, behavior: 'smooth' })
  }, [activeIndex, isShown])
  return sight
}
