import { DEFAULT_OUTPUT, type Slide } from '../../bridge/records/program'
import { countPlaces, getPlace, rewindPages, setPlace } from './cursors'
import { findFilled, isSlideOf, type RunningOrder } from './items'
import { isPlaceholder } from './records'
import { enterSermon, stepSermon } from './sermon'
import type { ProgramState } from './state'

interface SubPagePosition {
  readonly current: number
  readonly total: number
}

/** The position inside an item that has pages to turn. Sermons are stepped point by point instead. */
function subPagePosition(slide: Slide, outputKeys?: readonly string[]): SubPagePosition | undefined {
  const total = countPlaces(slide, outputKeys)
  if (slide.type === 'sermon' || total < 1 || (slide.type === 'bible' && total < 2)) return undefined
  return { current: getPlace(slide, outputKeys), total }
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
  const outputKey = activeProfileId ?? DEFAULT_OUTPUT
  const position = subPagePosition(slide, [outputKey])
  if (!position) return undefined
  const turn: Partial<Record<Slide['type'], ShowPage>> = {
    lyrics: store.setCurrentSection,
    ppt: store.setCurrentPPTPage,
    pdf: store.setCurrentPDFPage,
    image: store.setCurrentImagePage,
    bible: (id, index) => store.setBibleFrame(id, outputKey, index),
  }
  return { ...position, setCurrent: (index) => turn[slide.type]?.(slide.id, index) }
}

/** Moves inside one item; nothing when it is at its end in that direction, for whoever watches these outputs. */
export function stepInside(
  slide: Slide,
  direction: 1 | -1,
  outputKeys?: readonly string[],
): Slide | undefined {
  if (slide.type === 'sermon') return stepSermon(slide, direction)
  const position = subPagePosition(slide, outputKeys)
  if (!position) return undefined
  // A song shortened by an edit may have its cursor past the end: stepping back finds its last section.
  const target = direction === 1 ? position.current + 1 : Math.min(position.current, position.total) - 1
  if (target < 0 || target >= position.total) return undefined
  return setPlace(slide, target, outputKeys)
}

/** Where a step leads. */
export interface Step extends RunningOrder {
  /** when it has changed what is remembered there */
  readonly seenToEnd?: ProgramState['seenToEnd']
}

type Run = RunningOrder & Pick<ProgramState, 'seenToEnd' | 'hall' | 'mark'>

/**
 * Makes an item the current one. It shows the page it was left at, or its first when people have seen it to its end; a step
 * back shows them that end again. A page of points starts anew, and a sermon isn't entered at a page that is hidden from
 * the screens.
 */
export function selectSlide(run: Run, index: number, direction: 1 | -1 = 1): Step {
  const { program, seenToEnd } = direction === 1 ? beginAnew(run, index) : run
  const slide = program[index]
  const entered = isSlideOf(slide, 'sermon') ? enterSermon(slide, index !== run.currentIndex) : slide
  return {
    program: entered === slide ? program : program.with(index, entered),
    currentIndex: index,
    seenToEnd,
  }
}

/**
 * One step inside the current item, for an operator whom nobody watches; nothing at its end. Whoever looks it through
 * before the service doesn't want it to begin with its last page there.
 */
export function turnInside(
  { program, currentIndex, seenOutputs, seenToEnd }: Run & Pick<ProgramState, 'seenOutputs'>,
  direction: 1 | -1,
): Step | undefined {
  const slide = program[currentIndex]
  const moved = slide && stepInside(slide, direction, seenOutputs)
  return (
    moved && {
      program: program.with(currentIndex, moved),
      currentIndex,
      seenToEnd: addIfAtEnd(seenToEnd, moved, seenOutputs),
    }
  )
}

/** One step through the programme: inside the current item, else to its neighbour; nothing at either end. */
export function stepProgram(
  run: Run & Pick<ProgramState, 'seenOutputs'>,
  direction: 1 | -1,
): Step | undefined {
  const { program, currentIndex } = run
  if (!(currentIndex in program)) return undefined
  const turned = turnInside(run, direction)
  if (turned) return turned
  const neighbour = currentIndex + direction
  return neighbour in program ? selectSlide(run, neighbour, direction) : undefined
}

// ---- What people have seen to its end ----

/** `hall`: what they see from now on. */
export function noteEnd(
  { mark, hasViewers, seenOutputs, seenToEnd }: ProgramState,
  hall: ProgramState['hall'],
): ProgramState['seenToEnd'] {
  const slide = hasViewers && hall?.mark === mark && !hall.isDark ? hall.slide : undefined
  return slide ? addIfAtEnd(seenToEnd, slide, seenOutputs) : seenToEnd
}

const addIfAtEnd = (seenToEnd: readonly string[], slide: Slide, outputKeys: readonly string[]) =>
  seenToEnd.includes(slide.id) || !isAtEnd(slide, outputKeys) ? seenToEnd : [...seenToEnd, slide.id]

export function isAtEnd(slide: Slide, outputKeys?: readonly string[]): boolean {
  // Films keep their own time, and the verses of a reading may still have to be parted into screens.
  const isUnknown = slide.type === 'video' || (slide.type === 'bible' && countPlaces(slide, outputKeys) === 0)
  return !isUnknown && !stepInside(slide, 1, outputKeys)
}

/**
 * An item that people have seen to its end is at its beginning again, unless it is the one that they have before them, or
 * had when the screens were closed. A place that isn't filled yet stands for the next one that is.
 */
export function beginAnew(
  { program, mark, hall, seenToEnd }: Omit<Run, 'currentIndex'>,
  index: number,
): Pick<Run, 'program' | 'seenToEnd'> {
  const chosen = program[index]
  const shown = chosen && isPlaceholder(chosen) ? findFilled(program, index, 1) : index
  const slide = program[shown]
  const isInHall = hall?.mark === mark && hall.slide?.id === slide?.id
  if (!slide || isInHall || !seenToEnd.includes(slide.id)) return { program, seenToEnd }
  return {
    program: program.with(shown, rewindPages(slide)),
    seenToEnd: seenToEnd.filter((id) => id !== slide.id),
  }
}
