import type { BibleBook, BiblePassage, BibleVerse } from '../../../bridge/records'
import { verseLabel, verseNumbers } from '../../program/verse-numbers'
import { formatVerseRange } from '../../scripture/reference'
import { readReference, splitWrittenReferences } from '../../scripture/written-references'

const SEPARATOR = '; '

/** The references of a theme, in their full form. What can't be read stays as it was written, in its place. */
export const parseStoredReferences = (scripture: string, books: readonly BibleBook[]): readonly string[] =>
  splitWrittenReferences(scripture, books).map(
    (piece) => readReference(piece, books)?.reference ?? piece.trim(),
  )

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
  const references = [...parseStoredReferences(scripture, books), ...passages.map(toScriptureReference)]
  return [...new Set(references)].join(SEPARATOR)
}

export const removeReference = (scripture: string, reference: string, books: readonly BibleBook[]): string =>
  parseStoredReferences(scripture, books)
    .filter((stored) => stored !== reference)
    .join(SEPARATOR)

const MAX_PREVIEW_VERSES = 3
const MAX_PREVIEW_CHARS = 220

/** The words of a passage in one run, each verse after its number. */
export const getPassagePlainText = (verses: readonly BibleVerse[]): string =>
  verses.map((verse) => `${verseLabel(verse)}. ${verse.Scripture.replace(/<[^>]*>/g, '')}`).join(' ')

/** Its beginning. */
export function getPreviewExcerpt({ verses }: BiblePassage): string {
  const text = getPassagePlainText(verses.slice(0, MAX_PREVIEW_VERSES))
  return text.length <= MAX_PREVIEW_CHARS ? text : `${text.slice(0, MAX_PREVIEW_CHARS).trimEnd()}...`
}

export const isPreviewExpandable = ({ verses }: BiblePassage): boolean =>
  verses.length > MAX_PREVIEW_VERSES || getPassagePlainText(verses).length > MAX_PREVIEW_CHARS
