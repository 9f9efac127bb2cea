import type { Films } from '../../../bridge/records/film'
import type {
  LyricsSlide,
  ProjectionProfile,
  SermonSlide,
  VideoPlaybackState,
  VideoSlide,
} from '../../../bridge/records/program'
import type { ProgramMark } from '../../../bridge/records/program-mark'
import type { PartialSlideStyle } from '../../../bridge/records/style'
import { noteFilms, steerFilm } from '../film'
import { changeSlideOf, followMove } from '../items'
import { keepShownWords } from '../keep-place'
import { mapList } from '../plain-data'
import { copySectionOverride, moveSectionOverrides } from '../profiles'
import { changeSection, deleteSection, duplicateSection, labelSection, moveSection } from '../sections'
import { getLinkedSermonVerseSplitIndexes, stylePages } from '../sermon'
import type { Access, ProgramState } from '../state'

/** What is inside the items: lyrics sections, sermon pages, and the video that the operator steers. */
export const createContentActions = ({ get, change, edit }: Access) => {
  const editLyrics = (id: string, update: (slide: LyricsSlide) => LyricsSlide) =>
    edit(({ program }) => ({ program: changeSlideOf(program, id, 'lyrics', update) }))

  /** As `editLyrics`, for a change of the order, which the looks of single outputs follow. */
  const reorderLyrics = (
    id: string,
    update: (slide: LyricsSlide) => LyricsSlide,
    follow: (profile: ProjectionProfile) => ProjectionProfile,
  ) =>
    edit(({ program, profiles }) => {
      const changed = changeSlideOf(program, id, 'lyrics', update)
      return { program: changed, profiles: changed === program ? profiles : mapList(profiles, follow) }
    })

  /** The number of the current section stays. While people watch, its words do. */
  const keepForHall = (song: LyricsSlide, before: LyricsSlide) =>
    get().isProjecting ? (keepShownWords(song, before) as LyricsSlide) : song

  const editSermon = (id: string, update: (slide: SermonSlide) => SermonSlide) =>
    edit(({ program }) => ({ program: changeSlideOf(program, id, 'sermon', update) }))

  const changeFilms = (update: (state: ProgramState, now: number) => Films) =>
    change((state) => {
      const now = performance.now()
      return noteFilms(state, update(state, now), now)
    })

  const steer = (mark: ProgramMark, film: VideoSlide, wish: Partial<VideoPlaybackState>) =>
    changeFilms(({ films }, now) => steerFilm(films, mark, film, wish, now))

  return {
    updateSectionStyle(id: string, index: number, style?: PartialSlideStyle | null): void {
      editLyrics(id, (slide) =>
        changeSection(slide, index, (section) => ({ ...section, style: style ?? undefined })),
      )
    },

    updateSectionContent(id: string, index: number, content: string): void {
      editLyrics(id, (slide) => changeSection(slide, index, (section) => ({ ...section, content })))
    },

    updateSectionLabel(id: string, index: number, label?: string): void {
      editLyrics(id, (slide) => changeSection(slide, index, (section) => labelSection(section, label)))
    },

    moveSection(id: string, fromIndex: number, toIndex: number): void {
      reorderLyrics(
        id,
        (slide) => moveSection(slide, fromIndex, toIndex),
        (profile) => moveSectionOverrides(profile, id, (index) => followMove(index, fromIndex, toIndex)),
      )
    },

    duplicateSection(id: string, index: number): void {
      reorderLyrics(
        id,
        (slide) => keepForHall(duplicateSection(slide, index), slide),
        (profile) => copySectionOverride(profile, id, index),
      )
    },

    deleteSection(id: string, index: number): void {
      const leave = (page: number) => (page === index ? -1 : page > index ? page - 1 : page)
      reorderLyrics(
        id,
        (slide) => keepForHall(deleteSection(slide, index), slide),
        (profile) => moveSectionOverrides(profile, id, leave),
      )
    },

    /** Styles a page and, when it is part of a long passage, all its parts. */
    updateSermonProjectionStyleGroup(id: string, pageIndex: number, style?: PartialSlideStyle): void {
      editSermon(id, (slide) => stylePages(slide, getLinkedSermonVerseSplitIndexes(slide, pageIndex), style))
    },

    /** Also one that isn't in the programme: the hall may still watch that of another. */
    steerFilm: steer,
    /** For whoever saves the programme, or finds it after the power has gone. */
    noteFilms: (): void => changeFilms(({ films }) => films),
  }
}
