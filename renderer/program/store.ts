import { temporal } from 'zundo'
import { create, useStore } from 'zustand'
import { createArrangementActions } from './actions/arrangement'
import { createContentActions } from './actions/content'
import { createCursorActions } from './actions/cursors'
import { createDocumentActions } from './actions/document'
import { createOutputActions } from './actions/outputs'
import { createProjectionQueries } from './actions/projection'
import { createRunningOrderActions } from './actions/running-order'
import { createWidgetActions } from './actions/widgets'
import { createWorkspaceActions } from './actions/workspace'
import { MAX_UNDO_STEPS, toUndoState, type UndoState, undoStateEquals } from './history'
import { leaveAtFirst } from './navigation'
import { markOutdatedFrames } from './outdated-frames'
import { type Access, createInitialState, type ProgramState } from './state'

export type ProgramStore = ProgramState & ReturnType<typeof createActions>

function createActions(access: Access) {
  const runningOrder = createRunningOrderActions(access)
  return {
    ...runningOrder,
    ...createContentActions(access),
    ...createCursorActions(access),
    ...createWorkspaceActions(access),
    ...createOutputActions(access),
    ...createWidgetActions(access),
    ...createArrangementActions(access, runningOrder.addSlides),
    ...createDocumentActions(access),
    ...createProjectionQueries(access),
  }
}

/**
 * The programme in the editor window: its state, and an action for each wish of the operator. The undo
 * history beside it, `useProgramStore.temporal`, follows every change of the content and no cursor move.
 */
export const useProgramStore = create<ProgramStore>()(
  temporal<ProgramStore, [], [], UndoState>(
    (set, get) => {
      const change: Access['change'] = (update) =>
        set((state) => {
          const changes = changesOnly(state, update(state))
          return changes === state ? state : { ...changes, ...leaveAtFirst(state, { ...state, ...changes }) }
        })
      const edit: Access['edit'] = (update) =>
        change((state) => {
          const changes = update(state)
          if (!changes) return undefined
          const program = markOutdatedFrames(state, { ...state, ...changes })
          return { ...changes, program, isDirty: true }
        })
      return { ...createInitialState(), ...createActions({ get, change, edit }) }
    },
    { limit: MAX_UNDO_STEPS, partialize: toUndoState, equality: undoStateEquals },
  ),
)

/** The whole state when nothing differs: the store then tells nobody. */
function changesOnly(state: ProgramStore, changes: Partial<ProgramState> | undefined): Partial<ProgramStore> {
  const differs = Object.entries(changes ?? {}).some(
    ([field, value]) => !Object.is(value, state[field as keyof ProgramState]),
  )
  return differs && changes ? changes : state
}

/** How many steps can be undone and redone, for the buttons that offer it. */
export function useUndoSteps(): { readonly undoable: number; readonly redoable: number } {
  const undoable = useStore(useProgramStore.temporal, (history) => history.pastStates.length)
  const redoable = useStore(useProgramStore.temporal, (history) => history.futureStates.length)
  return { undoable, redoable }
}

export type { UndoState }
