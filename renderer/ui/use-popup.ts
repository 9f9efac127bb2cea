import { useState } from 'react'
import { ESCAPE_PRIORITY, useEscapeToClose } from './escape-chain'

/**
 * For anything that opens over the window: a menu, a list, a question. Escape closes it first. A popup that holds
 * other popups gives a later priority, or Escape would take it away with its list still open.
 */
export function usePopup(priority: number = ESCAPE_PRIORITY.DROPDOWN) {
  const [open, setOpen] = useState(false)
  useEscapeToClose(open, () => setOpen(false), priority)
  return { open, onOpenChange: (next: boolean) => setOpen(next) }
}
