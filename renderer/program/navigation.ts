import { DEFAULT_OUTPUT, type Slide } from '../../bridge/records/program'
import { countPlaces, getPlace, rewindPages, setPlace } from './cursors'
import { getHallIndex } from './hall'
import { findChosen, isSlideOf, type RunningOrder } from './items'
import { mapList } from './plain-data'
import { enterSermon, isAtLastPage, stepSermon } from './sermon'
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

type Left = Pick<ProgramState, 'program' | 'leftAtEnd'>
type Run = RunningOrder & Pick<ProgramState, 'seenOutputs' | 'leftAtEnd'>

/**
 * Makes an item the current one, at the page where it stands; a step back comes to the last one again where it was left
 * there. A page of points starts anew, and a sermon isn't entered at a page that is hidden from the screens.
 */
export function selectSlide(
  { program, currentIndex, seenOutputs, leftAtEnd }: Run,
  index: number,
  direction: 1 | -1 = 1,
): RunningOrder {
  const slide = program[index]
  if (!slide) return { program, currentIndex: index }
  const lastPlace = Math.max(countPlaces(slide, seenOutputs) - 1, 0)
  const isBackAtEnd = direction === -1 && leftAtEnd.includes(slide.id)
  const there = isBackAtEnd ? setPlace(slide, lastPlace, seenOutputs) : slide
  const entered = isSlideOf(there, 'sermon') ? enterSermon(there, index !== currentIndex) : there
  return { program: entered === slide ? program : program.with(index, entered), currentIndex: index }
}

/** One step through the programme: inside the current item, else to its neighbour; nothing at either end. */
export function stepProgram(run: Run, direction: 1 | -1): RunningOrder | undefined {
  const { program, currentIndex, seenOutputs } = run
  const slide = program[currentIndex]
  if (!slide) return undefined
  const moved = stepInside(slide, direction, seenOutputs)
  if (moved) return { program: program.with(currentIndex, moved), currentIndex }
  const neighbour = currentIndex + direction
  return neighbour in program ? selectSlide(run, neighbour, direction) : undefined
}

// ---- Where an item begins ----

export function isAtEnd(slide: Slide, outputKeys?: readonly string[]): boolean {
  if (slide.type === 'sermon') return isAtLastPage(slide)
  // Films keep their own time, and the verses of a reading may still have to be parted into screens.
  const isUnknown = slide.type === 'video' || (slide.type === 'bible' && countPlaces(slide, outputKeys) === 0)
  return !isUnknown && !stepInside(slide, 1, outputKeys)
}

/** The chosen item, and the one that people have before them. */
export const listHeld = (state: ProgramState) =>
  [findChosen(state), getHallIndex(state)].map((index) => state.program[index]?.id)

/** Whoever leaves an item at its last page leaves it at its first: the operator the chosen one, people that on the wall. */
export function leaveAtFirst(before: ProgramState, now: ProgramState): Left {
  const { program, leftAtEnd, seenOutputs } = now
  if (before.mark !== now.mark) return { program, leftAtEnd: [] }
  const [chosen, seen] = listHeld(before)
  const held = listHeld(now)
  // A look into a form is no leaving.
  const left = [now.editingSlideId === null && chosen, seen].filter((id) => id && !held.includes(id))
  const turned = program.filter((slide) => left.includes(slide.id) && rewindPages(slide) !== slide)
  if (turned.length === 0) return { program, leftAtEnd }
  const over = turned.filter((slide) => isAtEnd(slide, seenOutputs))
  const others = leftAtEnd.filter((id) => !turned.some((slide) => slide.id === id))
  return {
    program: mapList(program, (slide) => (over.includes(slide) ? rewindPages(slide) : slide)),
    leftAtEnd: [...others, ...over.map(({ id }) => id)],
  }
}
