import type { LyricsSection } from '../../../bridge/records/program'
import { getSectionContent } from '../../program/sections'

/**
 * Gives the sections of a rewritten song the singers and styles that they had: an unchanged section keeps its own
 * wherever it has moved, a rewritten one takes over those of its place.
 */
export function mergeSectionsWithOriginalStyles(
  texts: readonly string[],
  stored: readonly LyricsSection[],
): LyricsSection[] {
  const storedTexts = stored.map(getSectionContent)
  const count = (list: readonly string[], wanted: string) => list.filter((text) => text === wanted).length
  return texts.map((text, index) => {
    const inPlace = stored[index]
    if (inPlace !== undefined && getSectionContent(inPlace) === text) return inPlace
    const moved = stored.find((section) => getSectionContent(section) === text)
    if (moved !== undefined) return moved

    const isPlain = inPlace === undefined || typeof inPlace === 'string' || !(inPlace.label || inPlace.style)
    // A section that stands elsewhere now has taken its singers and style along. One of two like choruses hasn't.
    const hasMoved = () =>
      count(texts, getSectionContent(inPlace)) >= count(storedTexts, getSectionContent(inPlace))
    if (isPlain || hasMoved()) return text
    return { ...inPlace, content: text }
  })
}

const MARKS = '，。、！？；：“”‘’…—,.!?;:\'"'
const markInsideText = new RegExp(`(?<=[^\\s${MARKS}])[${MARKS}](?=[^\\s${MARKS}])`, 'gu')
const anyMark = new RegExp(`[${MARKS}]`, 'gu')

/** Projected lyrics read more calmly without marks. One that parts two words leaves a space behind. */
export function removePunctuation(text: string): string {
  return text.replace(markInsideText, ' ').replace(anyMark, '')
}
