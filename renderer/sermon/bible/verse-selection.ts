import type { BibleVerse } from '../../../bridge/records/program'
import { lastNumberOf, verseLabel } from '../../program/verse-numbers'

type VerseNumbers = ReadonlySet<number>
export const NO_VERSES: VerseNumbers = new Set()

/** A press on a verse and the way the pointer takes from there: it only adds verses, or only takes them away. */
export interface Gesture {
  readonly start: number
  readonly isAdding: boolean
}

export function extendSelection(
  selection: VerseNumbers,
  { start, isAdding }: Gesture,
  verse: number,
): VerseNumbers {
  const next = new Set(selection)
  for (let number = Math.min(start, verse); number <= Math.max(start, verse); number++) {
    if (isAdding) next.add(number)
    else next.delete(number)
  }
  return next
}

export interface SelectedPassage {
  readonly reference: string
  readonly verseText: string
}

/** The passage from the first selected verse to the last, with the words of those that are selected. */
export function getSelectedVerseInfo(
  bookName: string,
  chapter: number,
  verses: readonly BibleVerse[],
  selection: VerseNumbers,
): SelectedPassage | null {
  if (selection.size === 0) return null
  const selected = verses.filter(({ Verse }) => selection.has(Verse))
  const first = Math.min(...selection)
  const last = Math.max(...selection, ...selected.map(lastNumberOf))
  return {
    reference: `${bookName} ${chapter}:${verseLabel({ Verse: first, LastVerse: last })}`,
    verseText: selected.map((verse) => `${verseLabel(verse)}. ${verse.Scripture}`).join(' '),
  }
}
