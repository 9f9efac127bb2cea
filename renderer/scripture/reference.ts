import type { BibleBook } from '../../bridge/records'
import { findByUsualName } from '../program/book-names'

/** A reference as typed, found in the books of a version. */
export interface ParsedReference {
  readonly bookName: string
  readonly bookAbbName: string
  readonly chapter: number
  /** ascending; empty for a whole chapter */
  readonly verses: readonly number[]
  /** the full book name, the chapter and the verses in their short form */
  readonly reference: string
}

/** No chapter has as many verses. Without a limit, "1-999999999" would stop the window. */
export const LAST_VERSE = 999

/** Reads "创 1:1-3", "约翰福音 3:16" or "太 2"; null when the text names no passage of these books. */
export function parseReference(text: string, books: readonly BibleBook[]): ParsedReference | null {
  const trimmed = text.trim()
  // The chapter is the whole run of digits before the colon: "13:16" is no verse of a book called "1".
  const withVerses = /^(.*?\D)(\d+)\s*[:：]\s*(.+)$/s.exec(trimmed)
  if (withVerses) {
    const [, bookText, chapterText, verseText] = withVerses
    const verses = parseVerseNumbers(verseText)
    return verses.length > 0
      ? createReference(findNamedBook(bookText, books), Number(chapterText), verses)
      : null
  }

  const wholeChapter = /^(.+?)\s+(\d+)$/s.exec(trimmed)
  if (!wholeChapter) return null
  const book = findNamedBook(wholeChapter[1], books)
  const chapter = Number(wholeChapter[2])
  return book && chapter <= book.ChapterCount ? createReference(book, chapter, []) : null
}

/** The pieces that may each be a reference: one a line, or parted by semicolons. */
export function splitReferences(input: string): string[] {
  return input.split(/[\r\n;；]/).filter((piece) => piece.trim())
}

function createReference(
  book: BibleBook | null,
  chapter: number,
  verses: readonly number[],
): ParsedReference | null {
  if (!book || chapter < 1) return null
  const { BookName: bookName, BookAbbName: bookAbbName } = book
  const place = verses.length > 0 ? `${chapter}:${formatVerseRange(verses)}` : chapter
  return { bookName, bookAbbName, chapter, verses, reference: `${bookName} ${place}` }
}

/** By any name that people write: of the version itself, the usual ones, and their short forms. */
export const findNamedBook = (text: string, books: readonly BibleBook[]) =>
  findBook(text, books) ?? findByUsualName(text, books)

/** A full name wins over a short one, and a whole name over its beginning. */
export function findBook(text: string, books: readonly BibleBook[]): BibleBook | null {
  const name = text.trim()
  if (!name) return null
  return (
    books.find((book) => book.BookName === name) ??
    books.find((book) => book.BookAbbName === name) ??
    books.find((book) => book.BookName.startsWith(name)) ??
    books.find((book) => book.BookAbbName.startsWith(name)) ??
    null
  )
}

/** The distinct verse numbers of "1-3,5", ascending. What can't be read is left out. */
export function parseVerseNumbers(text: string): number[] {
  const verses = new Set<number>()
  for (const piece of text.split(/[,，]/)) {
    // A bracket or the name of a version may follow, but no other chapter.
    const range = /^\s*(\d+)\s*[-–—]\s*(\d+)(?!\d|\s*[:：])/.exec(piece)
    const first = range ? Number(range[1]) : Number.parseInt(piece, 10)
    const last = range ? Number(range[2]) : first
    for (let verse = Math.max(first, 1); verse <= Math.min(last, LAST_VERSE); verse++) verses.add(verse)
  }
  return [...verses].sort((a, b) => a - b)
}

/** Writes verse numbers in their short form: [1, 2, 3, 5] is "1-3,5". */
export function formatVerseRange(verses: readonly number[]): string {
  const runs: [first: number, last: number][] = []
  for (const verse of verses.toSorted((a, b) => a - b)) {
    const run = runs.at(-1)
    if (run && verse === run[1] + 1) run[1] = verse
    else runs.push([verse, verse])
  }
  return runs.map(([first, last]) => (first === last ? first : `${first}-${last}`)).join(',')
}
