import { App } from 'antd'
import type { TFunction } from 'i18next'
import { useEffect, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import type { CloudFileSession } from '../../../bridge/records'
import { useAuthStore } from '../../cloud/auth'
import { isShutOut, type LockFailure, useCloudFileStore } from '../../cloud/cloud-file'
import { releaseCloudFileLock } from '../../cloud/file-lock'
import { useProgramStore } from '../../program/store'
import { sayAnew } from '../../ui/say-anew'
import { useFileState } from '../files/file-state'
import { changeProgram } from '../files/take-over'
import { isProjecting } from '../outputs/on-air'
import { describeLock, isLockedByOther } from './files/describe-lock'
import { giveLockBack, reclaimLock, renewLock } from './reclaim-lock'

const RENEWAL_MS = 5 * 60 * 1000
/** while something is wrong with it */
const RETRY_MS = 60 * 1000

const NOTICE = 'cloud-lock-heartbeat'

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
    if (!spaceId || !fileId || !isSignedIn) {
      useCloudFileStore.getState().setLockFailure(null)
      return
    }
    const renewal = setInterval(renewLock, RENEWAL_MS)
    // A colleague who has only looked in is gone again soon.
    const retry = setInterval(() => useCloudFileStore.getState().lockFailure && renewLock(), RETRY_MS)
    // A laptop that was shut has its network back, and somebody else perhaps its file.
    window.addEventListener('online', renewLock)
    return () => {
      clearInterval(renewal)
      clearInterval(retry)
      window.removeEventListener('online', renewLock)
    }
  }, [spaceId, fileId, isSignedIn])

  const failure = useCloudFileStore((state) => state.lockFailure)
  /** what has been told of which file */
  const told = useRef('')
  useEffect(() => {
    const tell = (type: 'warning' | 'success', content: string, duration: number) =>
      message.open({ key: NOTICE, type, content: sayAnew(content), duration })
    const before = told.current
    const isShut = isShutOut(failure)
    told.current = failure ? `${fileId} ${isShut ? failure.code : 'unsure'}` : ''
    // To whoever signs in after a colleague it isn't missing: it was never theirs.
    const { currentCloudFile } = useCloudFileStore.getState()
    const isStrangers = failure?.code === 'not-found' && isLockedByOther(currentCloudFile ?? {})
    if (before === told.current || failure?.isTold || isStrangers) return
    if (!failure) {
      // Who was told to save elsewhere has no need to any more.
      if (before === `${fileId} locked`) tell('success', t('titleBar.cloudLockBack'), 4)
      else message.destroy(NOTICE)
    } else if (isShut) tell('warning', describeShutOut(failure, t), 10)
    else tell('warning', t('titleBar.cloudLockWarning'), 4)
  }, [failure, fileId, message, t])
  return null
}

function describeShutOut({ code, message, holder }: LockFailure, t: TFunction<'common'>): string {
  // One's own second computer is nobody else.
  if (holder && !isLockedByOther({ lock: holder })) return describeLock(holder, t)
  if (code === 'locked') return t('titleBar.cloudLockLost')
  if (code === 'no-right') return t('titleBar.cloudFileReadOnly')
  if (code === 'not-found') return t('titleBar.cloudFileGone')
  return message
}
