import { App } from 'antd'
import { useEffect, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { failureCodeOf } from '../../../bridge/platform/ask'
import type { CloudFileSession } from '../../../bridge/records'
import { useAuthStore } from '../../cloud/auth'
import { useCloudFileStore } from '../../cloud/cloud-file'
import { heartbeatCloudFileLock, releaseCloudFileLock } from '../../cloud/file-lock'
import { useProgramStore } from '../../program/store'
import { authAPI } from '../../system/auth'
import { useFileState } from '../files/file-state'
import { changeProgram } from '../files/take-over'
import { isProjecting } from '../outputs/on-air'
import { giveLockBack, reclaimLock } from './reclaim-lock'

const RENEWAL_MS = 5 * 60 * 1000

const isSameFile = (one: CloudFileSession, other: CloudFileSession | null) =>
  one.fileId === other?.fileId && one.spaceId === other.spaceId

/**
 * For the file that is open when somebody else signs in. A colleague from the same team goes on with it; out of a
 * stranger's space it closes, unless the congregation is looking at it. Changes are kept for its owner in the file menu.
 */
async function handOver(file: CloudFileSession): Promise<void> {
  const { program } = useProgramStore.getState()
  const isTheirs = await reclaimLock(file)
  // On a slow network they may be working on it by now.
  const isUntouched = program === useProgramStore.getState().program
  const isOpen = isSameFile(file, useCloudFileStore.getState().currentCloudFile)
  if (isTheirs || isProjecting() || !isUntouched || !isOpen) return
  await changeProgram(() => {
    useProgramStore.getState().clearProgram()
    // At once: nobody reads out the name of a stranger's file.
    useFileState.setState({ setAside: null })
  })
}

/** Keeps the edit lock of the cloud file that the editor has open, and gives it back when the editor leaves it. */
export function LockKeeping(): null {
  const { t } = useTranslation('common')
  const { message } = App.useApp()
  const file = useCloudFileStore((state) => state.currentCloudFile)
  // Renewing the lock renews the token too, which is no reason to begin anew.
  const isSignedIn = useAuthStore((state) => state.accessToken !== null)
  // Nor is a save, or whoever saves often would never renew it.
  const { spaceId, fileId } = file ?? {}
  const previous = useRef<CloudFileSession | null>(null)
  /** the file whose failing renewal has been told already */
  const warned = useRef<string | null>(null)

  useEffect(() => {
    const left = previous.current
    if (left && isSignedIn && !isSameFile(left, file)) giveLockBack(left).catch(() => {})
    previous.current = file
  }, [file, isSignedIn])

  const signInsAnew = useAuthStore((state) => state.signInsAnew)
  /** as which of them the lock was taken; null after a sign-out */
  const signIn = useRef<number | null>(signInsAnew)
  const lastUser = useRef<string | undefined>(undefined)
  useEffect(() => {
    const { currentCloudFile } = useCloudFileStore.getState()
    const user = useAuthStore.getState().user?.id
    const isSomebodyElse = lastUser.current !== undefined && user !== lastUser.current
    // With the sign-in before, the lock has ended. The same file goes on.
    if (isSignedIn && signIn.current !== signInsAnew && currentCloudFile)
      void (isSomebodyElse ? handOver(currentCloudFile) : reclaimLock(currentCloudFile))
    if (isSignedIn) lastUser.current = user
    signIn.current = isSignedIn ? signInsAnew : null
  }, [isSignedIn, signInsAnew])

  useEffect(() => {
    const releaseAtEnd = () => {
      const { currentCloudFile } = useCloudFileStore.getState()
      const { accessToken } = useAuthStore.getState()
      if (!currentCloudFile || !accessToken) return
      // Nobody is left to wait for anything, a fresh token included.
      void releaseCloudFileLock(currentCloudFile.spaceId, currentCloudFile.fileId, accessToken, true)
    }
    window.addEventListener('beforeunload', releaseAtEnd)
    return () => window.removeEventListener('beforeunload', releaseAtEnd)
  }, [])

  useEffect(() => {
    const { setHeartbeatError, updateCurrentCloudLock } = useCloudFileStore.getState()
    if (!spaceId || !fileId || !isSignedIn) {
      setHeartbeatError(null)
      return
    }
    let isCurrent = true
    const renew = async () => {
      try {
        const token = await authAPI.getToken()
        if (!token) throw new Error(t('auth.notLoggedIn'))
        const expiresAt = await heartbeatCloudFileLock(spaceId, fileId, token)
        if (!isCurrent) return
        warned.current = null
        setHeartbeatError(null)
        const lock = useCloudFileStore.getState().currentCloudFile?.lock
        if (lock) updateCurrentCloudLock({ ...lock, expiresAt })
      } catch (error) {
        if (!isCurrent) return
        setHeartbeatError((error as Partial<Error>).message || t('titleBar.cloudLockFailed'))
        if (warned.current === fileId) return
        warned.current = fileId
        message.open({
          key: `cloud-lock-heartbeat-${fileId}`,
          type: 'warning',
          ...(failureCodeOf(error) === 'lock-lost'
            ? { content: t('titleBar.cloudLockLost'), duration: 10 }
            : { content: t('titleBar.cloudLockWarning'), duration: 4 }),
        })
      }
    }
    const timer = setInterval(renew, RENEWAL_MS)
    // A laptop that was shut has its network back, and somebody else perhaps its file.
    window.addEventListener('online', renew)
    return () => {
      isCurrent = false
      clearInterval(timer)
      window.removeEventListener('online', renew)
    }
  }, [spaceId, fileId, isSignedIn, message, t])
  return null
}
