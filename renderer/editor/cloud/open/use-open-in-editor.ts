import { App } from 'antd'
import { useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { readProgram } from '../../../../bridge/checks/read-program'
import { listCloudReferences } from '../../../../bridge/cloud-references'
import type { CloudFileLock, CloudFileSession, ProgramDocument } from '../../../../bridge/records'
import { pathOf } from '../../../cloud/ask-platform'
import { useAuthStore } from '../../../cloud/auth'
import { useCloudFileStore } from '../../../cloud/cloud-file'
import { acquireCloudFileLock, CloudFileLockedError, releaseCloudFileLock } from '../../../cloud/file-lock'
import { platformFetch } from '../../../cloud/platform-fetch'
import { authAPI } from '../../../system/auth'
import { cloudAPI } from '../../../system/cloud'
import { useQuestion } from '../../../ui/use-question'
import { describeLock } from '../files/describe-lock'
import type { CloudFile } from '../files/records'
import type { DownloadReply } from '../files/use-file-actions'
import { resolveCloudRefsInProgram } from './resolve-cloud-refs'

const SLOW_AFTER_MS = 5000
const CACHED_PROGRAMS = 3

/** Takes a programme from a space into the editor; false when nobody waits for it any more. */
export type OpenInEditor = (program: ProgramDocument, cloudFile: CloudFileSession) => boolean

class GivenUp extends Error {}

type NoticeKey =
  | 'preparingOpen'
  | 'openingCloudFile'
  | 'acquiringLock'
  | 'restoringFromCache'
  | 'fetchingCloudFile'
  | 'downloadingCloudFile'
  | 'parsingAndCaching'

/** Opening programmes of a space: under its edit lock, with all media, and with a notice for every step. */
export function useOpenInEditor(spaceId: string, onOpenInEditor: OpenInEditor) {
  const { t } = useTranslation('common')
  const { message } = App.useApp()
  const ask = useQuestion()
  const [openingId, setOpeningId] = useState<string | null>(null)
  /** the programmes opened last, ready to be shown again */
  const cache = useRef(new Map<string, ProgramDocument>())

  const openInEditor = async ({ id: fileId, name: fileName, current_version: version }: CloudFile) => {
    const key = `cloud-open-${fileId}`
    const cacheKey = `${fileId}:${version}`
    const { currentCloudFile } = useCloudFileStore.getState()
    const isHeld = currentCloudFile?.fileId === fileId && currentCloudFile.spaceId === spaceId
    let lock: CloudFileLock | null = isHeld ? currentCloudFile.lock : null
    let token: string | null = null
    let hasTakenLock = false
    let isSlow = false

    const tell = (step: NoticeKey) =>
      message.open({
        key,
        type: 'loading',
        duration: 0,
        content: t(`fileList.${step}`) + (isSlow ? t('fileList.largeFileHint') : ''),
      })
    const handOver = (program: ProgramDocument) => {
      if (!onOpenInEditor(program, { spaceId, fileId, fileName, version, lock })) throw new GivenUp()
      // From here on the editor keeps the lock and gives it back.
      hasTakenLock = false
    }

    console.log(`[cloud-open] Program打开请求: ${cacheKey}`)
    setOpeningId(fileId)
    tell('preparingOpen')
    const slowTimer = setTimeout(() => {
      isSlow = true
      tell('openingCloudFile')
    }, SLOW_AFTER_MS)
    try {
      token = await authAPI.getToken()
      if (!token) throw new Error(t('auth.pleaseLogin'))
      if (!isHeld) {
        tell('acquiringLock')
        const deviceName = useAuthStore.getState().deviceName ?? undefined
        lock = await acquireCloudFileLock(spaceId, fileId, token, deviceName)
        hasTakenLock = true
      }

      const cached = cache.current.get(cacheKey)
      if (cached) {
        console.log(`[cloud-open] Program缓存命中: ${cacheKey}`)
        tell('restoringFromCache')
        handOver(structuredClone(cached))
        message.success({ key, content: t('fileList.openedFromCache') })
        return
      }

      tell('fetchingCloudFile')
      const path = `${pathOf('spaces', spaceId, 'files', fileId)}/download`
      const { content, url } = await platformFetch<DownloadReply>(path, { token })
      let stored: ProgramDocument | null | undefined = content
      if (!stored && url) {
        tell('downloadingCloudFile')
        stored = await cloudAPI.loadFromUrl(url)
      }
      if (!stored) throw new Error(t('fileList.loadFailedShort'))

      tell('parsingAndCaching')
      // It was written by another program, perhaps a later or a broken one.
      const { document, warning } = readProgram(stored)
      const program = await resolveCloudRefsInProgram(document, token)
      const missing = new Set(listCloudReferences(program).map(({ path }) => path)).size
      // The next opening tries again to bring what is missing.
      if (missing === 0) cache.current.set(cacheKey, structuredClone(program))
      for (const oldest of cache.current.keys()) {
        if (cache.current.size > CACHED_PROGRAMS) cache.current.delete(oldest)
      }
      console.log(`[cloud-open] Program缓存写入: ${cacheKey}, 当前缓存数=${cache.current.size}`)
      handOver(program)
      message.success({ key, content: t('fileList.loadedFromCloud') })
      if (warning) message.warning(warning)
      if (missing > 0)
        message.warning({ content: t('fileList.mediaMissing', { count: missing }), duration: 8 })
    } catch (error) {
      if (hasTakenLock && token) await releaseCloudFileLock(spaceId, fileId, token)
      if (error instanceof GivenUp) {
        message.destroy(key)
      } else if (error instanceof CloudFileLockedError) {
        message.destroy(key)
        ask({
          title: t('fileList.fileBeingEdited'),
          content: describeLock(error.lock, t),
          okText: t('gotIt'),
          okCancel: false,
        })
      } else {
        const { message: text } = error as Partial<Error>
        message.error({ key, content: text || t('fileList.loadFailedShort') })
      }
    } finally {
      clearTimeout(slowTimer)
      setOpeningId((current) => (current === fileId ? null : current))
    }
  }
  return { openInEditor, openingId }
}
