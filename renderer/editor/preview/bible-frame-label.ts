import type { BibleFrame, BibleSlide } from '../../../bridge/records/program'
import { generateFrameTitle } from '../../slides/bible-frames'

/** Which verses a screen shows, as in "约 3:16-18"; nothing for one that points past its passage. */
export function getFrameLabel(slide: BibleSlide, frame: BibleFrame): string | undefined {
  const passage = slide.passages[frame.passageIndex]
  const verses = passage?.verses.slice(frame.startVerseIndex, frame.endVerseIndex + 1) ?? []
  if (verses.length === 0) return undefined
  return generateFrameTitle(passage, frame.startVerseIndex, frame.startVerseIndex + verses.length - 1)
}
