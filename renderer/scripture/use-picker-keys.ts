import { useEffect, useState } from 'react'
import { isTyping } from '../ui/input/is-typing'
import { isFromScreen } from '../ui/input/key-owner'
import { useNewest } from '../ui/use-newest'

interface PickerKeys {
  readonly isOpen: boolean
  /** true while what the keys choose from is still being read */
  readonly isWaiting: boolean
  /** answers whether the key meant something to it */
  handle(event: KeyboardEvent): boolean
}

const NO_KEYS: readonly KeyboardEvent[] = []

/** The others mean nothing to a picker, and F7 may not wait. */
const KEPT_KEYS = /^(.|Enter|Backspace|Arrow.+)$/

/**
 * The keys of an open dialog, wherever in it the focus is, before any of its controls gets them. Who knows the way
 * types faster than a chapter is read: such keys are kept and have their turn, one by one, when it is there.
 */
export function usePickerKeys({ isOpen, isWaiting, handle }: PickerKeys): void {
  const [kept, setKept] = useState(NO_KEYS)
  const newest = useNewest({ isWaiting, kept, handle })

  useEffect(() => {
    if (!isOpen) return setKept(NO_KEYS)
    const take = (event: KeyboardEvent) => {
      // A shortcut that is held down comes again and again, also the one that has opened the dialog.
      const isHeldShortcut = event.repeat && (event.ctrlKey || event.metaKey)
      if (isHeldShortcut || isFromScreen(event) || isTyping(event.target as Element)) return
      const { isWaiting, kept, handle } = newest.current
      const isKept = (isWaiting || kept.length > 0) && KEPT_KEYS.test(event.key)
      if (isKept) setKept((keys) => [...keys, event])
      else if (!handle(event)) return
      event.preventDefault()
      event.stopImmediatePropagation()
    }
    window.addEventListener('keydown', take, true)
    return () => window.removeEventListener('keydown', take, true)
  }, [isOpen, newest])

  // One key a turn: what it chose has to be drawn before the next one can mean something.
  useEffect(() => {
    if (isWaiting || kept.length === 0) return
    // Another key may have come since this was drawn.
    setKept((keys) => keys.slice(1))
    newest.current.handle(kept[0])
  }, [isWaiting, kept, newest])
}
