/*
 * Gives components the undo and redo actions together with step counts that re-render them as the
 * history grows or shrinks.
 */
import { useMemo } from 'react'
import { useProgramStore, useUndoSteps } from '../../program/store'
import { clearUndoHistory, performRedo, performUndo } from '../../program/undo'

const history = () => useProgramStore.temporal.getState()

/** The undo history for screens that show how far it goes. */
export function useUndoRedo() {
  const { undoable, redoable } = useUndoSteps()
  // The object stays the same until a count changes, so it can stand in dependency lists.
  return useMemo(
    () => ({
      undo: performUndo,
      redo: performRedo,
      canUndo: undoable > 0,
      canRedo: redoable > 0,
      undoCount: undoable,
      redoCount: redoable,
      clearHistory: clearUndoHistory,
      pause: () => history().pause(),
      resume: () => history().resume(),
    }),
    [undoable, redoable],
  )
}
