/**
 * The last line of a verse is never a single word. The browser sees to that, but in English it lets some of them pass.
 * Only those are touched: a page without one stays as the browser has laid it out.
 */
export function keepLastWords(layer: HTMLElement): void {
  for (const verse of layer.querySelectorAll('[data-type="bible"] .slide-text > p, .sermon-verse-text')) {
    const lineLength = verse.getBoundingClientRect().width
    // Where verses run on, only the last one ends with its line.
    const ends = layer.dataset.crowded === undefined ? verse.childNodes : [verse.lastChild]
    for (const text of ends) if (text instanceof Text) keepLastWord(text, lineLength)
  }
}

function keepLastWord(text: Text, lineLength: number): void {
  const range = document.createRange()
  let start = 0
  for (const line of text.data.split('\n')) {
    const blank = line.trimEnd().lastIndexOf(' ')
    if (blank > 0 && /\p{sc=Latin}/u.test(line.slice(blank))) {
      range.setStart(text, start + line.lastIndexOf(' ', blank - 1) + 1)
      range.setEnd(text, start + line.length)
      const parts = Array.from(range.getClientRects(), ({ width }) => width)
      const hasRoom = parts.reduce((sum, width) => sum + width, 0) < lineLength
      if (parts.length === 2 && hasRoom) text.replaceData(start + blank, 1, '\u00a0')
    }
    start += line.length + 1
  }
}
