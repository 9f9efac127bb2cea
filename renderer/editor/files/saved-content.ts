import { toUndoState, undoStateEquals } from '../../program/history'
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
