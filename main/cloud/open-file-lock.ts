import { setTimeout as wait } from 'node:timers/promises'
import { files } from '../../bridge/platform/files'
import { getOpenProgram } from '../open-program'
import { getAccessToken } from './auth'
import { askPlatform } from './platform-request'

/** Nobody waits longer for a platform that doesn't answer: the lock lapses by itself. */
const PATIENCE_MS = 2000

/** Before the sign-in or the program ends, after which nobody could do it any more. */
export async function giveLockBack(): Promise<void> {
  const openFile = getOpenProgram()?.cloudFile
  if (!openFile) return
  const { spaceId, fileId } = openFile
  const release = async () => {
    const token = await getAccessToken()
    if (token) await askPlatform({ token }, files.releaseLock, { spaceId, fileId })
  }
  await Promise.race([release(), wait(PATIENCE_MS)]).catch((error) =>
    console.warn('[auth] 编辑锁未能归还:', error),
  )
}
