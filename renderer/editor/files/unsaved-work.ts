import type { LeftWork, RecoveredCopy, WorkingCopy } from '../../../bridge/records'
import { useCloudFileStore } from '../../cloud/cloud-file'
import { findStart } from '../../program/hall'
import { sameJson } from '../../program/plain-data'
import { generateId } from '../../program/records'
import { EMPTY_PROGRAM } from '../../program/state'
import { useProgramStore } from '../../program/store'
import { clearUndoHistory } from '../../program/undo'
import { joinCountdowns } from '../../slides'
import { reclaimLock } from '../cloud/reclaim-lock'
import { hasLooseWords, readDrafts, restoreDrafts } from '../items/form-drafts'
import { withTypedTitle } from '../items/typed-title'
import { isUnasked } from '../outputs/on-air'
import { isAsSafe } from './saved-content'

/** A programme with changes that no file holds, while the operator is asked about it. */
export interface UnsavedWork extends LeftWork {
  readonly copy: WorkingCopy | RecoveredCopy
  /** by an earlier run of the program, whose screens have ended */
  readonly isLeft?: boolean
}

/** The programme as it is at this moment, with what stands in forms. */
export function readWorkingCopy(): WorkingCopy {
  const state = useProgramStore.getState()
  const { defaultStyle, profiles, displayAssignments, globalWidgets } = state
  const program = withTypedTitle(state.program)
  const isDirty = program !== state.program || (state.isDirty && !isAsSafe())
  const drafts = readDrafts()
  // In the middle of a service the next page goes on where people are, whatever the operator was looking at.
  const currentIndex = findStart(state)
  return {
    mark: state.mark,
    document: { program, defaultStyle, profiles, displayAssignments, globalWidgets },
    currentIndex,
    hall: state.hall,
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
export const isWorthAsking = ({ copy, hasScreens, hasPhones }: LeftWork): boolean =>
  hasScreens === true ||
  hasPhones === true ||
  (copy.isDirty && !isBlank(copy.document)) ||
  (copy.sermons ?? []).length > 0 ||
  hasLooseWords(copy.drafts ?? {})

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
    leftAtEnd: [],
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
