import type { BiblePassage, BibleSearchHit, BibleVerse } from '../../bridge/records'
import { verseLabel, verseNumbers } from '../program/verse-numbers'
import type { OwnVersion } from './named-version'
import { formatVerseRange } from './reference'

/** Where a passage stands; its verses come with it. */
type PassagePlace = Pick<BiblePassage, 'bookName' | 'bookAbbName' | 'chapter'>

/** The reference names the verses that are there, whatever was asked for, and the version the words that they have. */
export function createPassage(
  place: PassagePlace,
  verses: readonly BibleVerse[],
  version?: OwnVersion,
): BiblePassage {
  const { bookName, bookAbbName, chapter } = place
  const range = formatVerseRange(verseNumbers(verses))
  return {
    bookName,
    bookAbbName,
    chapter,
    verses: verses.map(toPassageVerse),
    reference: `${bookName} ${chapter}:${range}`,
    ...(version && { versionId: version.id, versionName: version.name }),
  }
}

/** What a passage keeps of a verse. */
export const toPassageVerse = ({ Verse, LastVerse, Scripture }: BibleVerse): BibleVerse => ({
  Verse,
  ...(LastVerse && { LastVerse }),
  Scripture,
})

const toVerse = ({ verse, lastVerse, scripture }: BibleSearchHit): BibleVerse => ({
  Verse: verse,
  ...(lastVerse && { LastVerse: lastVerse }),
  Scripture: scripture,
})

/** Where a hit stands: "3:16", or "24:29-30" for joined verses. */
export const placeOfHit = (hit: BibleSearchHit) => `${hit.chapter}:${verseLabel(toVerse(hit))}`

/** One passage for each chapter, in the order in which the chapters first appear. */
export function groupHitsByChapter(hits: readonly BibleSearchHit[], version?: OwnVersion): BiblePassage[] {
  const chapters = new Map<string, BibleSearchHit[]>()
  for (const hit of hits) {
    const key = `${hit.bookName} ${hit.chapter}`
    chapters.set(key, [...(chapters.get(key) ?? []), hit])
  }
  return [...chapters.values()].map((found) => createPassage(found[0], found.map(toVerse), version))
}

/** For the clipboard: the reference, then each verse on a line. */
export const passageToText = ({ reference, verses }: BiblePassage) =>
  [reference, ...verses.map((verse) => `${verseLabel(verse)} ${verse.Scripture}`)].join('\n')

/** For the clipboard: each hit on a line, after its place. */
export const hitsToText = (hits: readonly BibleSearchHit[]) =>
  hits.map((hit) => `${hit.bookName} ${placeOfHit(hit)} ${hit.scripture}`).join('\n')
