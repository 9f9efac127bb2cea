import type { BibleBook, BiblePassage, BibleVerse } from '../../../bridge/records'
import { verseLabel, verseNumbers } from '../../program/verse-numbers'
import { formatVerseRange } from '../../scripture/reference'
import { readReference, splitWrittenReferences } from '../../scripture/written-references'

const SEPARATOR = '; '

interface StoredReference {
  /** as the version at hand writes it */
  readonly reference: string
  /** as it stands in the theme */
  readonly text: string
}

const isChinese = (text: string) => /\p{Script=Han}/u.test(text)

/**
 * The references of a theme, in their full form. What can't be read stays as it was written, in its place, and so does a
 * reference in another language than that of the version at hand.
 */
function readStored(scripture: string, books: readonly BibleBook[]): readonly StoredReference[] {
  return splitWrittenReferences(scripture, books).map((piece) => {
    const written = piece.trim()
    const reference = readReference(piece, books)?.reference ?? written
    return { reference, text: isChinese(reference) === isChinese(written) ? reference : written }
  })
}

export function toScriptureReference({ bookName, chapter, verses }: BiblePassage): string {
  const numbers = [...new Set(verseNumbers(verses))]
  return numbers.length === 0
    ? `${bookName} ${chapter}`
    : `${bookName} ${chapter}:${formatVerseRange(numbers)}`
}

export function addPassages(
  scripture: string,
  passages: readonly BiblePassage[],
  books: readonly BibleBook[],
): string {
  const stored = readStored(scripture, books)
  const known = new Set(stored.map(({ reference }) => reference))
  const added = passages.map(toScriptureReference).filter((reference) => !known.has(reference))
  return [...new Set([...stored.map(({ text }) => text), ...added])].join(SEPARATOR)
}

export const removeReference = (scripture: string, removed: string, books: readonly BibleBook[]): string =>
  readStored(scripture, books)
    .filter(({ reference }) => reference !== removed)
    .map(({ text }) => text)
    .join(SEPARATOR)

const MAX_PREVIEW_VERSES = 3
const MAX_PREVIEW_CHARS = 220

/** The words of a passage in one run, each verse after its number. */
export const getPassagePlainText = (verses: readonly BibleVerse[]): string =>
  verses.map((verse) => `${verseLabel(verse)}. ${verse.Scripture.replace(/<[^<>]*>/g, '')}`).join(' ')

/** Its beginning. */
export function getPreviewExcerpt({ verses }: BiblePassage): string {
  const text = getPassagePlainText(verses.slice(0, MAX_PREVIEW_VERSES))
  return text.length <= MAX_PREVIEW_CHARS ? text : `${text.slice(0, MAX_PREVIEW_CHARS).trimEnd()}...`
}

export const isPreviewExpandable = ({ verses }: BiblePassage): boolean =>
  verses.length > MAX_PREVIEW_VERSES || getPassagePlainText(verses).length > MAX_PREVIEW_CHARS
