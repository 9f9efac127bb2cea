import { create } from 'zustand'
import type { CloudFileLock, CloudFileSession } from '../../bridge/records'

interface CloudFileState {
  readonly currentCloudFile: CloudFileSession | null
  /** why the edit lock could not be renewed last time */
  readonly heartbeatError: string | null
  /** how many programmes the editor has saved into a space: a list of files that is open then has an older look */
  readonly saveCount: number
}

interface CloudFileActions {
  setCurrentCloudFile(session: CloudFileSession | null): void
  updateCurrentCloudLock(lock: CloudFileLock | null): void
  setHeartbeatError(message: string | null): void
  clearCurrentCloudFile(): void
  countSave(): void
}

/** The cloud programme file that the editor has open. */
export const useCloudFileStore = create<CloudFileState & CloudFileActions>()((set) => ({
  currentCloudFile: null,
  heartbeatError: null,
  saveCount: 0,

  setCurrentCloudFile: (currentCloudFile) => set({ currentCloudFile, heartbeatError: null }),
  updateCurrentCloudLock: (lock) =>
    set(({ currentCloudFile }) => ({ currentCloudFile: currentCloudFile && { ...currentCloudFile, lock } })),
  setHeartbeatError: (heartbeatError) => set({ heartbeatError }),
  clearCurrentCloudFile: () => set({ currentCloudFile: null, heartbeatError: null }),
  countSave: () => set(({ saveCount }) => ({ saveCount: saveCount + 1 })),
}))

/** What the editor knows of this file, if it has it open. */
export function findOpenCloudFile(spaceId: string, fileId: string): CloudFileSession | null {
  const { currentCloudFile } = useCloudFileStore.getState()
  return currentCloudFile?.fileId === fileId && currentCloudFile.spaceId === spaceId ? currentCloudFile : null
}
