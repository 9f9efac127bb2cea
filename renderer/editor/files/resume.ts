import type { ProgramDocument, Slide } from '../../../bridge/records/program'
import { getPlace, rewindPages } from '../../program/cursors'

const hasProgress = (slide: Slide) => slide.type === 'lyrics' && getPlace(slide) > 0

/** Whether the service was left in the middle of a song. */
export const hasLyricsProgress = ({ program }: ProgramDocument) => program.some(hasProgress)

/** The last item that was reached; the first when none was. */
export const findResumeIndex = ({ program }: ProgramDocument) =>
  Math.max(0, program.findLastIndex(hasProgress))

/** Whoever prepares a service looks through its songs and decks to their ends, and then saves it. */
export const makeProgramFromStart = (document: ProgramDocument): ProgramDocument => ({
  ...document,
  program: document.program.map(rewindPages),
})
