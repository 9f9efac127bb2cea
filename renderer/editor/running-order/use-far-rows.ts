import { type RefObject, useLayoutEffect, useRef } from 'react'
import { followSight } from '../../ui/follow-sight'

/** Marks change in groups, so that not each step of the scroll bar touches the list. */
const GROUP = 8

/** How many of the rows begin above this height of the screen. */
function countAbove(rows: HTMLCollection, y: number): number {
  let [first, end] = [0, rows.length]
  while (first < end) {
    const middle = (first + end) >> 1
    if (rows[middle].getBoundingClientRect().top < y) first = middle + 1
    else end = middle
  }
  return first
}

interface Stretch {
  readonly first: number
  readonly end: number
}

function markRows(rows: HTMLCollection, { first, end }: Stretch): void {
  for (const [index, row] of [...rows].entries()) {
    row.toggleAttribute('data-far', index < first || index >= end)
  }
}

/**
 * Marks the rows far from what the panel shows. Only these are left to the browser to draw when they come into sight: it
 * would lay out and paint a row in sight twice whenever that changes its place.
 */
export function useFarRows(order: RefObject<HTMLElement | null>, items: unknown): void {
  const near = useRef<Stretch>({ first: 0, end: 2 * GROUP })

  // biome-ignore lint/correctness/useExhaustiveDependencies: rows take their marks along when they change places
  useLayoutEffect(() => {
    const list = order.current?.querySelector('ol')
    if (list) markRows(list.children, near.current)
  }, [order, items])

  useLayoutEffect(() => {
    const panel = order.current?.parentElement
    const list = order.current?.querySelector('ol')
    if (!panel || !list) return
    const look = () => {
      const { top, bottom } = panel.getBoundingClientRect()
      const first = (Math.floor(countAbove(list.children, top) / GROUP) - 1) * GROUP
      const end = (Math.ceil(countAbove(list.children, bottom) / GROUP) + 1) * GROUP
      if (first === near.current.first && end === near.current.end) return
      near.current = { first, end }
      markRows(list.children, near.current)
    }
    return followSight(panel, look, list)
  }, [order])
}
