import { useEffect } from 'react'
import { toggleAuxPanel, toggleFocusMode, useWindowView } from './window-view'

/** What is open over the text and takes the key itself. */
const OPEN_POPUPS = [
  '.ant-modal-wrap:not([style*="display: none"])',
  '.ant-modal-confirm',
  '.ant-popover:not(.ant-popover-hidden)',
  '.ant-select-dropdown:not(.ant-select-dropdown-hidden)',
  '[data-popup]',
  '.ant-dropdown:not(.ant-dropdown-hidden)',
].join()

/** Focus mode's own keys, which come before all others. */
export function useWindowKeys(): void {
  useEffect(() => {
    const handle = (event: KeyboardEvent) => {
      // An input method has these keys until its word is finished.
      if (!useWindowView.getState().focusMode || event.isComposing || event.keyCode === 229) return
      const hasMod = (event.ctrlKey || event.metaKey) && !event.shiftKey
      if (hasMod && event.key.toLowerCase() === 'l') toggleAuxPanel()
      else if (event.key === 'Escape' && !document.querySelector(OPEN_POPUPS)) toggleFocusMode(false)
      else return
      event.preventDefault()
      event.stopPropagation()
    }
    addEventListener('keydown', handle, true)
    return () => removeEventListener('keydown', handle, true)
  }, [])
}
