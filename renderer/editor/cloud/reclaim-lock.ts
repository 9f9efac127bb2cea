import { failureCodeOf, type PlatformFailure } from '../../../bridge/platform/ask'
import type { CloudFileSession } from '../../../bridge/records'
import { requireToken } from '../../cloud/ask-platform'
import { useAuthStore } from '../../cloud/auth'
import { findOpenCloudFile, groundOf, isShutOut, nameFor, useCloudFileStore } from '../../cloud/cloud-file'
import {
  acquireCloudFileLock,
  CloudFileLockedError,
  heartbeatCloudFileLock,
  normalizeCloudFileLock,
  releaseCloudFileLock,
} from '../../cloud/file-lock'
import { authAPI } from '../../system/auth'

/**
 * Keeps the lock of the open file for another while. One that was lost, to a colleague or with a restored platform, comes
 * back by itself as soon as the file is free.
 */
export async function renewLock(): Promise<void> {
  const { currentCloudFile: file, lockFailure } = useCloudFileStore.getState()
  // Newer words are there for good: with the lock, these would only keep their author out.
  if (!file || lockFailure?.code === 'outdated') return
  const isHeld = !isShutOut(lockFailure) && (await keepLock(file))
  if (!isHeld) await reclaimLock(file)
}

/** False when the lock isn't this computer's any more. */
async function keepLock(file: CloudFileSession): Promise<boolean> {
  const { spaceId, fileId } = file
  try {
    const { expiresAt, fileName } = await heartbeatCloudFileLock(spaceId, fileId, await requireToken())
    const opened = findOpenCloudFile(spaceId, fileId)
    if (!opened) return true
    useCloudFileStore.getState().setLockFailure(null)
    const lock = opened.lock && { ...opened.lock, expiresAt }
    useCloudFileStore.getState().updateCurrentCloudFile({ lock, ...nameFor(opened, file, fileName) })
    return true
  } catch (error) {
    const code = failureCodeOf(error)
    if (code === 'lock-lost' || code === 'not-found') return false
    noteLockFailure(file, error)
    return true
  }
}

/**
 * Takes the lock for words that are open already: those of this page's predecessor, whose lock has ended with it, or
 * those of somebody whose lock was lost. Should a colleague have the file by now, or have saved newer words, that is
 * said, unless `isTold`. Answers whether the file is there for whoever is signed in; while the platform can't be asked, it
 * is.
 */
export async function reclaimLock(file: CloudFileSession, isTold = false): Promise<boolean> {
  const { spaceId, fileId } = file
  try {
    const token = await authAPI.getToken()
    if (!token) return true
    const deviceName = useAuthStore.getState().deviceName ?? undefined
    const { lock, fileName } = await acquireCloudFileLock(spaceId, fileId, token, deviceName, groundOf(file))
    const opened = findOpenCloudFile(spaceId, fileId)
    if (opened) {
      useCloudFileStore.getState().setLockFailure(null)
      useCloudFileStore.getState().updateCurrentCloudFile({ lock, ...nameFor(opened, file, fileName) })
    } else {
      await releaseCloudFileLock(spaceId, fileId, token)
    }
    return true
  } catch (error) {
    const moved = followMove(file, error)
    if (moved) return reclaimLock(moved, isTold)
    noteLockFailure(file, error, isTold)
    return failureCodeOf(error) !== 'not-found'
  }
}

/** Goes on with a file that was moved to another space while it was open. Null when it wasn't. */
export function followMove(file: CloudFileSession, error: unknown): CloudFileSession | null {
  const spaceId = failureCodeOf(error) === 'not-found' && (error as PlatformFailure).body?.movedTo
  if (typeof spaceId !== 'string' || spaceId === file.spaceId) return null
  if (findOpenCloudFile(file.spaceId, file.fileId))
    useCloudFileStore.getState().updateCurrentCloudFile({ spaceId })
  return { ...file, spaceId }
}

/** Why the open file isn't this computer's for sure, or why it has taken no new version. */
export function noteLockFailure(file: CloudFileSession, error: unknown, isTold = false): void {
  const opened = findOpenCloudFile(file.spaceId, file.fileId)
  // Opened anew meanwhile, it has other words.
  if (!opened || opened.versionId !== file.versionId) return
  const isLocked = error instanceof CloudFileLockedError
  const code = isLocked ? 'locked' : failureCodeOf(error)
  const holder = isLocked ? error.lock : normalizeCloudFileLock((error as PlatformFailure).body?.lock)
  const { message } = error as Error
  useCloudFileStore.getState().setLockFailure({ message, code, isTold, ...(holder && { holder }) })
  if (code === 'outdated') giveLockBack(file).catch(() => {})
}

/** For a file that the editor leaves, or doesn't go on with after an end that gave nothing back. */
export async function giveLockBack({ spaceId, fileId }: CloudFileSession): Promise<void> {
  const token = await authAPI.getToken()
  if (token) await releaseCloudFileLock(spaceId, fileId, token)
}
