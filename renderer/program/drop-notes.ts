import type { ProgramDocument, SermonProjectionSlide, SermonSlide, Slide } from '../../bridge/records/program'
import { isSlideOf } from './items'
import { clampIndex } from './plain-data'
import { moveSectionOverrides } from './profiles'
import { isNotesHeading, isSermonHeading, markEarlierNotes, readPageHeading } from './sermon-text/preparation'

type Pages = readonly SermonProjectionSlide[]

/**
 * An earlier version kept what a preacher notes before the sermon among its pages, hidden. There every phone listed it,
 * and one touch put it on the wall. It leaves the programme; the manuscript still has it, and says where it ends.
 */
export function dropNotes<T extends Required<Pick<ProgramDocument, 'program' | 'profiles'>>>(document: T): T {
  let { profiles } = document
  const program = document.program.map((stored) => {
    if (!isSlideOf(stored, 'sermon') || stored.notesAreNamed) return stored
    const slide = markEarlierNotes(stored)
    const isNote = findNotes(slide.projectionSlides)
    const places = slide.projectionSlides.flatMap((page, index) =>
      page.hidden && isNote(page, index) ? [] : [index],
    )
    if (places.length === slide.projectionSlides.length) return slide
    const findPage = (index: number) => places.indexOf(index)
    profiles = profiles.map((profile) => moveSectionOverrides(profile, slide.id, findPage))
    const pages = places.map((index) => {
      const page = slide.projectionSlides[index]
      // Of notes that were hidden one by one the others were shown on purpose.
      return isNote(page, index) ? { ...page, hidden: false, isNote: true } : page
    })
    return takePages(slide, pages, findPage)
  })
  return { ...document, program, profiles }
}

/** The same for an item that comes alone. */
export const dropNotesOf = (slide: Slide): Slide => dropNotes({ program: [slide], profiles: [] }).program[0]

function findNotes(pages: Pages) {
  const end = findSermon(pages)
  return ({ projectionType, isNote }: SermonProjectionSlide, index: number) =>
    isNote || (index < end && projectionType !== 'title' && projectionType !== 'custom')
}

/** Where the sermon itself begins among its pages. With another name for its heading it is the first that isn't hidden. */
function findSermon(pages: Pages): number {
  const headings = pages.map(readPageHeading)
  const sermon = headings.findIndex(isSermonHeading)
  const notes = headings.findIndex(isNotesHeading)
  if (sermon >= 0 || !pages[notes]?.hidden) return sermon
  const end = pages.findIndex((page, index) => index > notes && !page.hidden)
  return end < 0 ? pages.length : end
}

function takePages(
  slide: SermonSlide,
  projectionSlides: Pages,
  findPage: (index: number) => number,
): SermonSlide {
  const { currentProjectionIndex: current = 0, _revealedCountByProjection: counts } = slide
  const next = slide.projectionSlides.findIndex((_page, index) => index >= current && findPage(index) >= 0)
  const revealed = Object.entries(counts ?? {})
    .map(([index, count]) => [findPage(Number(index)), count] as const)
    .filter(([index]) => index >= 0)
  return {
    ...slide,
    projectionSlides,
    currentProjectionIndex: clampIndex(findPage(next), projectionSlides.length),
    ...(counts && { _revealedCountByProjection: Object.fromEntries(revealed) }),
  }
}
