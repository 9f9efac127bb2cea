import { useEffect, useState } from 'react'

const HIDE_AFTER_MS = 3000
/** How long after a finger has left the browser may still take it for a click. */
const CLICK_MS = 400

/** Shown until somebody touches the page, and from then on for a moment after each touch. */
export function useControlsBar(): { isShown: boolean; isReady: boolean } {
  const [isShown, setShown] = useState(true)
  const [isReady, setReady] = useState(true)
  useEffect(() => {
    let hiding: ReturnType<typeof setTimeout> | undefined
    let readying: ReturnType<typeof setTimeout> | undefined
    const hide = () => {
      if (isChoosing()) return show()
      clearTimeout(readying)
      setShown(false)
      setReady(false)
    }
    const show = () => {
      setShown(true)
      clearTimeout(hiding)
      hiding = setTimeout(hide, HIDE_AFTER_MS)
    }
    const showAtOnce = () => {
      show()
      setReady(true)
    }
    const listeners: Record<string, (event: Event) => void> = {
      touchstart: ({ target }) => {
        if (target !== document.activeElement && isChoosing()) (document.activeElement as HTMLElement).blur()
        show()
      },
      // The tap that brings the bar must not press the button that comes under it.
      touchend: () => {
        show()
        clearTimeout(readying)
        readying = setTimeout(() => setReady(true), CLICK_MS)
      },
      pointermove: (event) => (event as PointerEvent).pointerType === 'mouse' && showAtOnce(),
      keydown: showAtOnce,
    }
    for (const [type, listen] of Object.entries(listeners)) {
      document.addEventListener(type, listen, { passive: true })
    }
    return () => {
      clearTimeout(hiding)
      clearTimeout(readying)
      for (const [type, listen] of Object.entries(listeners)) document.removeEventListener(type, listen)
    }
  }, [])
  return { isShown, isReady }
}

/** The list of outputs is open: the page hears nothing of the finger in it. */
const isChoosing = () => document.activeElement instanceof HTMLSelectElement
