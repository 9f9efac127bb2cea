import { getHallIndex, returnToHall } from './hall'
import { type UndoState, undoStateEquals } from './history'
import { keepPlace } from './keep-place'
import type { ProgramState } from './state'
import { useProgramStore } from './store'

const history = () => useProgramStore.temporal.getState()

/** Goes back one edit. Whatever the result equals, the file on disk may now differ from it. */
export function performUndo(): boolean {
  for (const bringIn of newerWords) bringIn()
  if (history().pastStates.length === 0) return false
  travel(() => history().undo())
  return true
}

export function performRedo(): boolean {
  for (const bringIn of newerWords) bringIn()
  if (history().futureStates.length === 0) return false
  travel(() => history().redo())
  return true
}

/** The history holds each item with the page it was at. The service goes on from where it stands. */
function travel(step: () => void): void {
  const now = useProgramStore.getState()
  step()
  const past = useProgramStore.getState()
  const order = keepPlace(past, now)
  // What was left out by mistake is still on the wall: the service goes on there, after an edit that is open.
  const place = !now.editingSlideId && getHallIndex(now) < 0 && returnToHall({ ...now, ...order })
  useProgramStore.setState({ ...order, ...place, isDirty: true })
  // Nobody measures the verses for an output that is gone: they would all stand on one screen.
  if (past.activeProfileId !== null && !past.getActiveProfile()) past.setActiveProfile(null)
  // Its form would stay open over nothing, and the running order locked.
  const { isEditing, getEditingSlide, stopEditing } = useProgramStore.getState()
  if (isEditing() && !getEditingSlide()) stopEditing()
}

export const clearUndoHistory = () => history().clear()

// ---- What is written elsewhere ----

const newerWords = new Set<() => void>()

/** For whoever holds newer words than the history: asked before each step, they bring them in. Answers how to stop. */
export function beforeTravel(bringIn: () => void): () => void {
  newerWords.add(bringIn)
  return () => newerWords.delete(bringIn)
}

let isBringingIn = false
/** The history changes, but nobody has made a step. */
export const isHistoryRewritten = () => isBringingIn

/** `nearer`: the state next to this one on the way from now, changed already; none for that of now. */
export type HistoryUpdate = (state: UndoState, nearer?: UndoState) => UndoState

/**
 * Brings in what was written in another window. It is no step of the operator's, so no step of theirs takes it back
 * either: the programme changes alike now and at every moment that the history can return to.
 */
export function bringIn(
  update: HistoryUpdate,
  others: (state: ProgramState) => Partial<ProgramState> = () => ({}),
): void {
  isBringingIn = true
  const { isTracking, pause, resume, pastStates, futureStates } = history()
  if (isTracking) pause()
  useProgramStore.setState((state) => {
    const { program, defaultStyle, profiles } = update(state)
    const isDirty = state.isDirty || program !== state.program
    return { ...others(state), program, defaultStyle, profiles, isDirty }
  })
  const now = useProgramStore.getState()
  useProgramStore.temporal.setState({
    pastStates: rewriteStates(pastStates as UndoState[], update, now),
    futureStates: rewriteStates(futureStates as UndoState[], update, now),
  })
  if (isTracking) resume()
  isBringingIn = false
}

/** The last state is the nearest one. A step that changes nothing any more would be a key press in vain. */
function rewriteStates(states: readonly UndoState[], update: HistoryUpdate, now: UndoState): UndoState[] {
  const rewritten: UndoState[] = []
  let nearer = now
  for (const before of states.toReversed()) {
    const state = update(before, nearer)
    if (undoStateEquals(state, nearer)) continue
    rewritten.unshift(state)
    nearer = state
  }
  return rewritten
}
