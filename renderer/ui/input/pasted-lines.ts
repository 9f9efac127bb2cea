/** How word processors, slides and web pages part lines inside a paragraph. No page shows these as line breaks. */
const SOFT_BREAKS = /[\v\f\u0085\u2028\u2029]/g
/**
 * Has no width and is no space, so a line with nothing else in it wouldn't count as blank; or controls what no page has,
 * as in tables and PDF files.
 */
const NOTHING = /[\u200b\ufeff]|(?![\t\n\r])\p{Cc}/gu
/** Bullets of slides and PDF files are often letters of a font for symbols, which no other font has. */
const SYMBOL_BULLETS = /^([ \t]*)[\uf020-\uf0ff](?=\s)/gm

/** Text of another program without what would stand as a box on the wall: line breaks that show as such, plain bullets. */
export const withPlainBreaks = (text: string) =>
  text.replace(SOFT_BREAKS, '\n').replace(NOTHING, '').replace(SYMBOL_BULLETS, '$1•')

const inOneLine = (text: string) => text.replace(/[\r\n]+$/, '').replace(/\s*[\r\n]+\s*/g, ' ')

/**
 * Lyrics and titles come from slides and web pages. Their line breaks become the ones that a field knows; a box in place
 * of them would stand on the wall. Answers how to stop.
 */
export function startPasteRule(): () => void {
  const takeLines = (event: ClipboardEvent) => {
    const { target } = event
    const hasOneLine = target instanceof HTMLInputElement
    if (event.defaultPrevented || !(hasOneLine || target instanceof HTMLTextAreaElement)) return
    const text = event.clipboardData?.getData('text/plain') ?? ''
    const lines = withPlainBreaks(text)
    if (lines === text) return
    event.preventDefault()
    // The only way that leaves the paste to the field's own undo.
    document.execCommand('insertText', false, hasOneLine ? inOneLine(lines) : lines)
  }
  window.addEventListener('paste', takeLines)
  return () => window.removeEventListener('paste', takeLines)
}
