import type { BibleFrame, BibleSlide } from '../../../bridge/records/program'
import { getShownVerses } from '../../program/scripture-html'
import { generateFrameTitle } from '../../slides/bible-frames'

/** Which verses a screen shows, as in "约 3:16-18"; nothing for one that points past its passage. */
export function getFrameLabel(slide: BibleSlide, frame: BibleFrame): string | undefined {
  const passage = slide.passages[frame.passageIndex]
  if (!passage) return undefined
  const shown = getShownVerses(passage).slice(frame.startVerseIndex, frame.endVerseIndex + 1)
  const places = shown.flatMap(({ verse }) => (verse ? passage.verses.indexOf(verse) : []))
  return places.length > 0 ? generateFrameTitle(passage, places[0], places[places.length - 1]) : undefined
}
