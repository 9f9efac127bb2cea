import { App } from 'antd'
import { useCallback, useEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { files } from '../../../../bridge/platform/files'
import type { UploadFileType } from '../../../../bridge/records'
import { askWithToken, requireToken } from '../../../cloud/ask-platform'
import { useAuthStore } from '../../../cloud/auth'
import { platformAddress } from '../../../cloud/platform-address'
import { cloudAPI } from '../../../system/cloud'
import { getPathForFile } from '../../../system/given-file'
import { type ErrorDialogAction, useErrorDialog } from '../use-error-dialog'
import {
  buildUserFacingUploadErrorText,
  getFriendlyUploadErrorMessage,
  getUploadErrorAction,
  problemOf,
  UploadError,
  type UploadProblem,
} from './error-texts'
import { type LocalUploadRecord, progressToLocalUploadRecord, taskToLocalUploadRecord } from './local-upload'

/**
 * Smaller files are copied before they are sent, so that the memory stick they came from may go. Larger ones are read
 * where they lie: nobody has room for them twice.
 */
const READ_IN_PLACE_FROM = 64 * 1024 * 1024

type Rows = ReadonlyMap<string, LocalUploadRecord>

/** A folder that is dropped on the button looks like a file until somebody reads it. */
const isReadable = (file: File) =>
  file
    .slice(0, 1)
    .arrayBuffer()
    .then(
      () => true,
      () => false,
    )

function uploadTypeOf({ name, type }: File): UploadFileType {
  if (name.endsWith('.qz')) return 'qz'
  const kind = type.split('/')[0]
  return kind === 'image' || kind === 'video' ? kind : 'other'
}

/** Files are read and handed over one after the other: a hundred photos at once would hold up the window. */
let lastHandOver: Promise<unknown> = Promise.resolve()

/** Answers when the queue has everything it needs, or has refused it. */
function untilQueued(taskId: string, upload: Promise<unknown>): Promise<void> {
  return new Promise((resolve) => {
    const finish = () => {
      unsubscribe()
      resolve()
    }
    const unsubscribe = cloudAPI.onUploadProgress((progress) => progress.taskId === taskId && finish())
    upload.then(finish, finish)
  })
}

/** Uploads of picked files into a space, and this device's unfinished ones as rows by file id. */
export function useFileUploads(spaceId: string, loadFiles: () => Promise<unknown>) {
  const { t } = useTranslation('common')
  const { message } = App.useApp()
  const showErrorDialog = useErrorDialog()
  const [rows, setRows] = useState<Rows>(new Map())
  /** files that nobody has read yet; removing their rows is enough to cancel them */
  const unread = useRef(new Set<string>())
  const isShown = useRef(false)

  const putRow = useCallback((row: LocalUploadRecord) => {
    setRows((shown) => new Map(shown).set(row.id, row))
  }, [])
  const dropRows = useCallback((...fileIds: readonly string[]) => {
    for (const id of fileIds) unread.current.delete(id)
    setRows((shown) => new Map([...shown].filter(([id]) => !fileIds.includes(id))))
  }, [])
  /** A row that the user has removed meanwhile stays away. */
  const changeRow = useCallback((id: string, change: Partial<LocalUploadRecord>) => {
    setRows((shown) => {
      const row = shown.get(id)
      return row ? new Map(shown).set(id, { ...row, ...change }) : shown
    })
  }, [])

  useEffect(() => {
    isShown.current = true
    cloudAPI.getUploadTasks().then(
      (tasks) => {
        if (!isShown.current) return
        const own = tasks.filter((task) => task.spaceId === spaceId).map(taskToLocalUploadRecord)
        setRows(new Map(own.map((row) => [row.id, row])))
      },
      () => {},
    )
    const unsubscribe = cloudAPI.onUploadProgress((progress) => {
      if (progress.spaceId !== spaceId) return
      if (progress.status === 'done') {
        dropRows(progress.fileId)
        loadFiles()
      } else {
        putRow(progressToLocalUploadRecord(progress))
      }
    })
    return () => {
      isShown.current = false
      unsubscribe()
    }
  }, [spaceId, loadFiles, putRow, dropRows])

  /** Its content, or where it lies. */
  async function readFile(file: File): Promise<Uint8Array | string> {
    const path = file.size >= READ_IN_PLACE_FROM ? await getPathForFile(file) : null
    if (path) return path
    const data = new Uint8Array(await file.arrayBuffer())
    if (data.length === file.size) return data
    throw new Error(t('fileList.readFileFailed', { expected: file.size, actual: data.length }))
  }

  /** `onQueued` tells that the upload stays in the queue, should it fail from here on. */
  async function uploadBinaryFile(
    file: File,
    token: string,
    fileType: UploadFileType,
    onQueued: () => void,
  ): Promise<void> {
    const { name, size } = file
    const place = await askWithToken(token, files.reserve, { spaceId }, { name, type: fileType, size })
    const { fileId, version } = place
    putRow({
      localOnly: true,
      id: fileId,
      taskId: fileId,
      name,
      type: fileType,
      current_version: version,
      size_bytes: size,
      created_by: '',
      updated_at: new Date().toISOString(),
      uploadState: 'queued',
      uploadProgress: 0,
      uploadedBytes: 0,
      targetBytes: size,
      retryCount: 0,
    })
    unread.current.add(fileId)
    const handOver = lastHandOver.then(async () => {
      if (!unread.current.delete(fileId)) throw new UploadError('', 'cancelled')
      const data = await readFile(file).catch((error) => {
        dropRows(fileId)
        throw error
      })
      onQueued()
      const upload = cloudAPI.uploadToSignedUrl({
        uploadId: fileId,
        spaceId,
        fileName: name,
        fileType,
        size,
        data,
        contentType: file.type || 'application/octet-stream',
        fileId,
        version,
        storagePath: place.storagePath,
        signedUrl: place.signedUrl,
        token: place.token,
        resumableEndpoint: place.resumableEndpoint,
      })
      await untilQueued(fileId, upload)
      return { upload }
    })
    lastHandOver = handOver.catch(() => {})
    const { ok, error, code, debug } = await (await handOver).upload
    if (!ok) throw new UploadError([error || t('fileList.uploadFailed'), ...debug].join('\n'), code)
    dropRows(fileId)
  }

  /** A programme goes as its text; its media are placed in the space one by one. */
  async function uploadSlimQzFile(file: File, token: string): Promise<void> {
    const { name } = file
    const tell = (content: string) => message.open({ type: 'loading', key: QZ_NOTICE, content, duration: 0 })
    tell(t('fileList.parsingOptimizing', { fileName: name }))
    const program = await cloudAPI.loadFromBuffer(new Uint8Array(await file.arrayBuffer()), name)
    if (!program) throw new Error(t('fileList.parseQzFailed'))
    const prepared = await cloudAPI.prepareCloudProgram(program, {
      cloudRefs: { enabled: true, spaceId, authToken: token, platformUrl: platformAddress() },
    })
    if (!prepared || 'error' in prepared) {
      const detail = prepared?.error || t('unknownError')
      throw new UploadError(t('fileList.convertQzFailed', { detail }), prepared?.code)
    }

    tell(t('fileList.uploadingOptimized', { fileName: name }))
    const { content, meta, refs, size, portableSize } = prepared
    const wanted = { name, type: 'qz', size, portableSize } as const
    const { fileId, version } = await askWithToken(token, files.reserve, { spaceId }, wanted)
    const written = { version, content, meta, refs, size, portableSize }
    await askWithToken(token, files.addVersion, { spaceId, fileId }, written)
    await loadFiles()
    message.success({ key: QZ_NOTICE, content: t('fileList.uploaded', { fileName: name }) })
  }

  function buildErrorActions(problem: UploadProblem): ErrorDialogAction[] {
    const key = getUploadErrorAction(problem)
    if (key === 'reauth') {
      const signInAnew = () => {
        useAuthStore.getState().setSigningInAnew(true)
        message.info(t('auth.pleaseReLoginRetry'))
      }
      return [{ key, label: t('auth.reLogin'), type: 'primary', onClick: signInAnew }]
    }
    if (key === 'refresh-list') {
      const refresh = async () => {
        await loadFiles()
        message.success(t('fileList.listRefreshed'))
      }
      return [{ key, label: t('fileList.refreshList'), onClick: refresh }]
    }
    return []
  }

  async function upload(file: File): Promise<void> {
    const fileType = uploadTypeOf(file)
    let isQueued = false
    try {
      const token = await requireToken()
      if (!(await isReadable(file))) {
        message.error(t('fileList.unreadable', { fileName: file.name }))
        return
      }
      if (fileType === 'qz') return await uploadSlimQzFile(file, token)
      await uploadBinaryFile(file, token, fileType, () => {
        isQueued = true
      })
      await loadFiles()
      message.success(t('fileList.uploaded', { fileName: file.name }))
    } catch (error) {
      if (fileType === 'qz') message.destroy(QZ_NOTICE)
      const problem = problemOf(error)
      // Whoever cancels an upload knows why it ended.
      if (problem.code === 'cancelled') return
      if (!isShown.current) {
        // Back in the editor the service may be on, and a dialog would take the keys from it.
        message.error(getFriendlyUploadErrorMessage(problem) ?? t('fileList.uploadFailed'))
        return
      }
      showErrorDialog(
        t(fileType === 'qz' ? 'fileList.qzUploadFailed' : 'fileList.uploadFailed'),
        buildUserFacingUploadErrorText(problem, isQueued),
        { actions: buildErrorActions(problem) },
      )
    }
  }

  return { rows, dropRows, changeRow, upload }
}

const QZ_NOTICE = 'qz-slim-upload'
