import { isTyping } from './is-typing'
import { DIALOG, MENU, PRESSED } from './key-owner'

const TICKED = 'input:is([type="checkbox"], [type="radio"], [type="range"])'
const LIST_ENTRY = '.ant-select-item-option'
const CLOSED_LIST = '[role="combobox"]:not([aria-expanded="true"])'

/**
 * A click leaves its control focused, and the next Space or arrow key would work it once more, in the middle of a
 * service. So what the mouse has focused gives the focus up again, except where somebody writes, in dialogs and in
 * menus. Whatever stays focused was reached with the keyboard and keeps its keys. Answers how to stop.
 */
export function startFocusRules(): () => void {
  let isMouseLast = false
  let isMouseDown = false
  const release = () => {
    const focused = document.activeElement
    if (isMouseLast && !isMouseDown && focused instanceof HTMLElement && isLeftOver(focused)) focused.blur()
  }
  // A click on a label moves the focus only after the event, and a closing dialog gives it back to its button.
  const releaseSoon = () => setTimeout(release)

  const stops = [
    listen('pointerdown', () => {
      isMouseLast = isMouseDown = true
    }),
    listen('pointerup', ({ target }) => {
      isMouseDown = false
      // A list still counts as open while it closes over the entry that was chosen. A button in one chooses nothing.
      const pressed = target instanceof Element ? target.closest(`button, ${LIST_ENTRY}`) : null
      if (pressed?.matches(LIST_ENTRY)) setTimeout(blurList)
      releaseSoon()
    }),
    listen('pointercancel', () => {
      isMouseDown = false
    }),
    listen('focusin', releaseSoon),
    listen('keydown', () => {
      // A page busy with the click may not have come to it yet, and would leave the control focused for good.
      release()
      isMouseLast = false
    }),
    listen('keydown', spendEnter, false),
    listen('keydown', leaveNumber, false),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}

function blurList(): void {
  const focused = document.activeElement
  if (focused instanceof HTMLElement && focused.matches('[role="combobox"]') && !focused.closest(DIALOG)) {
    focused.blur()
  }
}

function listen<Name extends keyof WindowEventMap>(
  name: Name,
  listener: (event: WindowEventMap[Name]) => void,
  isFirst = true,
): () => void {
  window.addEventListener(name, listener, isFirst)
  return () => window.removeEventListener(name, listener, isFirst)
}

function isLeftOver(focused: HTMLElement): boolean {
  if (focused.closest(`${DIALOG}, ${MENU}`)) return false
  return focused.matches(`${TICKED}, ${CLOSED_LIST}`) || (focused.matches(PRESSED) && !isTyping(focused))
}

/** Enter has chosen an entry of a menu; the same press must not reach the button that gets the focus next. */
function spendEnter(event: KeyboardEvent): void {
  if (event.key === 'Enter' && event.target instanceof Element && event.target.closest(MENU)) {
    event.preventDefault()
  }
}

/** A number that was confirmed is done: the next arrow key would change it, and leave the page on the wall. */
function leaveNumber({ key, target }: KeyboardEvent): void {
  if (key === 'Enter' && target instanceof HTMLElement && target.matches('[role="spinbutton"]')) {
    if (!target.closest(DIALOG)) target.blur()
  }
}
