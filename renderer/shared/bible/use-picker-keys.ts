import { useEffect, useRef } from 'react'
import { isTyping } from '../input/is-typing'

/**
 * The keys of an open dialog, wherever in it the focus is, before any of its controls gets them. `handle` answers
 * whether the key meant something to it.
 */
export function usePickerKeys(isOpen: boolean, handle: (event: KeyboardEvent) => boolean): void {
  const newest = useRef(handle)
  useEffect(() => {
    newest.current = handle
  })

  useEffect(() => {
    if (!isOpen) return
    const take = (event: KeyboardEvent) => {
      if (isTyping(event.target as Element) || !newest.current(event)) return
      event.preventDefault()
      event.stopImmediatePropagation()
    }
    window.addEventListener('keydown', take, true)
    return () => window.removeEventListener('keydown', take, true)
  }, [isOpen])
}
