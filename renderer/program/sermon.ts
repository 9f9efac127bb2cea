import type { SermonProjectionSlide, SermonSlide, SermonVerseRef, Slide } from '../../bridge/records/program'
import type { PartialSlideStyle } from '../../bridge/records/style'
import { amend, clamp, clampIndex, withoutMissing } from './plain-data'

function pointsOf(page: SermonProjectionSlide | undefined): readonly string[] {
  return page?.projectionType === 'points' ? (page.items ?? []) : []
}

/** What stands below a page's heading, or in place of it. A title page names the speaker and the day there. */
export function getSermonPageContent(page: SermonProjectionSlide): string {
  const { projectionType, title, subtitle, content } = page
  return content || (projectionType === 'title' ? subtitle : title) || ''
}

/** The reference of a quotation, as its preacher wrote it. */
export function describeVerses({ written, book, chapter, verseStart, verseEnd }: SermonVerseRef): string {
  return (
    written ?? `${book} ${chapter}:${verseStart}${verseEnd && verseEnd !== verseStart ? `-${verseEnd}` : ''}`
  )
}

/**
 * How many entries of a page the operator has revealed; nothing when it was never said. Only the points
 * pages of old programmes had no count of their own, so these ignore the single count written then.
 */
export function getSermonRevealCount(slide: SermonSlide, pageIndex: number): number | undefined {
  const count = slide._revealedCountByProjection?.[pageIndex]
  if (typeof count === 'number') return count
  if (slide.projectionSlides[pageIndex]?.projectionType === 'points') return undefined
  return typeof slide._revealedCount === 'number' ? slide._revealedCount : undefined
}

export function getSermonRevealCountClamped(
  slide: SermonSlide,
  pageIndex: number,
  itemCount: number,
): number {
  return clamp(getSermonRevealCount(slide, pageIndex) ?? 0, 0, itemCount)
}

function revealPoints(slide: SermonSlide, pageIndex: number, revealed: number): SermonSlide {
  if (slide._revealedCountByProjection?.[pageIndex] === revealed) return slide
  return {
    ...slide,
    _revealedCountByProjection: { ...slide._revealedCountByProjection, [pageIndex]: revealed },
  }
}

/** Whoever comes to a page of points, from wherever, starts with none of them shown. */
function restartPoints(slide: SermonSlide, pageIndex = slide.currentProjectionIndex ?? 0): SermonSlide {
  return pointsOf(slide.projectionSlides[pageIndex]).length > 0 ? revealPoints(slide, pageIndex, 0) : slide
}

export function showSermonPage(slide: SermonSlide, index: number): SermonSlide {
  const target = clampIndex(index, slide.projectionSlides.length)
  const restarted = restartPoints(slide, target)
  return restarted.currentProjectionIndex === target
    ? restarted
    : { ...restarted, currentProjectionIndex: target }
}

export const isAtHiddenPage = (slide: Slide | undefined): boolean =>
  slide?.type === 'sermon' && slide.projectionSlides[slide.currentProjectionIndex ?? 0]?.hidden === true

/** Comes to a sermon, from another item or once more. A hidden page that was picked by hand stays until then. */
export function enterSermon(slide: SermonSlide, isFromElsewhere: boolean): SermonSlide {
  const current = slide.currentProjectionIndex ?? 0
  const pages = slide.projectionSlides
  if (!isFromElsewhere || pages[current]?.hidden !== true) return restartPoints(slide)
  const next = findVisible(pages, current, 1)
  const target = next < 0 ? findVisible(pages, current, -1) : next
  return target < 0 ? restartPoints(slide) : showSermonPage(slide, target)
}

/** Where a sermon begins that nobody has turned yet. */
export const findFirstPage = (pages: readonly SermonProjectionSlide[]): number =>
  Math.max(findVisible(pages, -1, 1), 0)

/** The sermon as if nobody had turned a page or shown a point of it. */
export const restartSermon = (slide: SermonSlide): SermonSlide =>
  amend(slide, {
    currentProjectionIndex: findFirstPage(slide.projectionSlides),
    _revealedCount: undefined,
    _revealedCountByProjection: undefined,
  })

/** The nearest page in that direction that isn't hidden; -1 for none. */
function findVisible(pages: readonly SermonProjectionSlide[], from: number, direction: 1 | -1): number {
  const isVisible = (page: SermonProjectionSlide) => page.hidden !== true
  return direction === 1
    ? pages.findIndex((page, index) => index > from && isVisible(page))
    : pages.findLastIndex((page, index) => index < from && isVisible(page))
}

export const isAtLastPage = ({ projectionSlides, currentProjectionIndex = 0 }: SermonSlide): boolean =>
  findVisible(projectionSlides, currentProjectionIndex, 1) < 0

/** One step inside a sermon: the next point, else the next page that isn't hidden; nothing at its end. */
export function stepSermon(slide: SermonSlide, direction: 1 | -1): SermonSlide | undefined {
  const pages = slide.projectionSlides
  const current = slide.currentProjectionIndex ?? 0
  const page = pages[current]
  const points = page?.hidden === true ? 0 : pointsOf(page).length
  const revealed = getSermonRevealCountClamped(slide, current, points) + direction
  if (points > 0 && revealed >= 0 && revealed <= points) return revealPoints(slide, current, revealed)
  const target = findVisible(pages, current, direction)
  return target < 0 ? undefined : showSermonPage(slide, target)
}

export function stylePages(
  slide: SermonSlide,
  pageIndexes: readonly number[],
  style: PartialSlideStyle | undefined,
): SermonSlide {
  return changePages(slide, pageIndexes, (page) => withoutMissing({ ...page, style }))
}

function changePages(
  slide: SermonSlide,
  pageIndexes: readonly number[],
  change: (page: SermonProjectionSlide) => SermonProjectionSlide,
): SermonSlide {
  if (!pageIndexes.some((index) => index in slide.projectionSlides)) return slide
  return {
    ...slide,
    projectionSlides: slide.projectionSlides.map((page, index) =>
      pageIndexes.includes(index) ? change(page) : page,
    ),
  }
}

/** A long passage is split over several pages, which share one look. The page alone when it isn't such a part. */
export function getLinkedSermonVerseSplitIndexes(slide: SermonSlide, projectionIndex: number): number[] {
  const isPart = (page: SermonProjectionSlide) =>
    page.projectionType === 'verse' && (page.splitPageTotal ?? 0) > 1
  const page = slide.projectionSlides[projectionIndex]
  if (!page) return []
  if (!isPart(page) || page.pmPos === undefined || page.pmPos === null) return [projectionIndex]
  return slide.projectionSlides.flatMap((other, index) =>
    isPart(other) && other.pmPos === page.pmPos ? [index] : [],
  )
}
