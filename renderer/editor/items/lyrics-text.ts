import type { LyricsSection } from '../../../bridge/records/program'
import { getSectionContent, nameTexts } from '../../program/sections'

/**
 * Gives the sections of a rewritten song the singers and styles that they had: an unchanged section keeps its own
 * wherever it has moved, a rewritten one takes over those of its place.
 */
export function mergeSectionsWithOriginalStyles(
  texts: readonly string[],
  stored: readonly LyricsSection[],
): LyricsSection[] {
  const [wanted, known] = [texts, stored.map(getSectionContent)].map(nameTexts)
  const count = (list: readonly string[], name: string) => list.filter((other) => other === name).length
  return texts.map((text, index) => {
    const kept = known[index] === wanted[index] ? index : known.indexOf(wanted[index])
    if (kept >= 0) return rewrite(stored[kept], text)
    // A section that stands elsewhere now has taken its singers and style along. One of two like choruses hasn't.
    const hasMoved = count(wanted, known[index]) >= count(known, known[index])
    return index in stored && !hasMoved ? rewrite(stored[index], text) : text
  })
}

const rewrite = (section: LyricsSection, content: string): LyricsSection =>
  typeof section === 'string' ? content : { ...section, content }

const MARKS = '，。、！？；：“”‘’…—,.!?;:\'"'
const markInsideText = new RegExp(`(?<=[^\\s${MARKS}])[${MARKS}](?=[^\\s${MARKS}])`, 'gu')
const anyMark = new RegExp(`[${MARKS}]`, 'gu')

/** Projected lyrics read more calmly without marks. One that parts two words leaves a space behind. */
export function removePunctuation(text: string): string {
  return text.replace(markInsideText, ' ').replace(anyMark, '')
}
