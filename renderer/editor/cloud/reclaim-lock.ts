import { failureCodeOf } from '../../../bridge/platform/ask'
import type { CloudFileSession } from '../../../bridge/records'
import { useAuthStore } from '../../cloud/auth'
import { useCloudFileStore } from '../../cloud/cloud-file'
import { acquireCloudFileLock, CloudFileLockedError, releaseCloudFileLock } from '../../cloud/file-lock'
import { authAPI } from '../../system/auth'

/**
 * For a file that was open when this page's predecessor ended, which gave its lock back. Should somebody else have it
 * by now, the badge tells, and the platform will keep this programme from going over theirs. Answers whether the file is
 * there for whoever is signed in; while the platform can't be asked, it is.
 */
export async function reclaimLock({ spaceId, fileId }: CloudFileSession): Promise<boolean> {
  const { updateCurrentCloudLock, setHeartbeatError } = useCloudFileStore.getState()
  try {
    const token = await authAPI.getToken()
    if (!token) return true
    const deviceName = useAuthStore.getState().deviceName ?? undefined
    updateCurrentCloudLock(await acquireCloudFileLock(spaceId, fileId, token, deviceName))
    return true
  } catch (error) {
    if (error instanceof CloudFileLockedError) updateCurrentCloudLock(error.lock)
    setHeartbeatError((error as Error).message)
    return failureCodeOf(error) !== 'not-found'
  }
}

/** For a file that the editor leaves, or doesn't go on with after an end that gave nothing back. */
export async function giveLockBack({ spaceId, fileId }: CloudFileSession): Promise<void> {
  const token = await authAPI.getToken()
  if (token) await releaseCloudFileLock(spaceId, fileId, token)
}
