import { create } from 'zustand'
import type { RequestFailure } from '../../bridge/platform/failures'
import type { CloudFileLock, CloudFileSession } from '../../bridge/records'

/** Why the editor has no edit lock for sure. */
export interface LockFailure {
  readonly message: string
  /** absent where nobody knows more than the message says */
  readonly code?: RequestFailure
  /** who has the file instead */
  readonly holder?: CloudFileLock
  /** The person has read it elsewhere. */
  readonly isTold?: boolean
}

interface CloudFileState {
  readonly currentCloudFile: CloudFileSession | null
  readonly lockFailure: LockFailure | null
  /** how many programmes the editor has saved into a space: a list of files that is open then has an older look */
  readonly saveCount: number
}

interface CloudFileActions {
  /** Another file, or the same one opened anew. */
  setCurrentCloudFile(session: CloudFileSession | null): void
  /** What is new of the file that stays open. */
  updateCurrentCloudFile(news: Partial<CloudFileSession>): void
  setLockFailure(failure: LockFailure | null): void
  clearCurrentCloudFile(): void
  countSave(): void
}

/** The cloud programme file that the editor has open. */
export const useCloudFileStore = create<CloudFileState & CloudFileActions>()((set) => ({
  currentCloudFile: null,
  lockFailure: null,
  saveCount: 0,

  setCurrentCloudFile: (currentCloudFile) => set({ currentCloudFile, lockFailure: null }),
  updateCurrentCloudFile: (news) =>
    set(({ currentCloudFile }) => ({
      currentCloudFile: currentCloudFile && { ...currentCloudFile, ...news },
    })),
  setLockFailure: (lockFailure) => set({ lockFailure }),
  clearCurrentCloudFile: () => set({ currentCloudFile: null, lockFailure: null }),
  countSave: () => set(({ saveCount }) => ({ saveCount: saveCount + 1 })),
}))

/** What the editor knows of this file, if it has it open. */
export function findOpenCloudFile(spaceId: string, fileId: string): CloudFileSession | null {
  const { currentCloudFile } = useCloudFileStore.getState()
  return currentCloudFile?.fileId === fileId && currentCloudFile.spaceId === spaceId ? currentCloudFile : null
}

/**
 * What an answer of the platform says of an open file's name, which a colleague may have changed. One that has come since
 * the question is newer.
 */
export const nameFor = (
  opened: CloudFileSession,
  asked: CloudFileSession,
  fileName: string | undefined,
): Partial<CloudFileSession> => (fileName && opened.fileName === asked.fileName ? { fileName } : {})

/** What the open words have grown from, by which the platform sees whether somebody else has saved since. */
export const groundOf = ({ version, versionId, lineage }: CloudFileSession) => ({
  ...(lineage && { lineage: [...lineage] }),
  ...(!versionId && { baseVersion: version }),
})

const REFUSALS: readonly (RequestFailure | undefined)[] = ['locked', 'outdated', 'no-right', 'not-found']

/** Whether the platform keeps the open words out of their file, so that only a new one can hold them. */
export const isShutOut = (failure: Pick<LockFailure, 'code'> | null): boolean =>
  REFUSALS.includes(failure?.code)
