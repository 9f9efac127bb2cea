import type { Slide } from '../../bridge/records/program'
import { countPlaces, getPlace } from './cursors'
import { hasUnseenVerses, isAtSameVerse } from './frame-states'
import { findStart, getHallIndex, getIdOnAir, isOver } from './hall'
import { findChosen, findFilled, isSlideOf, type RunningOrder } from './items'
import { followPlace } from './keep-place'
import { selectSlide, stepInside } from './navigation'
import { isPlaceholder } from './records'
import { isReplaced } from './replaced'
import type { ProgramState } from './state'

/** Who turns the page. The operator has the running order in view; whoever holds a remote control or a phone sees the hall alone. */
export type Turner = 'operator' | 'hall'

export interface Press {
  readonly by: Turner
  readonly direction: 1 | -1
  /** It ends with the item, as the sideways keys do. A sermon and the overview lead on all the same. */
  readonly staysInside?: boolean
  /** the item that a phone has before it, also while the screens are dark */
  readonly slideId?: string
}

/** Where a press leads while people watch. */
export interface Turn extends RunningOrder {
  /** the item that they see from then on */
  readonly shown: number
}

/**
 * What the hall hasn't seen yet comes before its neighbours: a page that the operator has chosen, or verses that a new size
 * of the letters has moved. Only the next press turns.
 */
export function findTurn(state: ProgramState, press: Press): Turn | undefined {
  const { program, hall } = state
  const seen = press.by === 'hall' && hall?.phase === 'lit' ? hall.slide : undefined
  const isBeginning = !seen && isBeforeStart(state)
  // Only a walk through the overview begins at either end.
  const first = press.direction === 1 ? 0 : press.staysInside ? program.length - 1 : -1
  const inHand = isOver(hall) ? -1 : program.findIndex(({ id }) => id === press.slideId)
  const findItem = () =>
    seen ? findHallPlace(state, seen, press) : isBeginning ? first : findOperatorsPlace(state)
  const from = inHand < 0 ? findItem() : inHand
  const start = passEmpty(state, from, press)
  // A phone that has slept still shows the end of an item that the operator has left meanwhile.
  const isLeft = seen !== undefined && program[start]?.id === seen.id && state.leftAtEnd.includes(seen.id)
  const order = isLeft ? program.with(start, followPlace(program[start], seen)) : program
  const there = { ...state, program: order, currentIndex: start }
  const isWaiting = isBeginning || isUnseen(state, press, start)
  const turned = isWaiting ? enterFilled(there, press) : step(there, press)
  if (!turned) return undefined
  const shown = turned.currentIndex
  // The operator goes along, unless they are correcting an item, or are at another one and somebody else has turned.
  const isTheirs =
    state.editingSlideId === null && (press.by === 'operator' || isBeginning || findChosen(state) === from)
  return { ...turned, shown, currentIndex: isTheirs ? shown : state.currentIndex }
}

/** The item that a key of the operator's turns. A correction is a look aside: after it they are where the hall is. */
export const findOperatorsPlace = (state: ProgramState): number =>
  state.editingSlideId === null && state.currentIndex in state.program ? state.currentIndex : findStart(state)

/** A place that isn't filled stands for the next item. People may have that one before them: then its next page comes. */
function passEmpty(state: ProgramState, from: number, { direction }: Press): number {
  const { program } = state
  const filled = from in program && isPlaceholder(program[from]) ? findFilled(program, from, direction) : -1
  return filled >= 0 && program[filled].id === getIdOnAir(state) ? filled : from
}

/** Nobody sees anything and no item is chosen. */
const isBeforeStart = (state: ProgramState) =>
  findChosen(state) < 0 && !(state.hasViewers && state.hall?.slide)

/** What was left out on the wall gives way to its neighbour there, and not to what the operator looks at. */
function findHallPlace(state: ProgramState, slide: Slide, { direction }: Press): number {
  const place = getHallIndex(state)
  const order = state.hall?.order ?? []
  const then = order.indexOf(slide.id)
  if (place >= 0 || then < 0) return place >= 0 ? place : findOperatorsPlace(state)
  const others = direction === 1 ? order.slice(then + 1) : order.slice(0, then).toReversed()
  const next = others.find((other) => state.program.some(({ id }) => id === other))
  return state.program.findIndex(({ id }) => id === next)
}

/** Whether people don't have the page before them yet at which that item stands. */
export function isUnseen(state: ProgramState, { by, direction, slideId }: Press, index: number): boolean {
  const { program, hall, hasViewers, seenOutputs } = state
  const slide = program[index]
  // Where nobody else sees anything, a phone has the item in hand already.
  if (!slide || (slideId !== undefined && !hasViewers)) return false
  const seen = hall?.slide
  const isChosen = by === 'operator' || isOver(hall)
  if (seen?.id !== slide.id || isReplaced(seen, slide)) return true
  if (isSlideOf(slide, 'bible') && isSlideOf(seen, 'bible')) {
    const isElsewhere = isChosen && !isAtSameVerse(slide, seen)
    return isElsewhere || hasUnseenVerses(slide, seen, direction, seenOutputs)
  }
  return isChosen && getPlace(slide) !== getPlace(seen)
}

function step(state: ProgramState, press: Press): RunningOrder | undefined {
  const { program, currentIndex, seenOutputs, overviewMode } = state
  const slide = program[currentIndex]
  if (!slide) return undefined
  const moved = stepInside(slide, press.direction, seenOutputs)
  if (moved) return { program: program.with(currentIndex, moved), currentIndex }
  const leadsOn = !press.staysInside || overviewMode || slide.type === 'sermon'
  if (leadsOn) return enterNeighbour(state, press)
  // Pages are sent again at an item's end, too; a song that stands still sends nothing.
  const isSentAgain = countPlaces(slide) > 0 && slide.type !== 'lyrics'
  return isSentAgain ? { program, currentIndex } : undefined
}

/** The item itself, where it was left, or the next one in the place of one that isn't filled yet. */
function enterFilled(state: ProgramState, press: Press): RunningOrder | undefined {
  const { program, currentIndex } = state
  const slide = program[currentIndex]
  if (!slide) return undefined
  if (isPlaceholder(slide)) return enterNeighbour(state, press)
  return { program, currentIndex }
}

function enterNeighbour(state: ProgramState, { direction }: Press): RunningOrder | undefined {
  const neighbour = findFilled(state.program, state.currentIndex, direction)
  return neighbour < 0 ? undefined : selectSlide(state, neighbour, direction)
}
