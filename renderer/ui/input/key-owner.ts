import { getGlobalNumberBuffer } from './digit-buffer'
import { isTyping } from './is-typing'

export const DIALOG = '[aria-modal="true"]'
export const MENU = '[role="menu"]'
export const PRESSED =
  'button, a, summary, [role="button"], [role="tab"], [role="switch"], [role="option"], [role="slider"]'
const MOVED_WITH_ARROWS = '[role="slider"], [role="listbox"], [role="radiogroup"], [role="tablist"]'

const LINE = 'input:is(:not([type]), [type="text"], [type="search"]), textarea'
const LIST_FIELD = '[aria-expanded="true"], [role="spinbutton"]'

/**
 * Whether a key press belongs to what has the focus, so that the keys of the window (page turns, jumps, undo) have to
 * leave it alone. Every listener of the window asks here and nowhere else.
 */
export function isKeyTaken(event: KeyboardEvent): boolean {
  if (event.defaultPrevented) return true
  // Whoever holds a remote control doesn't wait until the operator has written a text or answered a question.
  if (/^Page/.test(event.key)) return event.isComposing
  if (isFromScreen(event)) return false
  const focused = event.target instanceof Element ? event.target : document.body
  if (isWritten(event, focused) || focused.closest(MENU) || isDialogOpen()) return true
  if (/^(Arrow|Home|End)/.test(event.key)) return focused.closest(MOVED_WITH_ARROWS) !== null
  // A page number that has been typed waits for Enter, whatever has the focus.
  const isPress = event.key === ' ' || (event.key === 'Enter' && !getGlobalNumberBuffer())
  return isPress && focused.closest(PRESSED) !== null
}

/** In an empty field there is nothing for the cursor to move over. */
function isWritten({ key, isComposing }: KeyboardEvent, focused: Element): boolean {
  if (!isTyping(focused)) return false
  const isEmpty = focused.matches(LINE) && (focused as HTMLInputElement | HTMLTextAreaElement).value === ''
  return !(isEmpty && /^Arrow/.test(key) && !isComposing && !focused.matches(LIST_FIELD))
}

const screenKeys = new WeakSet<KeyboardEvent>()
export const isFromScreen = (event: KeyboardEvent) => screenKeys.has(event)

/** For a key that was pressed at a screen: nothing in this window has the keyboard, whatever has the focus here. */
export function pressFromScreen(pressed: KeyboardEventInit): void {
  const event = new KeyboardEvent('keydown', { ...pressed, bubbles: true, cancelable: true })
  screenKeys.add(event)
  document.body.dispatchEvent(event)
}

/** A closed dialog may stay in the page, out of sight. */
const isDialogOpen = () => [...document.querySelectorAll(DIALOG)].some((dialog) => dialog.checkVisibility())
