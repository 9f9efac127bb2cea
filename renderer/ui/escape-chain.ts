import { useEffect, useId } from 'react'
import { flushSync } from 'react-dom'
import { systemAPI } from '../system/system'
import { useNewest } from './use-newest'

/** Acts on an Escape press and returns true, or returns false when it has nothing to close. */
type EscapeHandler = () => boolean

/** Who is asked first: smaller comes earlier. Values between these place a handler before or after a level. */
export const ESCAPE_PRIORITY = {
  /** text typed inside a dialog */
  INPUT_BUFFER: 5,
  /** the page number typed into the preview */
  NUMBER_BUFFER: 10,
  DROPDOWN: 15,
  MODAL: 20,
  /** leaving an editing mode */
  EDITING: 50,
  /** closing the projection */
  PROJECTOR: 100,
} as const

const escapeHandlers = new Map<string, { readonly priority: number; readonly handler: EscapeHandler }>()
let isListening = false

/**
 * Lets the innermost open thing close, and nothing else; false when there is none before that level. It has closed when
 * this returns: a second press may be here before a busy page would have redrawn itself, and belongs to the next thing.
 */
export function closeInnermost(level = Number.POSITIVE_INFINITY): boolean {
  const handlers = [...escapeHandlers.values()]
    .filter(({ priority }) => priority < level)
    .sort((a, b) => a.priority - b.priority)
  return flushSync(() => handlers.some(({ handler }) => handler()))
}

export const handleEscapeEvent = (isSecondHalf = false): void =>
  void closeInnermost(isSecondHalf ? ESCAPE_PRIORITY.PROJECTOR : undefined)

/** Listens to the main process, which takes the Escape key before the page sees it. */
export function initGlobalEscapeListener(): void {
  if (isListening) return
  isListening = true
  systemAPI.onEscape(handleEscapeEvent)
}

/** Takes part in the chain while the component is on screen. Components with the same id share one place. */
export function useEscapeHandler(
  id: string,
  handler: EscapeHandler,
  priority: number = ESCAPE_PRIORITY.PROJECTOR,
): void {
  const newest = useNewest(handler)
  useEffect(() => {
    initGlobalEscapeListener()
    escapeHandlers.set(id, { priority, handler: () => newest.current() })
    return () => {
      escapeHandlers.delete(id)
    }
  }, [id, priority, newest])
}

/** Lets Escape close what this component has open; the key goes on to others while it has nothing open. */
export function useEscapeToClose(isOpen: boolean, close: () => void, priority: number): void {
  useEscapeHandler(
    useId(),
    () => {
      if (isOpen) close()
      return isOpen
    },
    priority,
  )
}
