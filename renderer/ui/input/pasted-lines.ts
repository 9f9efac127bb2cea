/** How word processors, slides and web pages part lines inside a paragraph. No page shows these as line breaks. */
const SOFT_BREAKS = /[\v\f\u0085\u2028\u2029]/g
/** Has no width and is no space, so a line with nothing else in it wouldn't count as blank. */
const NOTHING = /[\u200b\ufeff]/g

/** Text of another program with line breaks that show as such. */
export const withPlainBreaks = (text: string) => text.replace(SOFT_BREAKS, '\n').replace(NOTHING, '')

/**
 * Lyrics come from slides and web pages. Their line breaks become the ones that a field of several lines knows; a box in
 * place of them would stand on the wall. Answers how to stop.
 */
export function startPasteRule(): () => void {
  const takeLines = (event: ClipboardEvent) => {
    if (event.defaultPrevented || !(event.target instanceof HTMLTextAreaElement)) return
    const text = event.clipboardData?.getData('text/plain') ?? ''
    const lines = withPlainBreaks(text)
    if (lines === text) return
    event.preventDefault()
    // The only way that leaves the paste to the field's own undo.
    document.execCommand('insertText', false, lines)
  }
  window.addEventListener('paste', takeLines)
  return () => window.removeEventListener('paste', takeLines)
}
