import { isBlankManuscript } from '../../../bridge/blank-manuscript'
import type { Slide } from '../../../bridge/records/program'
import { toUndoState, undoStateEquals } from '../../program/history'
import { sameJson } from '../../program/plain-data'
import type { ProgramState } from '../../program/state'
import { useProgramStore } from '../../program/store'

/**
 * Remembers what is being written to a file. The answer tells later whether that is still what the operator
 * sees: an edit made during a long save isn't in the file and must not be shown as saved. Page turns don't count.
 */
export function watchContent(): () => boolean {
  const before = useProgramStore.getState()
  return () => {
    const now = useProgramStore.getState()
    return (
      undoStateEquals(toUndoState(before), toUndoState(now)) &&
      before.globalWidgets === now.globalWidgets &&
      before.displayAssignments === now.displayAssignments
    )
  }
}

const EMPTY_SERMON = {
  type: 'sermon',
  manuscript: '',
  projectionSlides: [],
  currentProjectionIndex: 0,
} as const

type Content = Pick<
  ProgramState,
  'mark' | 'program' | 'defaultStyle' | 'profiles' | 'globalWidgets' | 'displayAssignments'
>

/** The programme at hand as it was when nobody had anything to lose in it: as its file or its template has it. */
let safe: Content | undefined

/** A template has been laid out. Its places are nobody's work until somebody changes one. */
export function noteNothingToLose(): void {
  safe = useProgramStore.getState()
}

/** The file holds other words now than the programme, whatever that looked like before. */
export function forgetSafeContent(): void {
  safe = undefined
}

useProgramStore.subscribe((now) => {
  if (!now.isDirty) safe = now
})

/** Whoever has only looked at a place for a sermon, or opened the window for a new one, has written nothing. */
function withoutEmptySermons(program: readonly Slide[], places: readonly Slide[]): readonly Slide[] {
  const known = new Set(places.map(({ id }) => id))
  return program.flatMap((slide) => {
    if (slide.type !== 'sermon' || !isBlankManuscript(slide.manuscript)) return [slide]
    const { id, title, style } = slide
    return known.has(id) ? [{ ...EMPTY_SERMON, id, title, style }] : []
  })
}

/**
 * Whether every change has been undone again, by whatever hand. The dot before the programme's name stays, but nobody
 * has to be asked about such changes or warned of their loss.
 */
export function isAsSafe(): boolean {
  const now = useProgramStore.getState()
  if (safe?.mark !== now.mark) return false
  const places = safe.program
  const [before, after] = [safe, now].map(({ program, defaultStyle, profiles }) => ({
    program: withoutEmptySermons(program, places),
    defaultStyle,
    profiles,
  }))
  return (
    undoStateEquals(before, after) &&
    sameJson(safe.globalWidgets, now.globalWidgets) &&
    sameJson(safe.displayAssignments, now.displayAssignments)
  )
}
