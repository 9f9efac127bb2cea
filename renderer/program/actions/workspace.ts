import type { Hall } from '../../../bridge/records/hall'
import type { BibleFrame, Slide } from '../../../bridge/records/program'
import { followHall, noteFilms, rewindFilms, stopFilms } from '../film'
import { changeFrameStates } from '../frame-states'
import { getHallIndex, returnToHall } from '../hall'
import { findChosen } from '../items'
import { type LayoutFlags, storeLayoutFlags } from '../layout-flags'
import { beginAnew, noteEnd, selectSlide } from '../navigation'
import { clampIndex, without } from '../plain-data'
import type { Access, EditingDraft, ProgramState } from '../state'

/** Some editors keep a draft beside the item. Left for a moment longer, it would pass for another item. */
const NOT_EDITING = { editingSlideId: null, editingDraft: null, creationDraft: null } as const

type Watchers = Pick<ProgramState, 'isProjecting' | 'isFollowed' | 'hasViewers' | 'seenOutputs'>

/** What the operator is in the middle of. None of it is saved or undone. */
export const createWorkspaceActions = ({ get, change }: Access) => {
  const changeLayout = (update: (state: ProgramState) => Partial<LayoutFlags>) => {
    change(update)
    storeLayoutFlags(get())
  }

  const leaveEdit = () =>
    change((state) => ({ ...NOT_EDITING, ...(state.editingSlideId !== null && returnToHall(state)) }))

  return {
    /** Who watches, as far as the programme has to know. */
    setWatchers: (watchers: Partial<Watchers>): void => change(() => watchers),

    setHall(hall: Hall | null): void {
      change((state) => {
        const now = performance.now()
        const films = followHall(state.films, state.hall, hall, now)
        return { ...noteFilms(state, films, now), hall, seenToEnd: noteEnd(state, hall) }
      })
    },

    /** The last screen was closed. Phones may still follow. What is chosen comes first in the next service. */
    leaveHall(): void {
      change((state) => {
        const { films, hall, hasViewers } = state
        const now = performance.now()
        const stopped = noteFilms(state, stopFilms(films, hall, now), now)
        if (!hall || hasViewers) return stopped
        return {
          ...stopped,
          ...beginAnew({ ...state, ...stopped }, findChosen(state)),
          hall: { ...hall, over: 'closed' },
        }
      })
    },

    /**
     * People come, and see `first`. All other films wait at their beginning, wherever somebody has tried them, and so do
     * the countdowns that have `ended`.
     */
    rewindTried(first: Slide | undefined, ended: readonly string[]): void {
      change((state) => {
        const now = performance.now()
        const others = state.program.filter(({ id }) => id !== first?.id)
        return {
          ...noteFilms(state, rewindFilms(state.films, state.mark, others, now), now),
          widgetStates: without(state.widgetStates, ...ended),
        }
      })
    },

    /** The item is the chosen one from then on: looks, keys and buttons are meant for what the operator has in hand. */
    startEditing(id: string): void {
      change((state) => {
        const index = state.program.findIndex((slide) => slide.id === id)
        if (index < 0) return undefined
        // Where the operator or the hall is already, no page is turned by that.
        const isThere = index === findChosen(state) || index === getHallIndex(state)
        return {
          ...(isThere ? { currentIndex: index } : selectSlide(state, index)),
          editingSlideId: id,
          editingDraft: draftOf(state.program[index]),
          creationDraft: null,
          overviewMode: false,
        }
      })
    },

    stopEditing: leaveEdit,
    cancelEditing: leaveEdit,
    isEditing: (): boolean => Boolean(get().editingSlideId),

    getEditingSlide(): Slide | null {
      const { program, editingSlideId } = get()
      return program.find((slide) => slide.id === editingSlideId) ?? null
    },

    updateEditingDraft(fields: Partial<EditingDraft>): void {
      change(({ editingDraft }) =>
        editingDraft ? { editingDraft: { ...without(editingDraft, 'isUntouched'), ...fields } } : undefined,
      )
    },

    setCreationDraft(creationDraft: Slide | null): void {
      change(() => ({ creationDraft }))
    },

    updateCreationDraftBibleFrames(outputKey: string, frames: readonly BibleFrame[]): void {
      change(({ creationDraft: draft }) => {
        if (draft?.type !== 'bible') return undefined
        const state = { frames, currentFrame: 0, dirty: false }
        return {
          creationDraft: { ...draft, framesByProfile: { ...draft.framesByProfile, [outputKey]: state } },
        }
      })
    },

    setCreationDraftBibleFrame(outputKey: string, frameIndex: number): void {
      change(({ creationDraft: draft }) => {
        if (draft?.type !== 'bible') return undefined
        const creationDraft = changeFrameStates(draft, (state, key) =>
          key === outputKey ? { ...state, currentFrame: clampIndex(frameIndex, state.frames.length) } : state,
        )
        return { creationDraft }
      })
    },

    /** Drops the item that is being created and clears the editors' forms. */
    resetEditor(): void {
      change(({ editorResetTrigger }) => ({
        creationDraft: null,
        editorResetTrigger: editorResetTrigger + 1,
      }))
    },

    startDesigningSection: (index: number): void => change(() => ({ designingSectionIndex: index })),
    stopDesigningSection: (): void => change(() => ({ designingSectionIndex: null })),

    setOverviewMode: (overviewMode: boolean): void => change(() => ({ overviewMode })),

    /** Leaving the overview without having picked an item returns to the one before. */
    toggleOverviewMode(): void {
      change((state) => {
        const { overviewMode, currentIndex, program } = state
        if (overviewMode) return { overviewMode: false, currentIndex: findChosen(state) }
        return {
          overviewMode: true,
          overviewPreviousIndex: currentIndex,
          overviewPreviousId: program[currentIndex]?.id,
          currentIndex: -1,
        }
      })
    },

    setBatchSelectMode(batchSelectMode: boolean): void {
      change(() => ({ batchSelectMode, selectedSlideIds: new Set() }))
    },

    toggleSlideSelection(id: string): void {
      change(({ selectedSlideIds }) => {
        const selection = new Set(selectedSlideIds)
        if (!selection.delete(id)) selection.add(id)
        return { selectedSlideIds: selection }
      })
    },

    selectAllSlides(): void {
      change(({ program }) => ({ selectedSlideIds: new Set(program.map((slide) => slide.id)) }))
    },

    clearSelection: (): void => change(() => ({ selectedSlideIds: new Set() })),

    setEditorCollapsed: (editorCollapsed: boolean): void => changeLayout(() => ({ editorCollapsed })),
    setStylePanelCollapsed: (stylePanelCollapsed: boolean): void =>
      changeLayout(() => ({ stylePanelCollapsed })),

    /** Folds both panels away, or brings both back when both are. */
    toggleBothCollapsed(): void {
      changeLayout(({ editorCollapsed, stylePanelCollapsed }) => {
        const collapsed = !(editorCollapsed && stylePanelCollapsed)
        return { editorCollapsed: collapsed, stylePanelCollapsed: collapsed }
      })
    },
  }
}

function draftOf(slide: Slide): EditingDraft {
  const untouched = { isUntouched: true, title: slide.title } as const
  if (slide.type === 'lyrics') return { ...untouched, sections: [...slide.sections] }
  if (slide.type === 'announcement') return { ...untouched, content: slide.content }
  return untouched
}
