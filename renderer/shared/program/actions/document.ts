import type { ProgramDocument } from '../../../../bridge/records/program'
import { readDocument, rewindSlide } from '../load'
import type { Access } from '../state'
import { EMPTY_PROGRAM } from '../state'

/** An edit or a half-made item belongs to the programme it was begun in; left open, it would lock the next. */
const NOTHING_IN_HAND = { editingSlideId: null, editingDraft: null, creationDraft: null } as const

/** The programme as a whole. Its undo history is cleared by whoever opens, saves or clears a programme. */
export const createDocumentActions = ({ get, change }: Access) => ({
  /** Replaces the programme. Throws on a damaged document and keeps the programme at hand. */
  loadProgram(document: ProgramDocument): void {
    const loaded = readDocument(document)
    change(() => ({
      ...loaded,
      ...NOTHING_IN_HAND,
      currentIndex: loaded.program.length > 0 ? 0 : -1,
      widgetStates: {},
      activeProfileId: null,
      isDirty: false,
    }))
  },

  /** The programme as it is saved. */
  getProgram(): ProgramDocument {
    const { program, defaultStyle, profiles, displayAssignments, globalWidgets } = get()
    const document = { program, defaultStyle, profiles, displayAssignments }
    return globalWidgets.length > 0 ? { ...document, globalWidgets } : document
  },

  clearProgram(): void {
    change(() => ({
      ...EMPTY_PROGRAM,
      ...NOTHING_IN_HAND,
      overviewMode: false,
      batchSelectMode: false,
      selectedSlideIds: new Set(),
    }))
  },

  /** Puts every item back to its beginning and shows the first. What is still to be saved stays so. */
  resetToStart(): void {
    change(({ program }) => ({
      program: program.map(rewindSlide),
      currentIndex: program.length > 0 ? 0 : -1,
      widgetStates: {},
      activeProfileId: null,
      overviewMode: false,
    }))
  },

  setCurrentFilePath: (currentFilePath: string | null): void => change(() => ({ currentFilePath })),
  markClean: (): void => change(() => ({ isDirty: false })),
})
