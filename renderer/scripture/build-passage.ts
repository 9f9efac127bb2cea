import type { BiblePassage, BibleSearchHit, BibleVerse } from '../../bridge/records'
import { formatVerseRange } from './reference'

/** Where a passage stands; its verses come with it. */
export type PassagePlace = Pick<BiblePassage, 'bookName' | 'bookAbbName' | 'chapter'>

/** The reference names the verses that are there, whatever was asked for. */
export function createPassage(place: PassagePlace, verses: readonly BibleVerse[]): BiblePassage {
  const { bookName, bookAbbName, chapter } = place
  const range = formatVerseRange(verses.map(({ Verse }) => Verse))
  return {
    bookName,
    bookAbbName,
    chapter,
    verses: verses.map(({ Verse, Scripture }) => ({ Verse, Scripture })),
    reference: `${bookName} ${chapter}:${range}`,
  }
}

/** One passage for each chapter, in the order in which the chapters first appear. */
export function groupHitsByChapter(hits: readonly BibleSearchHit[]): BiblePassage[] {
  const chapters = new Map<string, BibleSearchHit[]>()
  for (const hit of hits) {
    const key = `${hit.bookName} ${hit.chapter}`
    chapters.set(key, [...(chapters.get(key) ?? []), hit])
  }
  return [...chapters.values()].map((found) =>
    createPassage(
      found[0],
      found.map(({ verse, scripture }) => ({ Verse: verse, Scripture: scripture })),
    ),
  )
}

/** For the clipboard: the reference, then each verse on a line. */
export const passageToText = ({ reference, verses }: BiblePassage) =>
  [reference, ...verses.map(({ Verse, Scripture }) => `${Verse} ${Scripture}`)].join('\n')

/** For the clipboard: each hit on a line, after its place. */
export const hitsToText = (hits: readonly BibleSearchHit[]) =>
  hits
    .map(({ bookName, chapter, verse, scripture }) => `${bookName} ${chapter}:${verse} ${scripture}`)
    .join('\n')
