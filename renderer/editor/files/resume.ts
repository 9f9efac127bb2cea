import type { ProgramDocument, Slide } from '../../../bridge/records/program'
import { getPlace, rewindPages } from '../../program/cursors'
import { isAtEnd } from '../../program/navigation'

const hasProgress = (slide: Slide) => slide.type === 'lyrics' && getPlace(slide) > 0 && !isAtEnd(slide)

/** Whether the service was left in the middle of a song. */
export const hasLyricsProgress = ({ program }: ProgramDocument) => program.some(hasProgress)

/** The last item that was reached; the first when none was. */
export const findResumeIndex = ({ program }: ProgramDocument) =>
  Math.max(0, program.findLastIndex(hasProgress))

/**
 * The programme as it is opened: from its start, since whoever prepares a service looks through its songs and decks and
 * then saves it, or where it was left at an item. What had come to its end there is over.
 */
export const makeProgramFrom = (document: ProgramDocument, resumeIndex?: number): ProgramDocument => ({
  ...document,
  program: document.program.map((slide, index) =>
    resumeIndex === undefined || (index !== resumeIndex && isAtEnd(slide)) ? rewindPages(slide) : slide,
  ),
})
