/*
 * Builds plain items, passages, frames and outputs for tests, and drives the one program store
 * that those tests share. The builders are pure and touch no store. A test that needs the store
 * calls openProgram first, which throws away whatever an earlier test left; the helpers after it
 * then read the store anew at each call and change it through its own actions.
 */
import {
  type AnnouncementSlide,
  type BibleFrameState,
  type BiblePassage,
  type BibleSlide,
  DEFAULT_OUTPUT,
  type DocumentSlide,
  type LyricsSlide,
  type ProjectionProfile,
  type SermonProjectionSlide,
  type SermonSlide,
  type VideoPlaybackState,
  type VideoSlide,
} from '../../bridge/records/program'
import { buildHallPage, hallAt } from './hall'
import { DEFAULT_VIDEO_PLAYBACK_STATE, generateId } from './records'
import type { ProgramState } from './state'
import { useProgramStore } from './store'

/** Small made-up items for the tests of the programme. */

export const song = (id: string, sections: LyricsSlide['sections'], currentSection = 0): LyricsSlide => ({
  id,
  type: 'lyrics',
  title: `Song ${id}`,
  sections,
  currentSection,
})

export const notice = (id: string, fields: Partial<AnnouncementSlide> = {}): AnnouncementSlide => ({
  id,
  type: 'announcement',
  title: `Notice ${id}`,
  content: 'Tea after the service',
  ...fields,
})

/**
 * The picture paths depend on the index alone, so two decks with different ids show the same
 * files. A pageCount of 0 gives an empty list of pages.
 */
export const deck = (id: string, pageCount: number, currentPage = 0): DocumentSlide => ({
  id,
  type: 'ppt',
  title: `Deck ${id}`,
  filePath: 'deck.pptx',
  pages: Array.from({ length: pageCount }, (_, index) => ({
    index,
    imageUrl: `page-${index}.png`,
    thumbnailUrl: `page-${index}.png`,
  })),
  currentPage,
})

export const video = (id: string): VideoSlide => ({
  id,
  type: 'video',
  title: `Video ${id}`,
  filePath: 'film.mp4',
  playbackState: DEFAULT_VIDEO_PLAYBACK_STATE,
})

/**
 * The words name their chapter and number, so a test can see which verse came out: passage(3, 2)
 * ends with "verse 3:2" at index 1.
 */
export const passage = (chapter: number, verseCount: number): BiblePassage => ({
  bookName: '约翰福音',
  bookAbbName: '约',
  chapter,
  reference: `约翰福音 ${chapter}:1-${verseCount}`,
  verses: Array.from({ length: verseCount }, (_, index) => ({
    Verse: index + 1,
    Scripture: `verse ${chapter}:${index + 1}`,
  })),
})

/** One verse on each screen. */
export const screens = (frameCount: number, currentFrame = 0): BibleFrameState => ({
  frames: Array.from({ length: frameCount }, (_, index) => ({
    passageIndex: 0,
    startVerseIndex: index,
    endVerseIndex: index,
  })),
  currentFrame,
  dirty: false,
})

/**
 * Without frames the key framesByProfile is left out altogether, as for an item whose screens
 * haven't been measured.
 */
export const bible = (id: string, framesByProfile?: BibleSlide['framesByProfile']): BibleSlide => ({
  id,
  type: 'bible',
  title: `Bible ${id}`,
  versionId: 'cuv',
  versionName: '和合本',
  passages: [passage(3, 6)],
  ...(framesByProfile && { framesByProfile }),
})

/**
 * Fields of a page come last and may replace its id or type. The manuscript is fixed and isn't
 * derived from the pages.
 */
export const sermon = (id: string, pages: Partial<SermonProjectionSlide>[]): SermonSlide => ({
  id,
  type: 'sermon',
  title: `Sermon ${id}`,
  manuscript: '# Grace',
  projectionSlides: pages.map((page, index) => ({ id: `${id}-${index}`, projectionType: 'custom', ...page })),
  currentProjectionIndex: 0,
})

export const output = (id: string, fields: Partial<ProjectionProfile> = {}): ProjectionProfile => ({
  id,
  name: id,
  canvasWidth: 1024,
  canvasHeight: 768,
  ...fields,
})

/** The store as after opening a programme: nothing to undo, nothing to save. */
export function openProgram(fields: Partial<ProgramState>) {
  const mark = generateId()
  // The last argument replaces the state instead of merging into it, so no field of an earlier
  // test survives. The initial state has to be spread in for that reason, as it brings the actions
  // too.
  useProgramStore.setState({ ...useProgramStore.getInitialState(), mark, currentIndex: 0, ...fields }, true)
  // This comes after setState, which could otherwise be left as a step to undo.
  useProgramStore.temporal.getState().clear()
  return useProgramStore.getState()
}

/**
 * A state that was read before a change doesn't follow it, so tests ask again after each action.
 */
export const held = () => useProgramStore.getState()

/** The page of an output, as people would see it if the chosen item came to the wall now. */
export const pageOn = (outputId = held().activeProfileId ?? DEFAULT_OUTPUT) =>
  buildHallPage(hallAt(held()), outputId, held())

/**
 * The id has to be that of a video in the programme, as the cast checks nothing.
 */
export function steer(id: string, wish: Partial<VideoPlaybackState>): void {
  const { mark, program, steerFilm } = held()
  steerFilm(mark, program.find((slide) => slide.id === id) as VideoSlide, wish)
}

/** What the window for writing does to a page. */
export function togglePage(id: string, index: number): void {
  const { program, updateSlide } = held()
  const { projectionSlides } = program.find((slide) => slide.id === id) as SermonSlide
  // The index has to be that of a page. One without a hidden field becomes hidden at the first
  // call, and a second call shows it again.
  const page = projectionSlides[index]
  updateSlide(id, { projectionSlides: projectionSlides.with(index, { ...page, hidden: !page.hidden }) })
}
