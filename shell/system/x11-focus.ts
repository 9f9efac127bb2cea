import type { X11 } from './x11'

const INPUT_IS_SET = 1
/** As many numbers as such hints have. */
const NO_HINTS = new Array<number>(9).fill(0)

/**
 * The browser asks for the keyboard whenever it opens a window or makes it fill a display, in the middle of what the
 * operator types elsewhere. Window managers don't give it to a window that says it takes no keys.
 */
export function setFocusable({ readNumbers, writeNumbers }: X11, window: number, isFocusable: boolean): void {
  const hints = Object.assign([...NO_HINTS], readNumbers(window, 'WM_HINTS'))
  hints[0] |= INPUT_IS_SET
  hints[1] = Number(isFocusable)
  writeNumbers(window, 'WM_HINTS', 'WM_HINTS', hints)
}
