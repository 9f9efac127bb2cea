import { type RefObject, useLayoutEffect, useState } from 'react'
import { flushSync } from 'react-dom'
import type { Slide } from '../../../bridge/records/program'
import { useProgramStore } from '../../program/store'
import { followSight } from '../../ui/follow-sight'

/** A service of any usual length is drawn whole. */
const FEW = 100
/** Rows come and go in groups, so that not each step of the scroll bar draws the list anew. */
const GROUP = 4
/** how many groups above and below what is in sight: the wheel may be quicker than the drawing */
const SPARE = 2

interface View {
  readonly first: number
  readonly end: number
  /** the item whose row has the keyboard, or an open menu or field */
  readonly usedId?: string
}

/** How many items stand above this height of the screen. Those that aren't drawn count by the room left for them. */
function countAbove(list: Element, y: number): number {
  let count = 0
  for (const child of list.children) {
    const { top, height } = child.getBoundingClientRect()
    const items = Number(child.getAttribute('data-left-out') ?? 1)
    if (top + height > y) return count + Math.floor((Math.max(0, y - top) / height) * items)
    count += items
  }
  return count
}

function findUsedId(list: Element): string | undefined {
  const row = list.querySelector<HTMLElement>(':scope > :is(:focus-within, :has([aria-expanded="true"]))')
  return useProgramStore.getState().program[Number(row?.dataset.dropPlace)]?.id
}

/**
 * Tells which items of a long running order to draw: those in sight or near it, and some that something depends on
 * wherever they are. The others cost nothing then, whatever happens in the list.
 */
export function useRowsInSight(
  order: RefObject<HTMLElement | null>,
  items: readonly Slide[],
  ...wanted: readonly (number | null)[]
): readonly number[] {
  const [view, setView] = useState<View>({ first: 0, end: 6 * GROUP })

  useLayoutEffect(() => {
    const panel = order.current?.parentElement
    const list = order.current?.querySelector('ol')
    if (!panel || !list) return
    const look = () => {
      const { top, bottom } = panel.getBoundingClientRect()
      const first = (Math.floor(countAbove(list, top) / GROUP) - SPARE) * GROUP
      const end = (Math.ceil(countAbove(list, bottom) / GROUP) + SPARE) * GROUP
      setView((last) =>
        last.first === first && last.end === end ? last : { first, end, usedId: findUsedId(list) },
      )
    }
    // At once, or the panel would be empty for a moment.
    return followSight(panel, () => flushSync(look), list)
  }, [order])

  const places = [...items.keys()]
  if (items.length <= FEW) return places
  const used = items.findIndex(({ id }) => id === view.usedId)
  // Whoever goes on by keyboard finds the neighbours, too.
  const kept = used < 0 ? wanted : [...wanted, used - 1, used, used + 1]
  return places.filter((place) => (place >= view.first && place < view.end) || kept.includes(place))
}
