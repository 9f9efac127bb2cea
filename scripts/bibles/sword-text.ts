import { canon } from '../../bridge/canon'
import type { BibleText, VerseEntry } from '../../main/library/bible-writer'
import { listBooks } from './plain-text'

/**
 * Reads what `mod2imp` writes of an English Bible: a line "$$$John 3:16" before each verse, then the verse with
 * markup. Books outside the canon are left out.
 */
export function readSwordText(text: string, name: string): BibleText {
  const verses: VerseEntry[] = []
  for (const entry of text.split(/^\$\$\$/m)) {
    const place = /^(.+) (\d+):(\d+)\n/.exec(entry)
    const book = place && bookNumbers.get(place[1])
    if (!book) continue
    const [chapter, verse] = [Number(place[2]), Number(place[3])]
    const markup = entry.slice(place[0].length)
    const words = removeMarkup(markup)
    // Entries without a verse number hold the headings.
    if (chapter === 0 || verse === 0 || !words) continue
    verses.push({ book, chapter, verse, text: words, startsParagraph: PARAGRAPH.test(markup) })
  }
  return {
    info: { chineseName: name, englishName: name, language: 'en' },
    books: listBooks('en', verses),
    verses,
  }
}

const ROMAN = ['', 'I', 'II', 'III']

const bookNumbers = new Map([
  ...canon.map(
    ({ number, english }) => [english.name.replace(/^\d/, (digit) => ROMAN[Number(digit)]), number] as const,
  ),
  ['Song of Solomon', 22],
  ['Revelation of John', 66],
])

/** A paragraph or a stanza that opens before the verse's first word. */
const PARAGRAPH =
  /^(?:<div type="x-milestone"[^>]*>|<title.*?<\/title>|\s)*<(?:div sID="\w+" type="x-p"|lg sID)/

/** What stands between these isn't the verse. */
const ASIDES = /<(note|title|speaker)\b(?:[^>]*[^/])?>.*?<\/\1>/gs
/** Only at the very end of the Bible. */
const GLOSSARY = /<div sID="\w+" type="glossary".*$/s
const LINE_TAGS = /<\/?(?:l|lg|lb|div)\b[^>]*>/g

/** A gap takes the place of what is removed, or words would run together. */
function removeMarkup(markup: string): string {
  return (
    markup
      .replace(GLOSSARY, '')
      .replace(ASIDES, ' ')
      .replace(LINE_TAGS, ' ')
      .replace(/<[^>]*>|¶/g, '')
      .replace(/&(amp|lt|gt|quot|apos);/g, (_entity, name: keyof typeof ENTITIES) => ENTITIES[name])
      .replace(/\s+/g, ' ')
      // The program's fonts draw the curved ones as wide as a Chinese character, and nobody types them in a search.
      .replace(/[‘’]/g, "'")
      .replace(/[“”]/g, '"')
      .replace(/ (?=[,.;:?!)])/g, '')
      .trim()
  )
}

const ENTITIES = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" }
