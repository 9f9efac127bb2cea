import {
  type BibleFrame,
  type BibleFrameState,
  type BibleSlide,
  DEFAULT_OUTPUT,
  type Slide,
} from '../../bridge/records/program'
import { isSlideOf, type RunningOrder } from './items'
import { clampIndex } from './plain-data'
import { restartPoints, stepSermon } from './sermon'

function frameStates(slide: BibleSlide): BibleFrameState[] {
  return Object.values(slide.framesByProfile ?? {})
}

/**
 * The screen a Bible item is at. Outputs with larger text have more screens; all advance together, and one
 * that has run out of screens stays on its last.
 */
export function getBibleLogicalCursor(slide: BibleSlide): number {
  return Math.max(0, ...frameStates(slide).map((state) => state.currentFrame ?? 0))
}

export function getBibleMaxFrameCount(slide: BibleSlide): number {
  return Math.max(0, ...frameStates(slide).map((state) => state.frames.length))
}

export function showBibleFrame(slide: BibleSlide, frameIndex: number): BibleSlide {
  return changeFrameStates(slide, (state) => {
    const currentFrame = clampIndex(frameIndex, state.frames.length)
    return state.currentFrame === currentFrame ? state : { ...state, currentFrame }
  })
}

/** Stores newly measured screens of one output, which stays where it was as far as there are screens. */
export function storeBibleFrames(
  slide: BibleSlide,
  outputKey: string,
  frames: readonly BibleFrame[],
): BibleSlide {
  const previous = slide.framesByProfile?.[outputKey]?.currentFrame ?? 0
  const state = { frames, currentFrame: clampIndex(previous, frames.length), dirty: false }
  return { ...slide, framesByProfile: { ...slide.framesByProfile, [outputKey]: state } }
}

export function changeFrameStates(
  slide: BibleSlide,
  change: (state: BibleFrameState, outputKey: string) => BibleFrameState,
): BibleSlide {
  const entries = Object.entries(slide.framesByProfile ?? {})
  const changed = entries.map(([key, state]) => [key, change(state, key)] as const)
  return changed.some(([, state], index) => state !== entries[index][1])
    ? { ...slide, framesByProfile: Object.fromEntries(changed) }
    : slide
}

interface SubPagePosition {
  readonly current: number
  readonly total: number
}

/** The position inside an item that has pages of its own. Sermons are stepped point by point instead. */
function subPagePosition(slide: Slide): SubPagePosition | undefined {
  switch (slide.type) {
    case 'lyrics':
      return { current: slide.currentSection ?? 0, total: slide.sections.length }
    case 'ppt':
    case 'pdf':
    case 'image':
      return { current: slide.currentPage ?? 0, total: slide.pages.length }
    case 'bible': {
      const total = getBibleMaxFrameCount(slide)
      return total > 1 ? { current: getBibleLogicalCursor(slide), total } : undefined
    }
    default:
      return undefined
  }
}

function showSubPage(slide: Slide, index: number): Slide {
  switch (slide.type) {
    case 'lyrics':
      return { ...slide, currentSection: index }
    case 'ppt':
    case 'pdf':
    case 'image':
      return { ...slide, currentPage: index }
    case 'bible':
      return showBibleFrame(slide, index)
    default:
      return slide
  }
}

type ShowPage = (slideId: string, index: number) => void

/** The store's actions that turn to a page. */
interface PageActions {
  readonly setCurrentSection: ShowPage
  readonly setCurrentPPTPage: ShowPage
  readonly setCurrentPDFPage: ShowPage
  readonly setCurrentImagePage: ShowPage
  readonly setBibleFrame: (slideId: string, outputKey: string, index: number) => void
}

interface SubPageNav extends SubPagePosition {
  setCurrent(index: number): void
}

/** Where an item stands and how to turn to another of its pages; nothing for an item without pages to turn. */
export function getSubPageNav(
  slide: Slide,
  activeProfileId: string | null,
  store: PageActions,
): SubPageNav | undefined {
  const position = subPagePosition(slide)
  if (!position) return undefined
  const turn: Partial<Record<Slide['type'], ShowPage>> = {
    lyrics: store.setCurrentSection,
    ppt: store.setCurrentPPTPage,
    pdf: store.setCurrentPDFPage,
    image: store.setCurrentImagePage,
    bible: (id, index) => store.setBibleFrame(id, activeProfileId ?? DEFAULT_OUTPUT, index),
  }
  return { ...position, setCurrent: (index) => turn[slide.type]?.(slide.id, index) }
}

/** Moves inside one item; nothing when it is at its end in that direction. */
export function stepInside(slide: Slide, direction: 1 | -1): Slide | undefined {
  if (slide.type === 'sermon') return stepSermon(slide, direction)
  const position = subPagePosition(slide)
  if (!position) return undefined
  // A song shortened by an edit may have its cursor past the end: stepping back finds its last section.
  const target = direction === 1 ? position.current + 1 : Math.min(position.current, position.total) - 1
  return target >= 0 && target < position.total ? showSubPage(slide, target) : undefined
}

/** Makes an item the current one. It shows the page it was left at, but a page of points starts anew. */
export function selectSlide(program: readonly Slide[], index: number): RunningOrder {
  const slide = program[index]
  const entered = isSlideOf(slide, 'sermon') ? restartPoints(slide) : slide
  return { program: entered === slide ? program : program.with(index, entered), currentIndex: index }
}

/** One step through the programme: inside the current item, else to its neighbour; nothing at either end. */
export function stepProgram(order: RunningOrder, direction: 1 | -1): RunningOrder | undefined {
  const { program, currentIndex } = order
  const slide = program[currentIndex]
  if (!slide) return undefined
  const moved = stepInside(slide, direction)
  if (moved) return { program: program.with(currentIndex, moved), currentIndex }
  const neighbour = currentIndex + direction
  return neighbour in program ? selectSlide(program, neighbour) : undefined
}
