import {
  type BibleSlide,
  DEFAULT_OUTPUT,
  type DocumentSlide,
  type ImageSlide,
  type LyricsSlide,
  type SermonSlide,
  type Slide,
} from '../../../bridge/records/program'
import { countPlaces, setPlace } from '../../program/cursors'
import { getBibleMaxFrameCount } from '../../program/frame-states'
import { getHallIndex } from '../../program/hall'
import { changeSlide } from '../../program/items'
import { clampIndex } from '../../program/plain-data'
import { useProgramStore } from '../../program/store'
import { findOperatorsPlace } from '../../program/turning'
import { isForLater, isOnAir, isProjecting, projectSoon, showSoon } from '../outputs/on-air'
import { keepSongOnAir, turnPage } from '../outputs/turn-page'

export type PagedSlide = DocumentSlide | ImageSlide

const programme = () => useProgramStore.getState()

/** Every choice ends with this: whoever is watching sees it, unless it is in a programme for later. */
function reproject(): void {
  if (isProjecting() && !isForLater()) projectSoon()
}

export function handleSectionClick(slide: Pick<LyricsSlide, 'id'>, sectionIndex: number): void {
  programme().setCurrentSection(slide.id, sectionIndex)
  reproject()
}

export function gotoPage(slide: PagedSlide, pageIndex: number): void {
  showInside(slide, clampIndex(pageIndex, slide.pages.length))
  reproject()
}

/** A passage that is still being made or corrected is only leafed through, unless people have it before them. */
export function gotoBibleFrame(slide: BibleSlide, frameIndex: number): void {
  const { creationDraft, editingSlideId, activeProfileId, ...store } = programme()
  const outputId = activeProfileId ?? DEFAULT_OUTPUT
  const frameCount = getBibleMaxFrameCount(slide, [outputId])
  if (frameCount === 0) return
  const target = clampIndex(frameIndex, frameCount)
  if (slide.id === creationDraft?.id) {
    store.setCreationDraftBibleFrame(outputId, target)
    return
  }
  store.setBibleFrame(slide.id, outputId, target)
  if (slide.id !== editingSlideId || isOnAir(slide.id)) reproject()
}

export function gotoSermonPage(slide: Pick<SermonSlide, 'id'>, pageIndex: number): void {
  programme().setSermonProjectionIndex(slide.id, pageIndex)
  reproject()
}

/** From the outline beside the manuscript, where a sermon is only leafed through unless people have it before them. */
export function leafToSermonPage(slide: Pick<SermonSlide, 'id'>, pageIndex: number): void {
  programme().setSermonProjectionIndex(slide.id, pageIndex)
  if (isOnAir(slide.id)) reproject()
}

function showInside({ id, type }: Slide, place: number): void {
  const { activeProfileId, program, currentIndex, ...store } = programme()
  const turn = (slide: Slide) => setPlace(slide, place, [activeProfileId ?? DEFAULT_OUTPUT])
  if (type === 'sermon') store.setSermonProjectionIndex(id, place)
  else store.goTo({ program: changeSlide(program, id, turn), currentIndex })
}

/** Left and right stay inside the current item; in the overview they walk through the whole programme. */
export const stepSideways = (direction: 1 | -1): void =>
  turnPage({ by: 'operator', direction, staysInside: true })

/** A sermon goes on with the space bar, like the slides of a talk. */
export function stepSermon(): void {
  const state = programme()
  if (state.program[findOperatorsPlace(state)]?.type === 'sermon') stepSideways(1)
}

/**
 * Shows the part of the current item that the operator typed, counted from 1; one that doesn't exist is ignored. While a
 * form is open the numbers wait, except at a screen: whoever types there means what stands on it. So does whoever has all
 * items before them in the overview, and none of them chosen.
 */
export function jumpTo(number: number, isAtScreen = false): void {
  if (programme().editingSlideId && !isAtScreen) return
  keepSongOnAir()
  const state = programme()
  const { editingSlideId, program, currentIndex, hasViewers, activeProfileId } = state
  const isAnyChosen = currentIndex in program || !hasViewers
  const place = editingSlideId || !isAnyChosen ? getHallIndex(state) : currentIndex
  const slide = program[place]
  // The numbers are those that stand in the preview.
  if (!slide || number > countPlaces(slide, [activeProfileId ?? DEFAULT_OUTPUT])) return
  if (!isAnyChosen) state.setCurrentIndex(place)
  showInside(slide, number - 1)
  if (editingSlideId) showSoon(slide.id)
  else reproject()
}

/** Puts an item on air from the overview, at one of its sections, pages or screens when that was clicked. */
export function handleOverviewItemClick(slideIndex: number, subPageIndex?: number): void {
  const { program, setCurrentIndex } = programme()
  const slide = program[slideIndex]
  setCurrentIndex(slideIndex)
  if (slide && subPageIndex !== undefined) showInside(slide, subPageIndex)
  reproject()
}
