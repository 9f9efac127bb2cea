import type { ProjectionProfile, Slide } from '../../bridge/records/program'
import type { SlideStyle } from '../../bridge/records/style'
import { withoutPlace } from './cursors'
import { sameJson } from './plain-data'

export const MAX_UNDO_STEPS = 50

/** What an undo step brings back. */
export interface UndoState {
  readonly program: readonly Slide[]
  readonly defaultStyle: SlideStyle
  readonly profiles: readonly ProjectionProfile[]
}

export function toUndoState({ program, defaultStyle, profiles }: UndoState): UndoState {
  return { program, defaultStyle, profiles }
}

/** By item, since most of them are the same objects before and after a change. */
const contents = new WeakMap<Slide, Slide>()

function contentOf(slide: Slide): Slide {
  const known = contents.get(slide)
  if (known) return known
  const content = withoutPlace(slide)
  contents.set(slide, content)
  return content
}

/** The content alone, wherever the cursors stand. */
export function normalizeForUndo({ program, defaultStyle, profiles }: UndoState): UndoState {
  return { program: program.map(contentOf), defaultStyle, profiles }
}

/**
 * Whether two states hold the same content. It runs at every change, also at each tick of a playing video, so
 * whatever is the same object is never looked into.
 */
export function undoStateEquals(a: UndoState, b: UndoState): boolean {
  const [before, after] = [normalizeForUndo(a), normalizeForUndo(b)]
  return (
    sameList(before.program, after.program, sameFields) &&
    sameJson(before.defaultStyle, after.defaultStyle) &&
    sameList(before.profiles, after.profiles, sameJson)
  )
}

/** Whether an item says and looks the same, at whatever page it stands. */
export const holdsSameItem = (a: Slide, b: Slide): boolean =>
  a === b || sameFields(contentOf(a), contentOf(b))

function sameList<T>(a: readonly T[], b: readonly T[], same: (a: T, b: T) => boolean): boolean {
  if (a === b) return true
  return a.length === b.length && a.every((entry, index) => entry === b[index] || same(entry, b[index]))
}

function sameFields(a: object, b: object): boolean {
  const fields = Object.entries(a)
  const others = Object.entries(b)
  const identical =
    fields.length === others.length &&
    fields.every(([key, value], index) => key === others[index][0] && Object.is(value, others[index][1]))
  return identical || sameJson(a, b)
}
