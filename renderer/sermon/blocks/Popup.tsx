import { type CSSProperties, type ReactNode, useEffect, useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { useNewest } from '../../ui/use-newest'
import { POPUP_LEVEL } from '../levels'
import styles from './Popup.module.css'
import type { Place } from './slash-command'

/** Room to the edge of the window. */
const MARGIN = 8

interface PopupProps {
  readonly place: Place
  readonly label: string
  /** Another press anywhere, or Escape. */
  onClose(): void
  /** Keys come here before the text gets them; true for one that was ours. */
  onKey?(event: KeyboardEvent): boolean
  readonly children: ReactNode
}

/** Something that comes up over the text and lets it keep the cursor. */
export function Popup({ place, label, onClose, onKey, children }: PopupProps) {
  const popup = useRef<HTMLElement>(null)
  const newest = useNewest({ onClose, onKey })

  useEffect(() => {
    const closeFromOutside = ({ target }: Event) => {
      if (!popup.current?.contains(target as Node)) newest.current.onClose()
    }
    const handleKey = (event: KeyboardEvent) => {
      // An input method has these keys until its word is finished.
      if (event.isComposing) return
      if (event.key === 'Escape') newest.current.onClose()
      else if (!newest.current.onKey?.(event)) return
      event.preventDefault()
      event.stopPropagation()
    }
    addEventListener('pointerdown', closeFromOutside, true)
    addEventListener('keydown', handleKey, true)
    return () => {
      removeEventListener('pointerdown', closeFromOutside, true)
      removeEventListener('keydown', handleKey, true)
    }
  }, [newest])

  // Near an edge it moves inwards, but never over the line in which somebody writes.
  useLayoutEffect(() => {
    const element = popup.current!
    const { offsetWidth, offsetHeight } = element
    element.style.left = `${Math.max(MARGIN, Math.min(place.left, innerWidth - offsetWidth - MARGIN))}px`
    const lowest = innerHeight - offsetHeight - MARGIN
    const top = place.top > lowest && place.above ? place.above - offsetHeight : Math.min(place.top, lowest)
    element.style.top = `${Math.max(MARGIN, top)}px`
  })

  const style: CSSProperties = { zIndex: POPUP_LEVEL, top: place.top, left: place.left }
  return createPortal(
    <section
      ref={popup}
      className={styles.popup}
      style={style}
      aria-label={label}
      data-popup
      onMouseDown={(event) => event.preventDefault()}
    >
      {children}
    </section>,
    document.body,
  )
}
