import { create } from 'zustand'
import type { CloudFileSession, FileProgress, OpenedProgram, SetAsideProgram } from '../../../bridge/records'
import { useCloudFileStore } from '../../cloud/cloud-file'
import { useProgramStore } from '../../program/store'
import { clearUndoHistory } from '../../program/undo'
import { knowDocuments, rememberOriginalsChoice } from './originals'
import type { UnsavedWork } from './unsaved-work'

interface FileState {
  readonly saving: boolean
  /** how often the operator has saved into a file */
  readonly saveCount: number
  readonly loading: boolean
  /** the reader has said what is wrong with the file being opened */
  readonly failureTold: boolean
  readonly saveProgress: FileProgress | null
  /** the dialog that asks about source documents */
  readonly saveModalOpen: boolean
  readonly saveAsMode: boolean
  readonly includeOriginals: boolean
  /** an opened programme that waits for the answer where to go on */
  readonly pendingOpen: OpenedProgram | null
  /** Programmes with changes that no file holds, and that the operator is asked about. The first is offered first. */
  readonly unsavedWork: readonly UnsavedWork[]
  /** the programme whose place another one has just taken, when somebody may want it back */
  readonly setAside: (Omit<SetAsideProgram, 'setAsideAt'> & { readonly isSaved: boolean }) | null
  /** What earlier runs have left while somebody has opened something else: told, and not asked about. */
  readonly leftWork: {
    readonly work: UnsavedWork
    /** the app has died in the middle of a service */
    readonly isBrokenOff: boolean
    /** how many more there are */
    readonly others: number
  } | null
  /** another programme has taken the place of the one that the page started with */
  readonly hasOpened: boolean
}

/** One for the window: whichever screen starts to save or open, all of them know it. */
export const useFileState = create<FileState>(() => ({
  saving: false,
  saveCount: 0,
  loading: false,
  failureTold: false,
  saveProgress: null,
  saveModalOpen: false,
  saveAsMode: false,
  includeOriginals: false,
  pendingOpen: null,
  unsavedWork: [],
  setAside: null,
  leftWork: null,
  hasOpened: false,
}))

/**
 * Another programme has taken the place, perhaps one from the cloud: nothing that belonged to the one before may touch
 * it.
 */
export function endOldProgram(cloudFile: CloudFileSession | null = null): void {
  useFileState.setState({ hasOpened: true })
  useCloudFileStore.getState().setCurrentCloudFile(cloudFile)
  rememberOriginalsChoice(undefined)
  knowDocuments(useProgramStore.getState().getProgram())
  // Left open, an edit or a selection of items that are gone would lock the new running order.
  const { stopEditing, setBatchSelectMode } = useProgramStore.getState()
  stopEditing()
  setBatchSelectMode(false)
  clearUndoHistory()
}
