import { useEffect } from 'react'
import { isFromScreen, isKeyTaken } from '../../ui/input/key-owner'
import { isProjecting } from '../outputs/on-air'
import { goToEnd, turnPage } from '../outputs/turn-page'
import { useKeyboardShortcuts } from './use-keyboard-shortcuts'

/** The keys of a remote control. While nobody watches they scroll. */
const REMOTE_KEYS: Readonly<Record<string, 1 | -1>> = { PageDown: 1, PageUp: -1 }
const END_KEYS: Readonly<Record<string, 1 | -1>> = { End: 1, Home: -1 }

const arrows = {
  onArrowUp: () => turnPage({ by: 'operator', direction: -1 }),
  onArrowDown: () => turnPage({ by: 'operator', direction: 1 }),
} as const

/** The keys that lead through the service. Only this listener takes them: one press, one step. */
export function useArrowKeys(): void {
  useKeyboardShortcuts(arrows)

  useEffect(() => {
    const handleKey = (event: KeyboardEvent) => {
      const isRemote = Object.hasOwn(REMOTE_KEYS, event.key) && isProjecting()
      if ((!isRemote && !Object.hasOwn(END_KEYS, event.key)) || isKeyTaken(event)) return
      event.preventDefault()
      if (event.repeat) return
      if (isRemote) turnPage({ by: 'hall', direction: REMOTE_KEYS[event.key] })
      else goToEnd(END_KEYS[event.key], isFromScreen(event))
    }
    window.addEventListener('keydown', handleKey)
    return () => window.removeEventListener('keydown', handleKey)
  }, [])
}
