import { canon } from '../../bridge/canon'
import type { BibleBook } from '../../bridge/records'
import { findNamedBook, LAST_VERSE, type ParsedReference, parseReference, splitReferences } from './reference'

const DIGITS = '零一二三四五六七八九'
const NUMERAL_LETTER = '[零〇一二三四五六七八九十百]'
const NUMERAL = `${NUMERAL_LETTER}+`

/** "二十三", "一百零三" and "一一九" as numbers. */
export function readNumeral(numeral: string): number {
  const digit = (letter: string) => Math.max(DIGITS.indexOf(letter), 0)
  if (!/[十百]/.test(numeral)) return Number([...numeral].map(digit).join(''))
  const [, hundreds, tens, ones] = /^(?:(.?)百)?零?(?:(.?)十)?(.?)$/.exec(numeral) ?? []
  // "十" alone is one ten.
  const count = (letter: string | undefined) => (letter === undefined ? 0 : letter ? digit(letter) : 1)
  return count(hundreds) * 100 + count(tens) * 10 + (ones ? digit(ones) : 0)
}

const toDigits = (numeral: string) => String(readNumeral(numeral))

const TO_NINETEEN = [
  ...['', 'one', 'two', 'three', 'four', 'five', 'six', 'seven', 'eight', 'nine', 'ten', 'eleven', 'twelve'],
  ...['thirteen', 'fourteen', 'fifteen', 'sixteen', 'seventeen', 'eighteen', 'nineteen'],
]
const TENS = ['', '', 'twenty', 'thirty', 'forty', 'fifty', 'sixty', 'seventy', 'eighty', 'ninety']
const inEnglish = (number: number): string =>
  number >= 100
    ? `one hundred ${inEnglish(number - 100)}`.trim()
    : number < 20
      ? TO_NINETEEN[number]
      : `${TENS[Math.floor(number / 10)]} ${TO_NINETEEN[number % 10]}`.trim()

/** Up to the last verse of the longest psalm, each at its own place. */
const ENGLISH_NUMBERS = Array.from({ length: 177 }, (_, number) => inEnglish(number))
/** The higher ones first: "twenty three" is no twenty. */
const ENGLISH_NUMBER = new RegExp(`\\b(?:${ENGLISH_NUMBERS.slice(1).toReversed().join('|')})\\b`, 'gi')

/** "John three sixteen" and "Psalm one hundred and twenty-one" with their numbers in digits. */
const wordsToDigits = (text: string) =>
  text
    .replace(/(?<=\bhundred)\s+and\b|(?<=ty)-(?=[a-z])/gi, (sign) => (sign === '-' ? ' ' : ''))
    .replace(ENGLISH_NUMBER, (words) => String(ENGLISH_NUMBERS.indexOf(words.toLowerCase())))

/** "约3章16节", "诗篇第二十三篇" and "罗八28" in the short form that references are read in, with plain signs. */
const toShortForm = (text: string) =>
  wordsToDigits(text.normalize('NFKC'))
    .replaceAll('○', '〇')
    .replaceAll('廿', '二十')
    .replaceAll('卅', '三十')
    .replace(
      new RegExp(`${NUMERAL}(?=\\s*[章篇节節])|(?<=[章篇至到:]\\s*)${NUMERAL}(?!\\d|${NUMERAL_LETTER})`, 'g'),
      toDigits,
    )
    // Printed Bibles write "约十三16" for the gospel, and "约一三16" for the first letter.
    .replace(/(?<=[约約]一)[一二三四五](?=\d)/, (numeral) => `${toDigits(numeral)}:`)
    // Printed books write the chapter so, and "约一 4:7" is the first letter.
    .replace(new RegExp(`(${NUMERAL})(?=\\d+(?!\\d|\\s*[:章]))`), (numeral) => `${toDigits(numeral)}:`)
    .replace(new RegExp(`${NUMERAL}(?=\\s*:)`), toDigits)
    .replace(/\s(?:chapter|chap|ch)\.?\s*(?=\d)/gi, ' ')
    .replace(/(\d\s*[章篇节節]?)\s*(?:[~至到]|to|through)\s*第?\s*(?=\d)/gi, '$1-')
    .replace(/第\s*(?=\d)/g, ' ')
    .replace(/(\d)\s*[章篇]\s*(?=\d)/g, '$1:')
    .replace(/(\d)\s*[节節]\s*(?=[-–—])/g, '$1')
    .replace(/(\d)\s*[章篇节節]\s*$/, '$1')
    // "John 3.16", "John 3v16" and, in a hurry, "约3 16".
    .replace(/(\d)\s*(?:\.|。|v[vs]?\.?|verses?)\s*(?=\d)/gi, '$1:')
    .replace(/^([^:]*\d)\s+(?=\d+\b[^:]*$)/, '$1:')
    // Half a verse can't be shown alone.
    .replace(/(\d)(?:[上中下]|[a-d]\b)/g, '$1')

