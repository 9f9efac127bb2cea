import { App } from 'antd'
import { useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { listCloudReferences } from '../../../../bridge/cloud-references'
import { failureCodeOf } from '../../../../bridge/platform/ask'
import { type CloudFile, files as cloudFiles } from '../../../../bridge/platform/files'
import type { CloudFileSession, ProgramDocument } from '../../../../bridge/records'
import type { Said } from '../../../../bridge/say'
import { askWithToken, requireToken } from '../../../cloud/ask-platform'
import { useAuthStore } from '../../../cloud/auth'
import { findOpenCloudFile, useCloudFileStore } from '../../../cloud/cloud-file'
import {
  acquireCloudFileLock,
  CloudFileLockedError,
  type GrantedLock,
  releaseCloudFileLock,
} from '../../../cloud/file-lock'
import { cloudAPI } from '../../../system/cloud'
import { putIntoWords } from '../../../texts/from-main'
import { useQuestion } from '../../../ui/use-question'
import { describeLock } from '../files/describe-lock'
import { resolveCloudRefsInProgram } from './resolve-cloud-refs'

const SLOW_AFTER_MS = 5000
const CACHED_PROGRAMS = 3

/** Takes a programme from a space into the editor; false when nobody waits for it any more. */
export type OpenInEditor = (program: ProgramDocument, cloudFile: CloudFileSession) => boolean

/** Without a version the newest one is fetched, whatever was opened before. */
type WantedFile = Pick<CloudFile, 'id' | 'name'> &
  Partial<Pick<CloudFile, 'current_version' | 'current_version_id'>>

class GivenUp extends Error {}

type NoticeKey =
  | 'preparingOpen'
  | 'openingCloudFile'
  | 'acquiringLock'
  | 'restoringFromCache'
  | 'fetchingCloudFile'
  | 'downloadingCloudFile'
  | 'parsingAndCaching'

type Tell = (step: NoticeKey) => void

interface LoadedProgram {
  readonly program: ProgramDocument
  /** the one that came, which may be newer than the one in the list */
  readonly version: number
  readonly lineage?: readonly string[]
  readonly isFromCache: boolean
  /** what the operator should know of a programme that was mended */
  readonly warning?: Said
  /** how many of its media could not be brought */
  readonly missing: number
}

/** Opening programmes of a space: under its edit lock, with all media, and with a notice for every step. */
export function useOpenInEditor(spaceId: string, onOpenInEditor: OpenInEditor) {
  const { t } = useTranslation('common')
  const { message } = App.useApp()
  const ask = useQuestion()
  const [openingId, setOpeningId] = useState<string | null>(null)
  /** the programmes opened last, ready to be shown again */
  const cache = useRef(new Map<string, Pick<LoadedProgram, 'program' | 'version' | 'lineage'>>())

  const load = async (file: WantedFile, token: string, tell: Tell): Promise<LoadedProgram> => {
    const cacheKey = `${file.id}:${file.current_version}`
    const known = cache.current.get(cacheKey)
    // After a restore, other words have the same number.
    const cached = file.current_version && known?.lineage?.[0] === file.current_version_id ? known : undefined
    if (cached) {
      console.log(`[cloud-open] Program缓存命中: ${cacheKey}`)
      tell('restoringFromCache')
      return { ...structuredClone(cached), isFromCache: true, missing: 0 }
    }

    tell('fetchingCloudFile')
    const place = { spaceId, fileId: file.id }
    const { version, lineage, content, url } = await askWithToken(token, cloudFiles.download, place)
    let stored: object | null | undefined = content
    if (!stored && url) {
      tell('downloadingCloudFile')
      stored = await cloudAPI.loadFromUrl(url)
    }
    if (!stored) throw new Error(t('fileList.loadFailedShort'))

    tell('parsingAndCaching')
    // It was written by another program, perhaps a later or a broken one.
    const { document, warning } = await files.checkProgram(stored)
    const program = await resolveCloudRefsInProgram(document, token)
    const missing = new Set(listCloudReferences(program).map(({ path }) => path)).size
    // The next opening tries again to bring what is missing.
    if (missing === 0) cache.current.set(cacheKey, structuredClone({ program, version, lineage }))
    for (const oldest of cache.current.keys()) {
      if (cache.current.size > CACHED_PROGRAMS) cache.current.delete(oldest)
    }
    console.log(`[cloud-open] Program缓存写入: ${cacheKey}, 当前缓存数=${cache.current.size}`)
    return { program, version, lineage, isFromCache: false, warning, missing }
  }

  /** The editor gets the programme and its edit lock, or neither. */
  const open = async (file: WantedFile, tell: Tell): Promise<LoadedProgram> => {
    const fileId = file.id
    const token = await requireToken()
    const opened = findOpenCloudFile(spaceId, fileId)
    // Somebody else may have had it while this computer slept.
    const isHeld = opened !== null && useCloudFileStore.getState().lockFailure === null
    if (!isHeld) tell('acquiringLock')
    const deviceName = useAuthStore.getState().deviceName ?? undefined
    const { lock, fileName = file.name }: GrantedLock = isHeld
      ? { lock: opened.lock }
      : await acquireCloudFileLock(spaceId, fileId, token, deviceName)
    try {
      const loaded = await load(file, token, tell)
      const { program, version, lineage } = loaded
      const versionId = lineage?.[0]
      const cloudFile = { spaceId, fileId, fileName, version, versionId, lineage, lock }
      const isTaken = onOpenInEditor(program, cloudFile)
      if (!isTaken) throw new GivenUp()
      workingCopy.tellMissingMedia(program)
      return loaded
    } catch (error) {
      if (!isHeld) await releaseCloudFileLock(spaceId, fileId, token)
      throw error
    }
  }

  const openInEditor = async (file: WantedFile) => {
    const key = `cloud-open-${file.id}`
    let isSlow = false
    const tell: Tell = (step) =>
      message.open({
        key,
        type: 'loading',
        duration: 0,
        content: t(`fileList.${step}`) + (isSlow ? t('fileList.largeFileHint') : ''),
      })

    console.log(`[cloud-open] Program打开请求: ${file.id}:${file.current_version}`)
    setOpeningId(file.id)
    tell('preparingOpen')
    const slowTimer = setTimeout(() => {
      isSlow = true
      tell('openingCloudFile')
    }, SLOW_AFTER_MS)
    try {
      const { isFromCache, warning, missing } = await open(file, tell)
      message.success({ key, content: t(`fileList.${isFromCache ? 'openedFromCache' : 'loadedFromCloud'}`) })
      if (warning) message.warning(putIntoWords(warning))
      if (missing > 0)
        message.warning({ content: t('fileList.mediaMissing', { count: missing }), duration: 8 })
    } catch (error) {
      if (error instanceof GivenUp) {
        message.destroy(key)
      } else if (error instanceof CloudFileLockedError) {
        message.destroy(key)
        ask({
          title: t('fileList.fileBeingEdited'),
          // A computer that was left on at home keeps its file, and the service begins at ten.
          content: t('fileList.lockedDownload', { lock: describeLock(error.lock, t) }),
          okText: t('gotIt'),
          okCancel: false,
        })
      } else {
        const isViewer = failureCodeOf(error) === 'no-right'
        const text = isViewer ? t('fileList.viewersDownload') : putIntoWords(error as Error)
        message.error({ key, content: text || t('fileList.loadFailedShort') })
      }
    } finally {
      clearTimeout(slowTimer)
      setOpeningId((current) => (current === file.id ? null : current))
    }
  }
  return { openInEditor, openingId }
}
