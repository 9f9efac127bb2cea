import { useEffect, useState } from 'react'

const HIDE_AFTER_MS = 3000

/** Shown until somebody touches the page, and from then on for a moment after each touch. */
export function useControlsBar(): boolean {
  const [isShown, setShown] = useState(true)
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    const show = () => {
      setShown(true)
      clearTimeout(timer)
      timer = setTimeout(() => setShown(false), HIDE_AFTER_MS)
    }
    const events = ['mousemove', 'touchstart', 'click', 'keydown']
    for (const event of events) document.addEventListener(event, show, { passive: true })
    return () => {
      clearTimeout(timer)
      for (const event of events) document.removeEventListener(event, show)
    }
  }, [])
  return isShown
}
