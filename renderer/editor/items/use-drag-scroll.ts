import { type PointerEvent, type RefObject, useCallback, useRef, useState } from 'react'
import { zoomOf } from '../../ui/zoom-of'

/** Shorter movements are the tremble of a click. */
const DRAG_DISTANCE = 8

interface Gesture {
  readonly pointerId: number
  readonly startX: number
  readonly startScroll: number
}

/** Lets a row be pulled sideways with the mouse, a finger or a pen. */
export function useDragScroll(row: RefObject<HTMLElement | null>) {
  const gesture = useRef<Gesture>(undefined)
  const isDrag = useRef(false)
  const [isDragging, setDragging] = useState(false)

  const start = (event: PointerEvent) => {
    if (!row.current || (event.pointerType === 'mouse' && event.button !== 0)) return
    isDrag.current = false
    gesture.current = {
      pointerId: event.pointerId,
      startX: event.clientX,
      startScroll: row.current.scrollLeft,
    }
  }

  const move = (event: PointerEvent) => {
    const { current } = gesture
    if (!row.current || current?.pointerId !== event.pointerId) return
    // Released outside the row, where nobody told us.
    if (event.buttons === 0) return end(event)
    const distance = event.clientX - current.startX
    row.current.scrollLeft = current.startScroll - distance / zoomOf(row.current)
    if (!isDrag.current && Math.abs(distance) > DRAG_DISTANCE) {
      isDrag.current = true
      setDragging(true)
      try {
        row.current.setPointerCapture(event.pointerId)
      } catch {
        // The pointer is gone already; the row just stays where it is.
      }
    }
    if (isDrag.current) event.preventDefault()
  }

  const end = (event: PointerEvent) => {
    if (gesture.current?.pointerId !== event.pointerId) return
    gesture.current = undefined
    setDragging(false)
    // The browser gives a capture back by itself. The click that follows the release still belongs to the drag.
    setTimeout(() => {
      if (!gesture.current) isDrag.current = false
    })
  }

  return {
    isDragging,
    hasDragged: useCallback(() => isDrag.current, []),
    handlers: {
      onPointerDown: start,
      onPointerMove: move,
      onPointerUp: end,
      onPointerCancel: end,
      onLostPointerCapture: end,
    },
  }
}
