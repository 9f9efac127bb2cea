import { generateId } from '../../bridge/generate-id'
import type { ArrangementProgress, ArrangementResult } from '../../bridge/records/arrangement'
import type { Films } from '../../bridge/records/film'
import type { Hall, Looks } from '../../bridge/records/hall'
import type { LyricsSection, ProjectionProfile, Slide } from '../../bridge/records/program'
import type { ProgramMark } from '../../bridge/records/program-mark'
import { type LayoutFlags, readLayoutFlags } from './layout-flags'
import { DEFAULT_STYLE } from './style'

/** Everything the editor window knows about the programme at hand. */
export interface ProgramState extends LayoutFlags, Looks {
  /** changes only when another programme takes the place */
  readonly mark: ProgramMark
  readonly program: readonly Slide[]
  /** -1 for none; after an undo it may lie past the end, which means the same */
  readonly currentIndex: number
  readonly currentFilePath: string | null
  readonly isDirty: boolean
  readonly profiles: readonly ProjectionProfile[]
  /** null: the built-in output */
  readonly activeProfileId: string | null
  /** profile id or `DEFAULT_OUTPUT` to display id */
  readonly displayAssignments: Readonly<Record<string, number>>

  /** Where the service stands for those who watch; null until something is shown to them. */
  readonly hall: Hall | null
  /** The items that were left at their last page, by id, and are at their first again. A step back comes to that end. */
  readonly leftAtEnd: readonly string[]
  /** Where films stand, by a clock of their own: the hall's goes on whatever the operator looks at. */
  readonly films: Films
  /** Somebody sees the page: a window is open, or about to return, or a phone shows what one would. */
  readonly hasViewers: boolean
  /** The outputs that somebody sees: their pages are counted, and turned together. */
  readonly seenOutputs: readonly string[]
  /** People may watch, also on phones that are still to come: what the operator prepares must not take the place of what is shown. */
  readonly isProjecting: boolean
  /** The outputs follow what is being typed, also before it is saved. */
  readonly isFollowed: boolean

  readonly editingSlideId: string | null
  /** That item as it was when its form was opened, unless people had it before them: whoever leafs there turns nothing. */
  readonly editedFrom: Slide | null
  readonly editingDraft: EditingDraft | null
  readonly creationDraft: Slide | null
  /** the lyrics section or sermon page whose own style is being designed */
  readonly designingSectionIndex: number | null

  readonly overviewMode: boolean
  readonly overviewPreviousIndex: number
  /** The item there. The running order may change while the overview is open. */
  readonly overviewPreviousId?: string
  readonly batchSelectMode: boolean
  readonly selectedSlideIds: ReadonlySet<string>

  readonly arrangementResult: ArrangementResult | null
  readonly arrangementProgress: ArrangementProgress | null
}

/** An item's words as its form has them once the typing rests: the preview and the live switch lay them over its own. */
export interface EditingDraft {
  /** Nobody has typed since the form was opened. What was left there earlier is no news for people who watch. */
  readonly isUntouched?: true
  readonly title?: string
  readonly sections?: readonly LyricsSection[]
  readonly content?: string
}

/** A programme without anything in it, as at the start and after "new". */
export const EMPTY_PROGRAM = {
  program: [],
  currentIndex: -1,
  defaultStyle: DEFAULT_STYLE,
  globalWidgets: [],
  widgetStates: {},
  leftAtEnd: [],
  currentFilePath: null,
  isDirty: false,
  profiles: [],
  activeProfileId: null,
  displayAssignments: {},
} as const satisfies Partial<ProgramState>

export function createInitialState(): ProgramState {
  return {
    ...EMPTY_PROGRAM,
    mark: generateId(),
    ...readLayoutFlags(),
    hall: null,
    films: {},
    hasViewers: false,
    seenOutputs: [],
    isProjecting: false,
    isFollowed: false,
    editingSlideId: null,
    editedFrom: null,
    editingDraft: null,
    creationDraft: null,
    designingSectionIndex: null,
    overviewMode: false,
    overviewPreviousIndex: -1,
    batchSelectMode: false,
    selectedSlideIds: new Set(),
    arrangementResult: null,
    arrangementProgress: null,
  }
}

type Changes = Partial<ProgramState>

/** How the actions reach the state. Each call is one change, seen once by the subscribers. */
export interface Access {
  get(): ProgramState
  /** A change that doesn't touch what is saved: cursors, modes, drafts. */
  change(update: (state: ProgramState) => Changes | undefined): void
  /**
   * A change to the programme itself: there is something to save from now on. That holds also when
   * nothing matched; only an update that returns nothing leaves the state alone.
   */
  edit(update: (state: ProgramState) => Changes | undefined): void
}
