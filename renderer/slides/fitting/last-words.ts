/**
 * The last line of a verse is never a single word. The browser sees to that, but in English it lets some of them pass.
 * Only those are touched: a page without one stays as the browser has laid it out.
 */
export function keepLastWords(layer: HTMLElement): void {
  const verses = layer.querySelectorAll('[data-type="bible"] .slide-text > p, .sermon-verse-text')
  const blanks = Array.from(verses).flatMap((verse) => {
    const lineLength = verse.getBoundingClientRect().width
    // Where verses run on, only the last one ends with its line.
    const ends = layer.dataset.crowded === undefined ? [...verse.childNodes] : [verse.lastChild]
    return ends.flatMap((text) => (text instanceof Text ? findLonelyWords(text, lineLength) : []))
  })
  // All of them are found before: with each change the browser lays out the whole page anew.
  for (const { text, place } of blanks) text.replaceData(place, 1, '\u00a0')
}

/** The blanks before words that stand alone in the last line of a verse. */
function findLonelyWords(text: Text, lineLength: number): { text: Text; place: number }[] {
  const range = document.createRange()
  let start = 0
  return text.data.split('\n').flatMap((line) => {
    const begin = start
    start += line.length + 1
    const blank = line.trimEnd().lastIndexOf(' ')
    if (blank <= 0 || !/\p{sc=Latin}/u.test(line.slice(blank))) return []
    range.setStart(text, begin + line.lastIndexOf(' ', blank - 1) + 1)
    range.setEnd(text, begin + line.length)
    const parts = Array.from(range.getClientRects(), ({ width }) => width)
    const hasRoom = parts.reduce((sum, width) => sum + width, 0) < lineLength
    return parts.length === 2 && hasRoom ? { text, place: begin + blank } : []
  })
}
