import type { Slide, SlideType } from '../../bridge/records/program'
import type { TextStyle } from '../../bridge/records/style'
import { rewindPages } from './cursors'
import { clampIndex, withoutMissing } from './plain-data'
import {
  DEFAULT_VIDEO_PLAYBACK_STATE,
  generateId,
  isPlaceholder,
  type NewSlide,
  type SlideOf,
} from './records'
import type { ProgramState } from './state'

/** The items of the programme and the one that the operator has chosen; -1 for none. */
export interface RunningOrder {
  readonly program: readonly Slide[]
  readonly currentIndex: number
}

export type Chosen = RunningOrder &
  Pick<ProgramState, 'overviewMode' | 'overviewPreviousIndex' | 'overviewPreviousId'>

/**
 * Where the operator is in the running order, also while the overview shows all of it. An item that has gone leaves its
 * place to what stands there now. -1 for nowhere.
 */
export function findChosen(state: Chosen): number {
  const { program, currentIndex, overviewMode, overviewPreviousIndex, overviewPreviousId } = state
  const isBefore = overviewMode && currentIndex < 0
  const before = isBefore ? program.findIndex(({ id }) => id === overviewPreviousId) : -1
  return before < 0 ? Math.min(isBefore ? overviewPreviousIndex : currentIndex, program.length - 1) : before
}

/** The nearest item in that direction that people may see; -1 for none. */
export function findFilled(program: readonly Slide[], from: number, direction: 1 | -1): number {
  const isSeen = (slide: Slide) => !isPlaceholder(slide)
  return direction === 1
    ? program.findIndex((slide, index) => index > from && isSeen(slide))
    : program.findLastIndex((slide, index) => index < from && isSeen(slide))
}

/** The list with one item changed; the same list when there is no such item or nothing about it changed. */
export function changeSlide(
  program: readonly Slide[],
  id: string,
  change: (slide: Slide) => Slide,
): readonly Slide[] {
  const index = program.findIndex((slide) => slide.id === id)
  if (index < 0) return program
  const changed = change(program[index])
  return changed === program[index] ? program : program.with(index, changed)
}

/** As `changeSlide`, for an action that is meant for one kind: items of other kinds stay as they are. */
export function changeSlideOf<T extends SlideType>(
  program: readonly Slide[],
  id: string,
  type: T,
  change: (slide: SlideOf<T>) => Slide,
): readonly Slide[] {
  return changeSlide(program, id, (slide) => (isSlideOf(slide, type) ? change(slide) : slide))
}

export function isSlideOf<T extends SlideType>(slide: Slide | undefined, type: T): slide is SlideOf<T> {
  return slide?.type === type
}

export function withNewId(slide: NewSlide): Slide {
  return { ...slide, id: generateId() } as Slide
}

/** A Bible item is laid out from the left, in the middle of the screen, unless its style says otherwise. */
export function alignBibleSlide(slide: Slide): Slide {
  if (slide.type !== 'bible') return slide
  const layout = withoutMissing(slide.style?.layout ?? {})
  return {
    ...slide,
    style: { ...slide.style, layout: { horizontalAlign: 'left', verticalAlign: 'center', ...layout } },
  }
}

/** A copy of an item under a new id that starts from its beginning. Its widgets stay tied to the original's. */
export function copySlide(slide: Slide): Slide {
  const copy = rewindPages({ ...structuredClone(slide), id: generateId() })
  if (copy.type === 'bible') return { ...copy, framesByProfile: {} }
  if (copy.type === 'video') return { ...copy, playbackState: { ...DEFAULT_VIDEO_PLAYBACK_STATE } }
  return copy
}

export function moveInList<T>(list: readonly T[], from: number, to: number): readonly T[] {
  return from === to ? list : list.toSpliced(from, 1).toSpliced(to, 0, list[from])
}

/** Where the entry at `current` stands after the entry at `from` has moved to `to`. */
export function followMove(current: number, from: number, to: number): number {
  if (current === from) return to
  if (from < current && to >= current) return current - 1
  if (from > current && to <= current) return current + 1
  return current
}

/** Moves an item; a target past the end, where the running order has its last drop zone, makes it the last. */
export function moveSlide(order: RunningOrder, from: number, to: number): RunningOrder | undefined {
  if (!(from in order.program)) return undefined
  const target = clampIndex(to, order.program.length)
  return {
    program: moveInList(order.program, from, target),
    currentIndex: followMove(order.currentIndex, from, target),
  }
}

/** The service stays at its item while others go. */
export function removeSlide(order: RunningOrder, id: string): RunningOrder {
  const index = order.program.findIndex((slide) => slide.id === id)
  if (index < 0) return order
  const { currentIndex } = order
  const program = order.program.toSpliced(index, 1)
  return {
    program,
    currentIndex: index < currentIndex ? currentIndex - 1 : Math.min(currentIndex, program.length - 1),
  }
}

export function withTextStyle(slide: Slide, text: Partial<TextStyle>): Slide {
  return { ...slide, style: { ...slide.style, text: { ...slide.style?.text, ...text } } }
}
