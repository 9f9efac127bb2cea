import { getGlobalNumberBuffer } from './digit-buffer'
import { isTyping } from './is-typing'

export const DIALOG = '[aria-modal="true"]'
export const MENU = '[role="menu"]'
export const PRESSED =
  'button, a, summary, [role="button"], [role="tab"], [role="switch"], [role="option"], [role="slider"]'
const MOVED_WITH_ARROWS = '[role="slider"], [role="listbox"], [role="radiogroup"], [role="tablist"]'

/**
 * Whether a key press belongs to what has the focus, so that the keys of the window (page turns, jumps, undo) have to
 * leave it alone. Every listener of the window asks here and nowhere else.
 */
export function isKeyTaken(event: KeyboardEvent): boolean {
  const focused = event.target instanceof Element ? event.target : document.body
  if (event.defaultPrevented || isWritten(event, focused) || focused.closest(MENU) || isDialogOpen())
    return true
  if (/^(Arrow|Home|End)/.test(event.key)) return focused.closest(MOVED_WITH_ARROWS) !== null
  // A page number that has been typed waits for Enter, whatever has the focus.
  const isPress = event.key === ' ' || (event.key === 'Enter' && !getGlobalNumberBuffer())
  return isPress && focused.closest(PRESSED) !== null
}

/** One line has no pages: whoever holds a remote control doesn't wait until the operator has found a song. */
function isWritten({ key, isComposing }: KeyboardEvent, focused: Element): boolean {
  const isOneLine = focused.matches('input:not([aria-expanded="true"])')
  return isTyping(focused) && !(isOneLine && /^Page/.test(key) && !isComposing)
}

/** A closed dialog may stay in the page, out of sight. */
const isDialogOpen = () => [...document.querySelectorAll(DIALOG)].some((dialog) => dialog.checkVisibility())
