import { useEffect, useState } from 'react'

const SHOWN_FOR_MS = 1500

/** Puts text on the clipboard, and says for a moment that it is there. */
export function useCopied() {
  const [isCopied, setCopied] = useState(false)
  useEffect(() => {
    if (!isCopied) return
    const timer = setTimeout(() => setCopied(false), SHOWN_FOR_MS)
    return () => clearTimeout(timer)
  }, [isCopied])
  const copy = (text: string) =>
    navigator.clipboard.writeText(text).then(
      () => setCopied(true),
      // The text stays where it is, to be marked by hand.
      () => {},
    )
  return { isCopied, copy }
}
