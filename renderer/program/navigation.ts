import type { Slide } from '../../bridge/records/program'
import { countPlaces, getPlace, rewindPages, setPlace } from './cursors'
import { getHallIndex } from './hall'
import { findChosen, isSlideOf, type RunningOrder } from './items'
import { enterSermon, isAtLastPage, stepSermon } from './sermon'
import type { ProgramState } from './state'

/** Moves inside one item; nothing when it is at its end in that direction, for whoever watches these outputs. */
export function stepInside(
  slide: Slide,
  direction: 1 | -1,
  outputIds?: readonly string[],
): Slide | undefined {
  if (slide.type === 'sermon') return stepSermon(slide, direction)
  const [current, total] = [getPlace(slide, outputIds), countPlaces(slide, outputIds)]
  // A song shortened by an edit may have its cursor past the end: stepping back finds its last section.
  const target = direction === 1 ? current + 1 : Math.min(current, total) - 1
  return target >= 0 && target < total ? setPlace(slide, target, outputIds) : undefined
}

type Run = RunningOrder & Pick<ProgramState, 'seenOutputs' | 'leftAtEnd'>

/**
 * Makes an item the current one, at the page where it stands; a step back comes to the last one again where it was left
 * there. A page of points starts anew, and a sermon isn't entered at a page that is hidden from the screens.
 */
export function selectSlide(run: Run, index: number, direction: 1 | -1 = 1): RunningOrder {
  const { program, currentIndex, seenOutputs, leftAtEnd } = run
  const slide = program[index]
  if (!slide) return { program, currentIndex: index }
  const isBackAtEnd = direction === -1 && leftAtEnd.includes(slide.id) && rewindPages(slide) === slide
  const lastPlace = Math.max(countPlaces(slide, seenOutputs) - 1, 0)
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

export function isAtEnd(slide: Slide, outputIds?: readonly string[]): boolean {
  if (slide.type === 'sermon') return isAtLastPage(slide)
  // Films keep their own time, and the verses of a reading may still have to be parted into screens.
  const isUnknown = slide.type === 'video' || (slide.type === 'bible' && countPlaces(slide, outputIds) === 0)
  return !isUnknown && !stepInside(slide, 1, outputIds)
}

/** The chosen item, and the one that people have before them. */
export const listHeld = (state: ProgramState) =>
  [findChosen(state), getHallIndex(state)].map((index) => state.program[index]?.id)

/** Whoever leaves an item at its last page leaves it at its first: the operator the chosen one, people that on the wall. */
export function leaveAtFirst(before: ProgramState, now: ProgramState): Partial<ProgramState> {
  const { program, leftAtEnd, seenOutputs } = now
  if (before.mark !== now.mark) return { leftAtEnd: [] }
  const [chosen, seen] = listHeld(before)
  const [newlyChosen, stillSeen] = listHeld(now)
  // A look into a form is no leaving. After the last screen nobody but the operator has an item before them.
  const isWatched = now.hasViewers && chosen === stillSeen
  const byOperator = now.editingSlideId === null && !isWatched && chosen
  const byPeople = seen !== stillSeen && seen
  const left = [byOperator, byPeople].filter((id) => id && id !== newlyChosen)
  const hasEnded = (slide: Slide) => isAtEnd(slide, seenOutputs) && rewindPages(slide) !== slide
  const ended = program.filter((slide) => left.includes(slide.id) && hasEnded(slide))
  if (ended.length === 0) return {}
  return {
    program: program.map((slide) => (ended.includes(slide) ? rewindPages(slide) : slide)),
    leftAtEnd: [...new Set([...leftAtEnd, ...ended.map(({ id }) => id)])],
  }
}
