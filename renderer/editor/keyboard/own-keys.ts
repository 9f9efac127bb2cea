import type { KeyboardEvent, MouseEvent } from 'react'

const PRESSED_WITH_SPACE = 'button, [role="button"], [role="tab"]'
const MOVED_WITH_ARROWS = '[role="slider"]'
const WRITTEN_IN = 'textarea, input:not([type="radio"])'

/**
 * For a panel beside the running service: a control that was reached with the keyboard keeps the keys it works with,
 * or they would turn a page. All other keys still run the service.
 */
export function keepOwnKeys(event: KeyboardEvent): void {
  const own = event.key === ' ' ? PRESSED_WITH_SPACE : MOVED_WITH_ARROWS
  if (event.target instanceof Element && event.target.matches(own)) event.stopPropagation()
}

/** For a dialog: whatever is pressed in it stays in it. Tab has to pass, since the kit watches it from outside. */
export function keepAllKeys(event: KeyboardEvent): void {
  if (event.key !== 'Tab') event.stopPropagation()
}

/**
 * The other half of `keepOwnKeys`: after a click with the mouse the keys belong to the service again, unless the click
 * went into a text field.
 */
export function giveKeysBack({ currentTarget, detail }: MouseEvent<HTMLElement>): void {
  if (detail === 0) return
  // A click on a label moves the focus only after this event.
  setTimeout(() => {
    const focused = document.activeElement
    const isWriting = focused?.matches(WRITTEN_IN)
    if (focused instanceof HTMLElement && currentTarget.contains(focused) && !isWriting) focused.blur()
  })
}
