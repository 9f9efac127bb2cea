import type { BibleFrame, BiblePassage } from '../../bridge/records/program'
import { mayBeSameBook } from './book-names'
import { getShownVerses } from './scripture-html'
import { verseNumbers } from './verse-numbers'

/** Verses by the names that they have in every version, in whatever words and at whatever place of an item. */
interface NamedVerses extends Pick<BiblePassage, 'bookName' | 'chapter'> {
  readonly numbers: readonly number[]
}

export const nameVerses = ({ bookName, chapter, verses }: BiblePassage, wanted = verses): NamedVerses => ({
  bookName,
  chapter,
  numbers: verseNumbers(wanted),
})

export const haveSameVerse = (one: NamedVerses, other: NamedVerses): boolean =>
  one.chapter === other.chapter &&
  one.numbers.some((number) => other.numbers.includes(number)) &&
  mayBeSameBook(one.bookName, other.bookName)

/** Where a verse, or a typed line, begins in the passages of an item. */
export type VersePlace = Pick<BibleFrame, 'passageIndex' | 'startVerseIndex'>

/** A typed line goes by the number above it. */
const listPlaces = (passages: readonly BiblePassage[]): (VersePlace & NamedVerses)[] =>
  passages.flatMap((passage, passageIndex) =>
    getShownVerses(passage).map(({ verse = passage.verses[0] }, startVerseIndex) => ({
      ...{ passageIndex, startVerseIndex },
      ...nameVerses(passage, verse ? [verse] : []),
    })),
  )

/**
 * Where a verse stands after its item was given other passages. One that was taken out gives way to the nearest before it,
 * or else behind it; nothing when all have gone.
 */
export function findVerseAgain(
  place: VersePlace,
  before: readonly BiblePassage[],
  now: readonly BiblePassage[],
): VersePlace | undefined {
  const [old, current] = [before, now].map(listPlaces)
  const at = old.findIndex(
    ({ passageIndex, startVerseIndex }) =>
      passageIndex === place.passageIndex && startVerseIndex === place.startVerseIndex,
  )
  for (const verse of [...old.slice(0, at + 1).toReversed(), ...old.slice(at + 1)]) {
    const isIt = (other: NamedVerses) => haveSameVerse(verse, other)
    const found = current.filter(isIt)
    // It may be read twice, or fill several typed lines.
    if (found.length > 0) return found[old.slice(0, old.indexOf(verse)).filter(isIt).length] ?? found[0]
  }
}
