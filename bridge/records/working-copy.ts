import type { CloudFileSession } from './cloud'
import type { FormDrafts } from './form-draft'
import type { Hall } from './hall'
import type { ProgramDocument } from './program'
import type { ProgramMark } from './program-mark'
import type { RunningCountdown, WidgetStates } from './widgets'
import type { SermonSavePayload } from './windows'

/** The programme as the operator has it at this moment, saved or not. */
export interface WorkingCopy {
  readonly mark: ProgramMark
  readonly document: Required<ProgramDocument>
  readonly currentIndex: number
  readonly activeProfileId: string | null
  readonly widgetStates: WidgetStates
  readonly filePath: string | null
  readonly cloudFile: CloudFileSession | null
  readonly isDirty: boolean
  readonly drafts?: FormDrafts
  /** the item whose form is open */
  readonly editingSlideId?: string | null
  /** what people see, also while it is of another programme */
  readonly hall?: Hall | null
  /** there are words in forms that no item holds */
  readonly hasLooseWords?: boolean
  /** It came from a phone, and nobody here has shown, changed or saved it: a crash brings back the one before it. */
  readonly isUnasked?: boolean
  /** what the sermon window held when the app ended, and no item yet */
  readonly sermons?: readonly SermonSavePayload[]
  /** It was set aside before the app ended, and has to be read like a file. */
  readonly isFromEarlierRun?: boolean
}

/** What the next page finds, with the countdowns that have been running on the screens all the time. */
export interface RecoveredCopy extends WorkingCopy {
  readonly countdowns: readonly RunningCountdown[]
}

/** A programme that had to make room for another one, with something that no file holds. */
export interface SetAsideProgram {
  readonly mark: ProgramMark
  readonly filePath: string | null
  readonly cloudName: string | null
  /** ms since 1970 */
  readonly setAsideAt: number
}

/** A working copy that an earlier run of the app has left on the disk. */
export interface LeftWork {
  readonly copy: WorkingCopy
  /** ms since 1970 */
  readonly savedAt: number
  /** The app has died in the middle of a service: the screens open again with it. */
  readonly hasScreens?: boolean
  /** And phones could follow: their service starts again with it. */
  readonly hasPhones?: boolean
  /** It isn't the one that was open last, but had to make room before. */
  readonly isSetAside?: boolean
}
