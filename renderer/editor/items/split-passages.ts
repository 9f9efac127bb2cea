import type { BiblePassage } from '../../../bridge/records/program'
import { verseLabel } from '../../program/verse-numbers'
import { MAX_CHARS_PER_SLIDE, MAX_VERSES_PER_SLIDE } from '../../scripture/scripture-limits'

const ANY_TAG = /<[^<>]*>/g

/** What the operator reads and edits: his own words, else the verses without their markup. */
export function getPassageText({ editedContent, verses }: BiblePassage): string {
  return (
    editedContent ??
    verses.map((verse) => `${verseLabel(verse)} ${verse.Scripture.replace(ANY_TAG, '')}`).join('\n')
  )
}

/** Cuts a long collection into items that a screen can hold. A passage is never cut: a long one stands alone. */
export function splitPassages(passages: readonly BiblePassage[]): BiblePassage[][] {
  const items: BiblePassage[][] = []
  let [chars, verses] = [0, 0]
  for (const passage of passages) {
    chars += getPassageText(passage).length
    verses += passage.verses.length
    const item = items.at(-1)
    if (item && chars <= MAX_CHARS_PER_SLIDE && verses <= MAX_VERSES_PER_SLIDE) {
      item.push(passage)
    } else {
      items.push([passage])
      chars = getPassageText(passage).length
      verses = passage.verses.length
    }
  }
  return items
}
