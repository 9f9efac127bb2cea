import { keepPlace } from './keep-place'
import { useProgramStore } from './store'

const history = () => useProgramStore.temporal.getState()

/** Goes back one edit. Whatever the result equals, the file on disk may now differ from it. */
export function performUndo(): boolean {
  if (history().pastStates.length === 0) return false
  travel(() => history().undo())
  return true
}

export function performRedo(): boolean {
  if (history().futureStates.length === 0) return false
  travel(() => history().redo())
  return true
}

/** The history holds each item with the page it was at. The service goes on from where it stands. */
function travel(step: () => void): void {
  const now = useProgramStore.getState()
  step()
  const past = useProgramStore.getState()
  useProgramStore.setState({ ...keepPlace(past, now), isDirty: true })
  // Nobody measures the verses for an output that is gone: they would all stand on one screen.
  if (past.activeProfileId !== null && !past.getActiveProfile()) past.setActiveProfile(null)
  // Its form would stay open over nothing, and the running order locked.
  const { isEditing, getEditingSlide, stopEditing } = useProgramStore.getState()
  if (isEditing() && !getEditingSlide()) stopEditing()
}

export const clearUndoHistory = () => history().clear()
