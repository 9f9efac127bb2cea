import { useProgramStore } from '../../shared/program/store'

const history = () => useProgramStore.temporal.getState()

/** Goes back one edit. Whatever the result equals, the file on disk may now differ from it. */
export function performUndo(): boolean {
  if (history().pastStates.length === 0) return false
  history().undo()
  useProgramStore.setState({ isDirty: true })
  return true
}

export function performRedo(): boolean {
  if (history().futureStates.length === 0) return false
  history().redo()
  useProgramStore.setState({ isDirty: true })
  return true
}

export const clearUndoHistory = () => history().clear()
