import { canon } from '../../bridge/canon'
import type { BibleBook } from '../../bridge/records'
import type { SermonVerseRef } from '../../bridge/records/program'
import { readReference } from '../scripture/written-references'
import { toSimplified } from '../texts/traditional'
import { parseVerseReference, QUOTED_VERSION } from './projection-slides'

const BOOKS: readonly BibleBook[] = canon.map(({ number, chinese, verseCounts }) => ({
  BookNumber: number,
  BookName: chinese.name,
  BookAbbName: chinese.shortName,
  ChapterCount: verseCounts.length,
}))

/** The first line of a quotation, where people also write “约三16”, “约 3.16” and, for a whole psalm, “诗篇23”. */
export function readQuotedReference(text: string): SermonVerseRef | null {
  const plain = parseVerseReference(text)
  // Behind a named version come words of that one, which no look-up may replace.
  if ((plain && /[:：]/.test(text)) || /[(（]/.test(text)) return plain
  // "Number one" begins what somebody says.
  if (/^[a-z\s-]+$/i.test(text)) return plain
  const written = readReference(toSimplified(text.trim()), BOOKS)
  if (!written) return plain
  const { bookName: book, chapter, verses } = written
  const length = canon.find(({ chinese }) => chinese.name === book)?.verseCounts[chapter - 1] ?? 0
  const [verseStart, verseEnd] = verses.length > 0 ? [verses[0], verses[verses.length - 1]] : [1, length]
  // A page has one run of verses, and a chapter that isn't there has none.
  const isRun = verses.length === 0 || verseEnd - verseStart + 1 === verses.length
  if (length === 0 || !isRun) return plain
  return { book, chapter, verseStart, ...(verseEnd > verseStart && { verseEnd }), versionId: QUOTED_VERSION }
}
