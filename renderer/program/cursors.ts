import type { Slide, SlideType } from '../../bridge/records/program'
import { withFilmState } from './film'
import { countBibleStops, getBibleStop, showBibleStop, takeBibleVerses } from './frame-states'
import { amend, clampIndex, without } from './plain-data'
import type { SlideOf } from './records'
import { restartSermon } from './sermon'

/** A reading has more screens where its letters are larger. The places are those of the longest among these outputs. */
type OutputIds = readonly string[]

/** Where the items of one kind keep the place they are at. Places are counted from 0. */
interface Cursor<T extends Slide> {
  /** every field that says where an item stands, not what it holds */
  readonly fields: readonly (keyof T)[]
  count(slide: T, outputIds?: OutputIds): number
  read(slide: T, outputIds?: OutputIds): number
  write(slide: T, place: number, outputIds?: OutputIds): Slide
}

const sections: Cursor<SlideOf<'lyrics'>> = {
  fields: ['currentSection'],
  count: (slide) => slide.sections.length,
  read: (slide) => slide.currentSection ?? 0,
  write: (slide, currentSection) => amend(slide, { currentSection }),
}

const pages: Cursor<SlideOf<'ppt' | 'pdf' | 'image'>> = {
  fields: ['currentPage'],
  count: (slide) => slide.pages.length,
  read: (slide) => slide.currentPage ?? 0,
  write: (slide, currentPage) => amend(slide, { currentPage }),
}

const screens: Cursor<SlideOf<'bible'>> = {
  fields: ['framesByProfile'],
  count: countBibleStops,
  read: getBibleStop,
  write: showBibleStop,
}

const sermonPages: Cursor<SlideOf<'sermon'>> = {
  fields: ['currentProjectionIndex', '_revealedCount', '_revealedCountByProjection'],
  count: (slide) => slide.projectionSlides.length,
  read: (slide) => slide.currentProjectionIndex ?? 0,
  write: (slide, currentProjectionIndex) => amend(slide, { currentProjectionIndex }),
}

const noPlaces = { count: () => 0, read: () => 0, write: (slide: Slide) => slide }

const cursors: { readonly [Type in SlideType]: Cursor<SlideOf<Type>> } = {
  lyrics: sections,
  ppt: pages,
  pdf: pages,
  image: pages,
  bible: screens,
  sermon: sermonPages,
  video: { ...noPlaces, fields: ['playbackState'] },
  announcement: { ...noPlaces, fields: [] },
}

/** A kind that a newer version wrote has no places that we know of. */
const cursorOf = (slide: Slide) => (cursors[slide.type] ?? cursors.announcement) as Cursor<Slide>

/** How many sections, pages or screens an item can be turned to. */
export const countPlaces = (slide: Slide, outputIds?: OutputIds): number =>
  cursorOf(slide).count(slide, outputIds)

/** The section, page or screen an item is at. */
export const getPlace = (slide: Slide, outputIds?: OutputIds): number =>
  cursorOf(slide).read(slide, outputIds)

/** The item at another of its places; the same item when it is there already. */
export const setPlace = <T extends Slide>(slide: T, place: number, outputIds?: OutputIds): T =>
  cursorOf(slide).write(slide, place, outputIds) as T

/** The item at the place that another state of it is at, as far as it has such a place. */
export function takePlace(slide: Slide, other: Slide): Slide {
  if (slide.type !== other.type) return slide
  if (slide.type === 'video') {
    const film = other as typeof slide
    // Another film begins anew.
    return slide.filePath === film.filePath ? withFilmState(slide, film.playbackState, film) : slide
  }
  // The screens of a Bible item belong to its verses and their size: only the verse on show is taken.
  if (slide.type === 'bible') return takeBibleVerses(slide, other as typeof slide)
  const place = clampIndex(getPlace(other), countPlaces(slide))
  const cursor = cursorOf(slide).fields.map((field) => [field, other[field]])
  return setPlace({ ...slide, ...Object.fromEntries(cursor) }, place)
}

/** What an item holds, wherever it stands. */
export const withoutPlace = (slide: Slide): Slide => without(slide, ...cursorOf(slide).fields) as Slide

/** Turns an item back to where it begins. */
export const rewindPages = (slide: Slide): Slide =>
  slide.type === 'sermon' ? restartSermon(slide) : setPlace(slide, 0)
