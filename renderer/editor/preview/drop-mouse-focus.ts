import type { MouseEvent } from 'react'

/**
 * After a click the keys walk on from the clicked card. Keeping the focus there would leave a ring behind on it
 * with the next key press, beside the card that is then on air.
 */
export function dropMouseFocus(event: MouseEvent<HTMLElement>): void {
  if (event.detail > 0) event.currentTarget.blur()
}