/**
 * "诗二十三" as its book and "23". The longest name counts: "约一" is the first letter, and "约一三" its third chapter.
 */
function splitChapterInWords(text: string, books: readonly BibleBook[]): readonly string[] {
  const written = text.trim()
  const shortest = written.length - (new RegExp(`${NUMERAL}$`).exec(written)?.[0].length ?? 0)
  for (let end = written.length; end >= Math.max(shortest, 1); end--) {
    const [name, numeral] = [written.slice(0, end), written.slice(end)]
    if (findNamedBook(name, books)) return numeral ? [written, name, toDigits(numeral)] : []
  }
  return []
}

/** With every other verse of the longest psalm. Whoever pastes a whole text here means no reference. */
const LONGEST_REFERENCE = 500
const isTooLong = (text: string) => text.length > LONGEST_REFERENCE

/**
 * Reads one reference as people write it: "约3" too, and "犹 3" for the third verse of a book with a single chapter. A
 * chapter that its book doesn't have is found all the same, so that it can be named.
 */
export function readReference(text: string, books: readonly BibleBook[]): ParsedReference | null {
  if (isTooLong(text)) return null
  const short = toShortForm(text)
  const found = parseReference(short, books)
  if (found) return found
  const [, bookText, number] = /^(.*?\D)\s*(\d+)\s*$/s.exec(short) ?? splitChapterInWords(short, books)
  const book = bookText ? findNamedBook(bookText, books) : null
  if (!book || Number(number) < 1) return null
  if (book.ChapterCount === 1 && number !== '1') return parseReference(`${book.BookName} 1:${number}`, books)
  const { BookName: bookName, BookAbbName: bookAbbName } = book
  const chapter = Number(number)
  return { bookName, bookAbbName, chapter, verses: [], reference: `${bookName} ${chapter}` }
}

const SPAN = /^(.*?\D)(\d+)(?:\s*[:：]\s*(\d+))?\s*[-–—]\s*(\d+)(?:\s*[:：]\s*(\d+))?$/

/** "赛 52:13-53:12" and "诗 1-3" reach over several chapters: each becomes a reference of its own. */
function splitAtChapters(text: string, books: readonly BibleBook[]): readonly string[] {
  if (isTooLong(text)) return [text]
  const [, bookText, from, firstVerse, to, lastVerse] = SPAN.exec(toShortForm(text).trim()) ?? []
  const book = bookText ? findNamedBook(bookText, books) : null
  // With a verse before the dash and none behind it, the verses are those of one chapter.
  if (!book || (firstVerse && !lastVerse)) return [text]
  const { BookName: name, BookNumber: number, ChapterCount: count } = book
  const [first, last] = [Number(from), Number(to)]
  if (count === 1 && !lastVerse) return [`${name} 1:${from}-${to}`]
  if (first < 1 || last < first || last > count) return [text]
  return Array.from({ length: last - first + 1 }, (_, index) => {
    const chapter = first + index
    const start = chapter === first ? Number(firstVerse ?? 1) : 1
    const end = chapter === last && lastVerse
    if (start === 1 && !end) return `${name} ${chapter}`
    return `${name} ${chapter}:${start}-${end || (canon[number - 1]?.verseCounts[chapter - 1] ?? LAST_VERSE)}`
  })
}

