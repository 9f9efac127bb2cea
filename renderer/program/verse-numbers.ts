import type { BibleVerse } from '../../bridge/records/program'

type Numbered = Pick<BibleVerse, 'Verse' | 'LastVerse'>

export const lastNumberOf = ({ Verse, LastVerse }: Numbered): number => LastVerse ?? Verse

/** What stands beside a verse: its number, or "29-30" where the printed text joins two. */
export function verseLabel(verse: Numbered): string {
  const last = lastNumberOf(verse)
  return last > verse.Verse ? `${verse.Verse}-${last}` : String(verse.Verse)
}

/** No text joins as many, but a file can claim anything. */
const MOST_JOINED = 200

/** Every number that the verses go by, as people count them. */
export const verseNumbers = (verses: readonly Numbered[]): number[] =>
  verses.flatMap((verse) => {
    const length = Math.min(lastNumberOf(verse) - verse.Verse + 1, MOST_JOINED)
    return Array.from({ length }, (_, index) => verse.Verse + index)
  })

/** The verses that go by one of these numbers. */
export const withNumbers = <Verse extends Numbered>(
  verses: readonly Verse[],
  numbers: readonly number[],
): Verse[] => verses.filter((verse) => verseNumbers([verse]).some((number) => numbers.includes(number)))
