import type { ProgramDocument, Slide } from '../../../bridge/records/program'
import { getPlace, rewindPages } from '../../program/cursors'

const hasProgress = (slide: Slide) => slide.type === 'lyrics' && getPlace(slide) > 0

/** Whether the service was left in the middle of a song. */
export const hasLyricsProgress = ({ program }: ProgramDocument) => program.some(hasProgress)

/** The last item that was reached; the first when none was. */
export const findResumeIndex = ({ program }: ProgramDocument) =>
  Math.max(0, program.findLastIndex(hasProgress))

export function makeProgramFromStart(document: ProgramDocument): ProgramDocument {
  const rewind = (slide: Slide) => (slide.type === 'lyrics' ? rewindPages(slide) : slide)
  return { ...document, program: document.program.map(rewind) }
}
