import type { KeyboardEvent, ReactNode } from 'react'

/** Keys pressed in an open menu walk through the menu, not through the service. */
export function withMenuKeys(menu: ReactNode) {
  const keepKey = (event: KeyboardEvent) => {
    // The menu itself listens at the window for Tab, which leaves it.
    if (event.key !== 'Tab') event.stopPropagation()
    // The entry has been chosen; the same press must not reach what gets the focus next.
    if (event.key === 'Enter') event.preventDefault()
  }
  return <div onKeyDown={keepKey}>{menu}</div>
}
