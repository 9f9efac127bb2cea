import { type RefObject, useLayoutEffect, useState } from 'react'
import { followSight } from '../../ui/follow-sight'

/** Cards come and go in groups, so that not each step of the scroll bar draws the row anew. */
const GROUP = 8

/** Which cards of a row that scrolls sideways are in sight or next to it, all being `step` pixels apart. */
export function useStretchInSight(row: RefObject<HTMLElement | null>, step: number) {
  const [stretch, setStretch] = useState({ first: 0, end: 2 * GROUP })
  useLayoutEffect(() => {
    const element = row.current
    if (!element) return
    const look = () => {
      const { scrollLeft, clientWidth } = element
      const first = (Math.floor(scrollLeft / step / GROUP) - 1) * GROUP
      const end = (Math.ceil((scrollLeft + clientWidth) / step / GROUP) + 1) * GROUP
      setStretch((last) => (last.first === first && last.end === end ? last : { first, end }))
    }
    look()
    return followSight(element, look)
  }, [row, step])
  return stretch
}
