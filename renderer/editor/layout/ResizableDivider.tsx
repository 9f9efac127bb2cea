import { type PointerEvent, useRef, useState } from 'react'
import { zoomOf } from '../../ui/zoom-of'
import styles from './ResizableDivider.module.css'

interface ResizableDividerProps {
  /** vertical movement since the last report in px, downward positive */
  onMove(deltaY: number): void
  onEnd(): void
}

/** The bar between two panels, one above the other. */
export function ResizableDivider({ onMove, onEnd }: ResizableDividerProps) {
  const [isDragging, setDragging] = useState(false)
  const lastY = useRef(0)

  const start = (event: PointerEvent<HTMLElement>) => {
    event.currentTarget.setPointerCapture(event.pointerId)
    lastY.current = event.clientY
    setDragging(true)
  }
  const move = (event: PointerEvent<HTMLElement>) => {
    if (!isDragging) return
    // The pointer moves in pixels of the screen, the panels are measured in those of a zoomed layout.
    onMove((event.clientY - lastY.current) / zoomOf(event.currentTarget))
    lastY.current = event.clientY
  }
  const end = () => {
    if (!isDragging) return
    setDragging(false)
    onEnd()
  }

  return (
    <hr
      className={isDragging ? `${styles.divider} ${styles.dragging}` : styles.divider}
      onPointerDown={start}
      onPointerMove={move}
      onPointerUp={end}
      onLostPointerCapture={end}
    />
  )
}
