import { normaliseManuscript } from '../program/sermon-text/manuscript'
import { isPrivate, markEarlierNotes } from '../program/sermon-text/preparation'
import { parseManuscript } from './parse-manuscript'

/**
 * A manuscript as a file from any computer holds it. What stands above "讲章正文" there stays private until somebody shows
 * it: a missing opening can be brought in, and a note that everybody has read can't be taken back. `lacksOpening`: it has
 * pages, and nothing but its place makes them notes.
 */
export function readManuscriptFile(content: string) {
  const whole = normaliseManuscript(content)
  const { manuscript } = markEarlierNotes({ manuscript: whole }, true)
  const lacksOpening = manuscript !== whole && parseManuscript(manuscript).projectionSlides.some(isPrivate)
  return { manuscript, lacksOpening }
}
