import { generateId } from '../../../bridge/generate-id'
import type { ProgramDocument } from '../../../bridge/records/program'
import { rewindPages } from '../cursors'
import { rewindFilm, rewindFilms } from '../film'
import { readDocument } from '../load'
import type { Access } from '../state'
import { EMPTY_PROGRAM } from '../state'

/**
 * The programme as a whole. Whoever opens, saves or clears one also clears the undo history, and ends what the
 * operator had in hand: both stay as they are here.
 */
export const createDocumentActions = ({ get, change }: Access) => ({
  /** Replaces the programme. Throws on a damaged document and keeps the programme at hand. */
  loadProgram(document: ProgramDocument): void {
    const loaded = readDocument(document)
    change(() => ({
      ...loaded,
      mark: generateId(),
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
    change(() => ({ ...EMPTY_PROGRAM, mark: generateId(), overviewMode: false }))
  },

  /**
   * Puts every item back to its beginning and shows the first. Films wait there: one that was tried before the service
   * would begin by itself in it. People keep their page until the next press, and what is still to be saved stays so.
   */
  resetToStart(): void {
    change((state) => {
      const { mark, films, hall } = state
      // What was cleared doesn't come back.
      const slide = hall?.phase === 'black' ? undefined : hall?.slide
      const program = state.program.map((slide) => rewindPages(rewindFilm(slide)))
      return {
        program,
        films: rewindFilms(films, mark, program, performance.now()),
        currentIndex: program.length > 0 ? 0 : -1,
        widgetStates: {},
        leftAtEnd: [],
        hall: hall?.mark === mark ? { ...hall, slide, phase: 'begins anew' } : hall,
        activeProfileId: null,
        overviewMode: false,
      }
    })
  },

  setCurrentFilePath: (currentFilePath: string | null): void => change(() => ({ currentFilePath })),
  markClean: (): void => change(() => ({ isDirty: false })),
})
