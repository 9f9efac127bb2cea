import type { LeftWork, RecoveredCopy, WorkingCopy } from '../../../bridge/records'
import { useCloudFileStore } from '../../cloud/cloud-file'
import { getIdOnScreens, returnToHall } from '../../program/hall'
import { readInterruptedDocument } from '../../program/load'
import { sameJson } from '../../program/plain-data'
import { generateId } from '../../program/records'
import { EMPTY_PROGRAM } from '../../program/state'
import { useProgramStore } from '../../program/store'
import { clearUndoHistory } from '../../program/undo'
import { joinCountdowns } from '../../slides'
import { giveLockBack, reclaimLock } from '../cloud/reclaim-lock'
import { isStoredInCloud } from '../cloud/stored-content'
import { hasLooseWords, readDrafts, restoreDrafts } from '../items/form-drafts'
import { isUnasked } from '../outputs/on-air'
import { goOnWith } from '../preview/use-video-player'
import { withLateSermons } from '../sermons/put-sermon'
import { useFileState } from './file-state'

/** A programme with changes that no file holds, while the operator is asked about it. */
export interface UnsavedWork extends LeftWork {
  readonly copy: WorkingCopy | RecoveredCopy
  /** by an earlier run of the program, whose screens have ended */
  readonly isLeft?: boolean
}

/** The programme as it is at this moment, with what stands in forms. */
export function readWorkingCopy(): WorkingCopy {
  const state = useProgramStore.getState()
  const { program, defaultStyle, profiles, displayAssignments, globalWidgets } = state
  const isDirty = state.isDirty && !isStoredInCloud()
  const drafts = readDrafts()
  // In the middle of a service the next page goes on where people are, whatever the operator was looking at.
  const { currentIndex } = returnToHall(state)
  const current = program[currentIndex]
  return {
    mark: state.mark,
    document: { program, defaultStyle, profiles, displayAssignments, globalWidgets },
    currentIndex,
    isOnAir: current !== undefined && current.type !== 'video' && current.id === getIdOnScreens(state),
    activeProfileId: state.activeProfileId,
    widgetStates: state.widgetStates,
    filePath: state.currentFilePath,
    cloudFile: useCloudFileStore.getState().currentCloudFile,
    isDirty,
    editingSlideId: state.editingSlideId,
    ...drafts,
    isUnasked: isUnasked() && !isDirty && !drafts.hasLooseWords && !state.currentFilePath,
  }
}

/** Something was there perhaps, and has been taken out again. */
export const isBlank = ({
  program,
  profiles,
  globalWidgets,
  defaultStyle,
}: WorkingCopy['document']): boolean =>
  program.length + profiles.length + globalWidgets.length === 0 &&
  sameJson(defaultStyle, EMPTY_PROGRAM.defaultStyle)

/** Whether anybody would miss what an earlier run has left. */
export const isWorthAsking = ({ copy, hasScreens }: LeftWork): boolean =>
  hasScreens === true ||
  (copy.isDirty && !isBlank(copy.document)) ||
  (copy.sermons ?? []).length > 0 ||
  hasLooseWords(copy.drafts ?? {}, copy.editingSlideId)

/** Nothing is rewound or converted on the way: it never left the program. */
export function restoreWorkingCopy(copy: RecoveredCopy): void {
  const { currentIndex, activeProfileId, isDirty, filePath, cloudFile } = copy
  useProgramStore.setState({
    ...copy.document,
    // Earlier versions knew none.
    mark: copy.mark ?? generateId(),
    currentIndex,
    activeProfileId,
    isDirty,
    widgetStates: { ...copy.widgetStates, ...joinCountdowns(copy.countdowns) },
    currentFilePath: filePath,
  })
  restoreDrafts(copy.drafts)
  useCloudFileStore.getState().setCurrentCloudFile(cloudFile)
  if (cloudFile) void reclaimLock(cloudFile)
  clearUndoHistory()
}

/** Somebody was in the midst of changing an item: its form opens again, with the words that nobody has saved. */
export function goOnEditing({ editingSlideId, drafts }: WorkingCopy): void {
  if (editingSlideId && drafts?.[editingSlideId]) useProgramStore.getState().startEditing(editingSlideId)
}

/** Throws when the copy can't be read; the question then stays. */
export async function takeUnsavedWork({ copy, isLeft, hasScreens }: UnsavedWork): Promise<void> {
  const document = await withLateSermons(copy)
  if (hasScreens) goOnWith(copy.document.program[copy.currentIndex]?.id)
  const left = isLeft && { document: readInterruptedDocument(document), widgetStates: {} }
  restoreWorkingCopy({ countdowns: [], ...copy, ...left })
  goOnEditing(copy)
  useFileState.setState({ unsavedWork: null })
  if (isLeft) await workingCopy.settleLeft(true)
}

export async function dropUnsavedWork({ copy, isLeft }: UnsavedWork): Promise<void> {
  useFileState.setState({ unsavedWork: null })
  // After a power cut colleagues would wait a quarter of an hour for a file that nobody edits.
  if (copy.cloudFile) giveLockBack(copy.cloudFile).catch(() => {})
  if (isLeft) await workingCopy.settleLeft(false)
}
