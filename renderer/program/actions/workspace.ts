import type { Hall } from '../../../bridge/records/hall'
import type { BibleFrame, Slide } from '../../../bridge/records/program'
import { rewindPages } from '../cursors'
import { followHall, noteFilms, rewindFilms, stopFilms } from '../film'
import { changeFrameStates } from '../frame-states'
import { getHallIndex, getIdOnAir, hallAt, returnToHall } from '../hall'
import { changeSlide, findChosen } from '../items'
import { followPlace, keepPlace } from '../keep-place'
import { type LayoutFlags, storeLayoutFlags } from '../layout-flags'
import { listHeld, selectSlide } from '../navigation'
import { clampIndex, mapList, without } from '../plain-data'
import type { Access, EditingDraft, ProgramState } from '../state'

/** Some editors keep a draft beside the item. Left for a moment longer, it would pass for another item. */
const NOT_EDITING = {
  editingSlideId: null,
  editedFrom: null,
  editingDraft: null,
  creationDraft: null,
} as const

type Watchers = Pick<ProgramState, 'isProjecting' | 'isFollowed' | 'hasViewers' | 'seenOutputs'>

/** What the operator is in the middle of. None of it is saved or undone. */
export const createWorkspaceActions = ({ get, change }: Access) => {
  const changeLayout = (update: (state: ProgramState) => Partial<LayoutFlags>) => {
    change(update)
    storeLayoutFlags(get())
  }

  const leaveEdit = () =>
    change((state) => {
      const { editingSlideId, editedFrom, program } = state
      const isOnAir = editingSlideId === getIdOnAir(state)
      return {
        ...NOT_EDITING,
        ...(editingSlideId !== null && returnToHall(state)),
        program:
          editedFrom && !isOnAir
            ? changeSlide(program, editedFrom.id, (slide) => followPlace(slide, editedFrom))
            : program,
      }
    })

  return {
    /** Who watches, as far as the programme has to know. */
    setWatchers: (watchers: Partial<Watchers>): void => change(() => watchers),

    setHall(hall: Hall | null): void {
      change((state) => {
        const now = performance.now()
        const films = followHall(state.films, state.hall, hall, now)
        // It isn't left any more.
        const leftAtEnd = state.leftAtEnd.filter((id) => id !== hall?.slide?.id)
        return { ...noteFilms(state, films, now), hall, leftAtEnd }
      })
    },

    /** The last screen was closed. Phones may still follow. What is chosen comes first in the next service. */
    leaveHall(): void {
      change((state) => {
        const { films, hall, hasViewers } = state
        const now = performance.now()
        const stopped = noteFilms(state, stopFilms(films, hall, now), now)
        const held = listHeld(state)
        return {
          ...stopped,
          program: mapList(stopped.program, (slide) =>
            held.includes(slide.id) ? slide : rewindPages(slide),
          ),
          hall: hall?.phase === 'lit' && !hasViewers ? { ...hall, phase: 'ended' } : hall,
        }
      })
    },

    /**
     * The first screen opens, and what is chosen comes first. All else waits at its beginning, wherever somebody has tried
     * it, and so do the countdowns that `wait`. Soon after the `last` run, items go on where that has left them.
     */
    beginRun(wait: readonly string[], hasPhones: boolean, last?: ProgramState): void {
      change((state) => {
        const { hall, mark, leftAtEnd, widgetStates } = state
        const now = performance.now()
        const chosen = state.program[findChosen(state)]?.id
        const others = state.program.filter(({ id }) => id !== chosen)
        const { program, films } = noteFilms(state, rewindFilms(state.films, mark, others, now), now)
        const kept = last && keepPlace({ program, currentIndex: -1 }, last).program
        // What has been left at its end since then isn't there any more.
        const begin = (slide: Slide, index: number) =>
          kept && !leftAtEnd.includes(slide.id) ? kept[index] : rewindPages(slide)
        return {
          films,
          program: program.map((slide, index) => (slide.id === chosen ? slide : begin(slide, index))),
          leftAtEnd: last ? leftAtEnd : [],
          hall: {
            ...hallAt(state),
            slide: hasPhones && getIdOnAir(state) ? hall?.slide : undefined,
            phase: 'ended',
          },
          widgetStates: without(widgetStates, ...wait),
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
          editedFrom:
            state.program[index].type === 'video' || id === getIdOnAir(state) ? null : state.program[index],
          editingDraft: { isUntouched: true },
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

    updateCreationDraftBibleFrames(outputId: string, frames: readonly BibleFrame[]): void {
      change(({ creationDraft: draft }) => {
        if (draft?.type !== 'bible') return undefined
        const state = { frames, currentFrame: 0, dirty: false }
        return {
          creationDraft: { ...draft, framesByProfile: { ...draft.framesByProfile, [outputId]: state } },
        }
      })
    },

    setCreationDraftBibleFrame(outputId: string, frameIndex: number): void {
      change(({ creationDraft: draft }) => {
        if (draft?.type !== 'bible') return undefined
        const creationDraft = changeFrameStates(draft, (state, id) =>
          id === outputId ? { ...state, currentFrame: clampIndex(frameIndex, state.frames.length) } : state,
        )
        return { creationDraft }
      })
    },

    startDesigningSection: (index: number): void => change(() => ({ designingSectionIndex: index })),
    stopDesigningSection: (): void => change(() => ({ designingSectionIndex: null })),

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