/** The groups keep them: what isn't parted stays as it was written, as the name of "和合本". */
const BETWEEN_REFERENCES = /([,，、&]|和(?!合本)|与|與|以及|(?<!\bhundred\s+)\band\b)/i

/** The blank behind a place, and what is written there up to its first number. */
const BLANK_BETWEEN =
  /(?<=\p{L}\.?\s?\d[\d:：,，\-–—~～章篇节節]{0,40})\s+(?=((?:[1-3]\s?)?\p{L}\D{0,40}\d+))/gu

/** As people speak: "John 3, verse 16" and "第三章，第十六节" are one place. */
const BEFORE_VERSE = /(?<=[章篇]|[a-z]\s{1,9}\d{1,9})\s*[,，]\s*(?=verses?\b|第[^,，]{1,6}[节節])/gi

/** "12:1" behind "罗 8:28" and "24" behind "诗 23" are places in the same book. */
function readOn(before: string | undefined, part: string, books: readonly BibleBook[]): string | null {
  if (isTooLong(part)) return null
  const last = before && readReference(splitAtChapters(before, books).at(-1) ?? '', books)
  if (!last) return null
  const place = toShortForm(part).trim()
  const isChapter = last.verses.length === 0 && /^\d+(\s*[-–—]\s*\d+)?$/.test(place) && !/[节節]/.test(part)
  return isChapter || /^\d+\s*:\s*\d/.test(place) ? `${last.bookName} ${place}` : null
}

/**
 * The pieces of a text that may each be a reference. Commas part verses, but also whole references, as in "创 1:1,3,
 * 约 3:16 和太 2".
 */
export function splitWrittenReferences(input: string, books: readonly BibleBook[]): readonly string[] {
  const isReference = (text: string) => splitAtChapters(text, books).some((one) => readReference(one, books))
  const pieces: string[] = []
  // "约3:16 罗8:28" in a hurry.
  const parted = input
    .replace(BEFORE_VERSE, ' ')
    .replace(BLANK_BETWEEN, (blank, next: string) => (isReference(next) ? ';' : blank))
  for (const piece of splitReferences(parted)) {
    const [first, ...more] = piece.split(BETWEEN_REFERENCES)
    pieces.push(isReference(first) ? first : (readOn(pieces.at(-1), first, books) ?? first))
    for (let index = 0; index < more.length; index += 2) {
      const [sign, part] = more.slice(index, index + 2)
      const before = pieces.at(-1) ?? ''
      const next = isReference(part) ? part : readOn(before, part, books)
      if (next) pieces.push(next)
      else if (/^\s*\d/.test(part)) pieces.splice(-1, 1, `${before},${part}`)
      // Other words behind a reference are no part of it.
      else if (isReference(before)) pieces.push(/[,，、]/.test(sign) ? part : sign + part)
      else pieces.splice(-1, 1, before + sign + part)
    }
  }
  return pieces.filter((piece) => piece.trim()).flatMap((piece) => splitAtChapters(piece, books))
}

/** Every reference in a text, and the pieces that name none. */
export function readWrittenReferences(input: string, books: readonly BibleBook[]) {
  const references: ParsedReference[] = []
  const unread: string[] = []
  for (const piece of splitWrittenReferences(input, books)) {
    const reference = readReference(piece, books)
    if (reference) references.push(reference)
    else unread.push(piece.trim())
  }
  return { references, unread }
}

/** Every reference in a text. What can't be read is left out. */
export const findReferences = (input: string, books: readonly BibleBook[]): readonly ParsedReference[] =>
  readWrittenReferences(input, books).references
