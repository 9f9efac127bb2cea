import { canon } from '../../bridge/canon'
import type { BibleBook } from '../../bridge/records'
import type { SermonVerseRef } from '../../bridge/records/program'
import { describeVerses } from '../program/sermon'
import { findNamedBook } from '../scripture/reference'
import { readReference, splitWrittenReferences } from '../scripture/written-references'

/** Stands for the Bible that the preacher uses, where the quotation names none. */
export const OWN_VERSION = 'CUVS'

const BOOKS: readonly BibleBook[] = canon.map(({ number, chinese, verseCounts }) => ({
  BookNumber: number,
  BookName: chinese.name,
  BookAbbName: chinese.shortName,
  ChapterCount: verseCounts.length,
}))

/** Whatever the versions call it. */
export const isSameBook = (one: string, other: string): boolean =>
  findNamedBook(one, BOOKS)?.BookNumber === findNamedBook(other, BOOKS)?.BookNumber

/** With the name of a version. */
const LONGEST_LINE = 60

const NUMERAL = '零〇○一二三四五六七八九十百廿卅'

/** “约翰福音 3:16（和合本）”, “John 3:16 NIV”. */
const WITH_VERSION =
  /^(.*?[\d章篇节節])[\s,，]*(?:[(（[【]([^()（）]+)[)）\]】]|(?<=[\s,，])([A-Z]{2,8}\d{0,4})|(\p{Script=Han}{1,9}[本版]))$/u

/** A book and a place in it. Behind that come no half verse, no second place and no words. */
const ONE_PLACE = new RegExp(
  `^((?:[1-3]\\s*)?\\p{L}[\\p{L}\\p{M}. ]*?)[\\s.]*(?=[第\\d${NUMERAL}])([\\d\\s:：.。\\-–—~～第章篇节節至到${NUMERAL}]+)$`,
  'u',
)
/** What may stand behind a reference that has a line of its own. */
const LAST_MARK = /[\s:.。]+$/
const TWO_PLACES = new RegExp(`\\d\\s+\\d|[${NUMERAL}]\\s+[${NUMERAL}]`)
/** “出一” may be the beginning of anything. */
const SHORTEST_IN_WORDS = 3
/** Nobody puts a whole book on the wall. */
const MOST_CHAPTERS = 3
const AS_PRINTED = /^([1-3]?\D+?)\s*\d+\s*[:：]\s*\d+(?:\s*[-–—]\s*\d+)?$/

/**
 * The first line of a quotation, if it is one whole reference and nothing else: only then may words of the Bible stand
 * for it. “约三16”, “约 3.16” and, for a whole psalm, “诗篇23” are references, too.
 */
export function readQuotedReference(text: string): SermonVerseRef | null {
  const line = text.trim()
  if (line.length > LONGEST_LINE) return null
  const plain = line.normalize('NFKC')
  const [, place, ...names] = WITH_VERSION.exec(plain) ?? [plain, plain]
  const passage = isOnePlace(place) && readPassage(place.replace(LAST_MARK, ''))
  if (!passage) return null
  const reference = {
    ...passage,
    book: AS_PRINTED.exec(place)?.[1] ?? passage.book,
    versionId: names.find(Boolean)?.trim() ?? OWN_VERSION,
  }
  return describeVerses(reference) === line ? reference : { ...reference, written: line }
}

function isOnePlace(place: string): boolean {
  const [, name] = ONE_PLACE.exec(place) ?? []
  const isLongEnough = /\d/.test(place) || place.replace(/\s/g, '').length >= SHORTEST_IN_WORDS
  return Boolean(name && findNamedBook(name, BOOKS)) && isLongEnough && !TWO_PLACES.test(place)
}

function readPassage(place: string): SermonVerseRef | null {
  const chapters = splitWrittenReferences(place, BOOKS).map((piece) => readReference(piece, BOOKS))
  const [first, last] = [chapters[0], chapters.at(-1)]
  if (!first || !last || chapters.length > MOST_CHAPTERS) return null
  const { bookName: book, chapter } = first
  const isWholeChapter = first.verses.length === 0 && last.verses.length === 0
  if (isWholeChapter && (chapters.length > 1 || isOtherWord(place, book))) return null
  const length = canon.find(({ chinese }) => chinese.name === book)?.verseCounts[last.chapter - 1]
  if (!length) return null
  const verseStart = first.verses[0] ?? 1
  const verseEnd = last.verses.at(-1) ?? length
  const isLonger = last.chapter > chapter
  return {
    book,
    chapter,
    verseStart,
    ...((isLonger || verseEnd > verseStart) && { verseEnd }),
    ...(isLonger && { lastChapter: last.chapter }),
  }
}

/** “Number 1” begins what somebody says, and so may the first letters of a Chinese name. */
function isOtherWord(place: string, bookName: string): boolean {
  const name = place.replace(new RegExp(`\\s*第?\\s*[\\d${NUMERAL}]+\\s*[章篇]?$`), '')
  return (
    /^(?:number|act|song)$/i.test(name) || (name !== bookName && name.length > 1 && bookName.startsWith(name))
  )
}

/**
 * A quotation as it is shown: its reference, and the words that the preacher put below it. Nothing where the lines have
 * to stay together: without a reference above them, or with another one among them.
 */
export function parseQuotation(lines: readonly string[]) {
  const [first = '', ...rest] = lines
  const verseRef = readQuotedReference(first)
  if (!verseRef || rest.some((line) => readQuotedReference(line))) return null
  return { verseRef, reference: first.trim(), words: rest.filter((line) => line.trim()).join('\n') }
}
