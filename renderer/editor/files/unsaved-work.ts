import type { RecoveredCopy, WorkingCopy } from '../../../bridge/records'
import { useCloudFileStore } from '../../cloud/cloud-file'
import { readInterruptedDocument } from '../../program/load'
import { useProgramStore } from '../../program/store'
import { clearUndoHistory } from '../../program/undo'
import { joinCountdowns } from '../../slides'
import { reclaimLock } from '../cloud/use-lock-keeping'
import { useFileState } from './file-state'

/** A programme with changes that no file holds, while the operator is asked about it. */
export interface UnsavedWork {
  readonly copy: WorkingCopy | RecoveredCopy
  /** ms since 1970 */
  readonly savedAt: number
  /** by an earlier run of the program, whose countdowns and screens have ended */
  readonly isLeft?: boolean
}

/** Nothing is rewound or converted on the way: it never left the program. */
export function restoreWorkingCopy(copy: RecoveredCopy): void {
  const { document, filePath, cloudFile, countdowns, ...position } = copy
  const widgetStates = { ...position.widgetStates, ...joinCountdowns(countdowns) }
  useProgramStore.setState({ ...document, ...position, widgetStates, currentFilePath: filePath })
  useCloudFileStore.getState().setCurrentCloudFile(cloudFile)
  if (cloudFile) void reclaimLock(cloudFile)
  clearUndoHistory()
}

/** Throws when the copy can't be read; the question then stays. */
export async function takeUnsavedWork({ copy, isLeft }: UnsavedWork): Promise<void> {
  restoreWorkingCopy(
    isLeft
      ? { ...copy, document: readInterruptedDocument(copy.document), widgetStates: {}, countdowns: [] }
      : { countdowns: [], ...copy },
  )
  useFileState.setState({ unsavedWork: null })
  if (isLeft) await workingCopy.settleLeft(true)
}

export async function dropUnsavedWork({ isLeft }: UnsavedWork): Promise<void> {
  useFileState.setState({ unsavedWork: null })
  if (isLeft) await workingCopy.settleLeft(false)
}
