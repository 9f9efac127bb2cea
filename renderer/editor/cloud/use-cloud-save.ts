import { App } from 'antd'
import { useEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { failureCodeOf } from '../../../bridge/platform/ask'
import type { CloudFileSession, ProgramDocument, SpaceInfo } from '../../../bridge/records'
import { requireToken } from '../../cloud/ask-platform'
import { useAuthStore } from '../../cloud/auth'
import { isShutOut, useCloudFileStore } from '../../cloud/cloud-file'
import { platformAddress } from '../../cloud/platform-address'
import { useProgramStore } from '../../program/store'
import { authAPI } from '../../system/auth'
import { cloudAPI } from '../../system/cloud'
import { formatBytes } from '../../ui/format-bytes'
import { sayAnew } from '../../ui/say-anew'
import { getNewestProgram } from '../sermons/sermon-saves'
import { normalizeQzFileName } from './files/records'
import { followMove, noteLockFailure, reclaimLock } from './reclaim-lock'
import {
  afterLastSave,
  beginSave,
  findFileOf,
  type SaveTargetMode,
  type SaveWish,
  saveAsNewFile,
  saveNextVersion,
} from './save-to-cloud'
import {
  buildUserFacingUploadErrorText,
  getFriendlyUploadErrorMessage,
  getUploadErrorAction,
  problemOf,
  UploadError,
} from './uploads/error-texts'
import { useErrorDialog } from './use-error-dialog'

/**
 * For a file whose space has refused the media before the words were sent: its lock tells where it lies by now, or why it
 * takes nothing more. Null when it hasn't been moved.
 */
async function findMoved(file: CloudFileSession, wish: SaveWish): Promise<CloudFileSession | null> {
  const opened = findFileOf(wish)
  if (opened) await reclaimLock(opened, true)
  const now = findFileOf(wish)
  return now?.spaceId === file.spaceId ? null : now
}

interface SaveTarget {
  readonly mode: SaveTargetMode
  readonly spaceId: string
  /** absent while the user's spaces aren't known */
  readonly space: SpaceInfo | undefined
  readonly fileName: string
  readonly comment?: string
}

/** Of the one notice that a save has. */
const NOTICE = 'save-to-cloud'

const doneTexts = {
  'update-current': 'saveToCloud.savedAsNewVersion',
  'rename-current': 'saveToCloud.renamedAndSaved',
  'save-as-new': 'saveToCloud.savedToCloud',
  restored: 'saveToCloud.savedAfterRestore',
} as const

/**
 * Saves the programme for a dialog that may be closed meanwhile: however long the platform takes, the service goes on,
 * and a save that has begun ends behind the scenes.
 */
export function useCloudSave(closeDialog: () => void) {
  const { t } = useTranslation('common')
  const { message, notification } = App.useApp()
  const showErrorDialog = useErrorDialog()
  /** in percent, or null while nothing is being saved */
  const [progress, setProgress] = useState<number | null>(null)

  const isShown = useRef(false)
  useEffect(() => {
    isShown.current = true
    return () => {
      isShown.current = false
    }
  }, [])

  const save = async (target: SaveTarget) => {
    setProgress(10)
    notification.destroy(NOTICE)
    const newest = getNewestProgram()
    const wish = beginSave(target.mode)
    try {
      const isRestored = await afterLastSave(async () => send((await newest).document, target, wish))
      // The file on this computer hasn't got them yet.
      if (!useProgramStore.getState().currentFilePath) (await newest).noteSaved()
      useCloudFileStore.getState().countSave()
      const done = t(doneTexts[isRestored ? 'restored' : target.mode])
      message.success({ key: NOTICE, content: sayAnew(done) })
      if (isShown.current) closeDialog()
    } catch (error) {
      console.error('[space-save] failed', error)
      message.destroy(NOTICE)
      setProgress(null)
      tellFailure(error)
    }
  }

  /** Answers whether the platform has lost the version before: it was restored from a backup since. */
  const send = async (programme: ProgramDocument, target: SaveTarget, wish: SaveWish): Promise<boolean> => {
    const { mode, space, fileName, comment = '' } = target
    const file = mode === 'save-as-new' ? null : wish.file
    // It may have been moved since the dialog opened.
    const spaceId = file?.spaceId ?? target.spaceId
    const token = await requireToken()
    setProgress(20)
    const payload = await cloudAPI.prepareCloudProgram(programme, {
      mark: wish.mark,
      cloudRefs: { enabled: true, spaceId, authToken: token, platformUrl: platformAddress() },
    })
    if (!payload || 'error' in payload) {
      const moved = file && isShutOut(payload) && (await findMoved(file, wish))
      if (moved) return send(programme, target, { ...wish, file: moved })
      throw new UploadError(payload?.error || t('saveToCloud.payloadFailed'), payload?.code)
    }
    setProgress(40)
    if (space) requireRoom(space, payload.size)

    // Placing many media may have outlasted the token.
    const fresh = (await authAPI.getToken()) ?? token
    const saving = { ...wish, token: fresh, programme, payload, comment }
    const name = normalizeQzFileName(fileName)
    setProgress(mode === 'update-current' ? 75 : 60)
    if (!file) {
      await saveAsNewFile(spaceId, name, saving)
      return false
    }
    try {
      return await saveNextVersion(file, saving, mode === 'rename-current' ? name : undefined)
    } catch (error) {
      const moved = followMove(file, error)
      // Its media have to lie there, too.
      if (moved) return send(programme, target, { ...wish, file: moved })
      const opened = findFileOf(wish)
      if (opened && isShutOut({ code: failureCodeOf(error) })) noteLockFailure(opened, error, true)
      throw error
    }
  }

  const requireRoom = ({ storageQuotaBytes, storageUsedBytes }: SpaceInfo, size: number) => {
    const available = storageQuotaBytes - storageUsedBytes
    if (size <= available) return
    throw new UploadError(
      t('saveToCloud.spaceInsufficient', {
        required: formatBytes(size),
        available: formatBytes(Math.max(0, available)),
      }),
      'no-room',
    )
  }

  const tellFailure = (error: unknown) => {
    const problem = problemOf(error)
    const title = t('saveToCloud.saveFailed')
    if (!isShown.current) {
      // The service may be on by now, and a dialog would take the keys from it.
      const description = getFriendlyUploadErrorMessage(problem)
      // On the right it would lie over the running order.
      notification.error({ key: NOTICE, title, description, duration: 0, placement: 'bottomLeft' })
      return
    }
    const needsSignIn = getUploadErrorAction(problem) === 'reauth'
    showErrorDialog(title, buildUserFacingUploadErrorText(problem, false), {
      actions: needsSignIn
        ? [{ key: 'reauth', label: t('auth.reLogin'), type: 'primary', onClick: signInAnew }]
        : [],
    })
  }

  const signInAnew = () => {
    useAuthStore.getState().setSigningInAnew(true)
    message.info(t('auth.pleaseReLoginRetry'))
  }

  return {
    progress,
    save,
    /** for a dialog that is closed over a save */
    tellThatItGoesOn: () =>
      message.open({ type: 'loading', key: NOTICE, content: t('saveToCloud.goesOn'), duration: 0 }),
  }
}
