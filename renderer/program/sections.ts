import { toPlainWords } from '../../bridge/plain-words'
import type { LyricsSection, LyricsSlide, StyledLyricsSection } from '../../bridge/records/program'
import type { PartialSlideStyle } from '../../bridge/records/style'
import { followMove, moveInList } from './items'
import { withoutMissing } from './plain-data'

/** The singer part that means everyone. It is the default, so it is neither stored nor shown. */
export const EVERYONE = '合唱'
export const MEN = '弟兄'
export const WOMEN = '姊妹'

const SINGER_SIGNS = new Map([
  [MEN, '\u2642\uFE0F'],
  [WOMEN, '\u2640\uFE0F'],
])

/** What stands for a singer part in small: a microphone for any that the operator named. */
export const getSingerSign = (label: string) => SINGER_SIGNS.get(label) ?? '\u{1F3A4}'

export function getSectionContent(section: LyricsSection): string {
  return typeof section === 'string' ? section : section.content
}

export function getSectionStyle(section: LyricsSection): PartialSlideStyle | undefined {
  return typeof section === 'string' ? undefined : section.style
}

export function getSectionLabel(section: LyricsSection): string | undefined {
  return typeof section === 'string' ? undefined : section.label
}

/** As they are compared: in either script, with marks or without them, a text is the same. */
export const nameTexts = (texts: readonly string[]): string[] =>
  texts.map((text) => toPlainWords(text) || text)

/** Splits a lyrics text at its blank lines. */
export function parseLyricsToSections(text: string): string[] {
  return text
    .split(/\n\s*\n/)
    .map((section) => section.trim())
    .filter((section) => section !== '')
}

export function changeSection(
  slide: LyricsSlide,
  index: number,
  change: (section: StyledLyricsSection) => StyledLyricsSection,
): LyricsSlide {
  const section = slide.sections[index]
  if (section === undefined) return slide
  const changed = collapse(change(typeof section === 'string' ? { content: section } : section))
  return changed === section ? slide : { ...slide, sections: slide.sections.with(index, changed) }
}

export function labelSection(section: StyledLyricsSection, label?: string): StyledLyricsSection {
  return { ...section, label: label && label !== EVERYONE ? label : undefined }
}

/** A section that has nothing but its text is kept as that text. */
function collapse(section: StyledLyricsSection): LyricsSection {
  const record = withoutMissing(section)
  return Object.keys(record).length === 1 ? record.content : record
}

export function moveSection(slide: LyricsSlide, from: number, to: number): LyricsSlide {
  const { sections } = slide
  if (from === to || !(from in sections) || !(to in sections)) return slide
  return {
    ...slide,
    sections: moveInList(sections, from, to),
    currentSection: followMove(slide.currentSection ?? 0, from, to),
  }
}

export function duplicateSection(slide: LyricsSlide, index: number): LyricsSlide {
  const section = slide.sections[index]
  if (section === undefined) return slide
  return { ...slide, sections: slide.sections.toSpliced(index + 1, 0, structuredClone(section)) }
}

/** A song keeps at least one section. */
export function deleteSection(slide: LyricsSlide, index: number): LyricsSlide {
  if (!(index in slide.sections) || slide.sections.length < 2) return slide
  const sections = slide.sections.toSpliced(index, 1)
  const current = slide.currentSection ?? 0
  return {
    ...slide,
    sections,
    currentSection: Math.min(index < current ? current - 1 : current, sections.length - 1),
  }
}
