import type { CloudFileSession } from './cloud'
import type { ProgramDocument } from './program'
import type { RunningCountdown, WidgetStates } from './widgets'

/** The programme as the operator has it at this moment, saved or not. */
export interface WorkingCopy {
  readonly document: Required<ProgramDocument>
  readonly currentIndex: number
  readonly activeProfileId: string | null
  readonly widgetStates: WidgetStates
  readonly filePath: string | null
  readonly cloudFile: CloudFileSession | null
  readonly isDirty: boolean
}

/** What the next page finds, with the countdowns that have been running on the screens all the time. */
export interface RecoveredCopy extends WorkingCopy {
  readonly countdowns: readonly RunningCountdown[]
}

/** A working copy that its run of the program has left on the disk. */
export interface LeftWork {
  readonly copy: WorkingCopy
  /** ms since 1970 */
  readonly savedAt: number
}
