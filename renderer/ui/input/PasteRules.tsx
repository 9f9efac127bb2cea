import { App } from 'antd'
import { useEffect } from 'react'
import { LETTERS } from '../../../bridge/checks/limits'
import { startPasteRule } from './pasted-lines'

/** Keeps out pasted text that would bring the window to a standstill, and says so. */
export function PasteRules({ refusal }: { readonly refusal: string }) {
  const { message } = App.useApp()
  useEffect(startPasteRule, [])
  useEffect(() => {
    const keepOut = (event: ClipboardEvent) => {
      const text = event.clipboardData?.getData('text/plain') ?? ''
      if (text.length <= mostLetters(event.target, text)) return
      event.preventDefault()
      event.stopImmediatePropagation()
      message.warning(refusal)
    }
    // Before the field itself hears of it.
    window.addEventListener('paste', keepOut, true)
    return () => window.removeEventListener('paste', keepOut, true)
  }, [message, refusal])
  return null
}

/** Where no field is, text means nothing. */
function mostLetters(target: EventTarget | null, text: string): number {
  if (target instanceof HTMLInputElement) return LETTERS.line
  // Drawings are pasted as their files have them.
  if (target instanceof HTMLTextAreaElement) return /^\s*</.test(text) ? LETTERS.drawing : LETTERS.pasted
  return target instanceof HTMLElement && target.isContentEditable ? LETTERS.manuscript : Infinity
}
