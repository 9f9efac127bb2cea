/*
 * Takes a picked file all the way to its final notice. `upload` gets a token, checks that the file
 * can be read, then sends a programme as text or hands another file to the queue, and reloads the
 * list at the end. Errors from these steps meet in one catch, which stays silent, shows a short
 * message or opens a dialog with actions. The rows come from `useUploadRows`; its `unread` and
 * `putRow` go on to `sendFile` and are not given to the caller.
 */
import { App } from 'antd'
import { useEffect, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import type { UploadFileType } from '../../../../bridge/records'
import { requireToken } from '../../../cloud/ask-platform'
import { useAuthStore } from '../../../cloud/auth'
import { type ErrorDialogAction, useErrorDialog } from '../use-error-dialog'
import {
  buildUserFacingUploadErrorText,
  getFriendlyUploadErrorMessage,
  getUploadErrorAction,
  problemOf,
  type UploadProblem,
} from './error-texts'
import { sendFile, sendProgramme } from './send-file'
import { useUploadRows } from './use-upload-rows'

/** A folder that is dropped on the button looks like a file until somebody reads it. */
const isReadable = (file: File) =>
  file
    .slice(0, 1)
    .arrayBuffer()
    .then(
      () => true,
      () => false,
    )

/**
 * The ending counts before the MIME type. 'image/png' gives 'image'; 'audio/mpeg' and an empty
 * type give 'other'.
 */
function uploadTypeOf({ name, type }: File): UploadFileType {
  if (name.endsWith('.qz')) return 'qz'
  const kind = type.split('/')[0]
  return kind === 'image' || kind === 'video' ? kind : 'other'
}

const QZ_NOTICE = 'qz-slim-upload'

/** Uploads of picked files into a space, each with its notices, beside this device's unfinished ones. */
export function useFileUploads(spaceId: string, loadFiles: () => Promise<unknown>) {
  const { t } = useTranslation('common')
  const { message } = App.useApp()
  const showErrorDialog = useErrorDialog()
  const { rows, dropRows, changeRow, ...queue } = useUploadRows(spaceId, loadFiles)
  // A ref and not state: an upload that outlasts the component has to read the present value,
  // where state would still be that of the render it was started from.
  const isShown = useRef(false)
  useEffect(() => {
    isShown.current = true
    return () => {
      isShown.current = false
    }
  }, [])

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
    const { name } = file
    const fileType = uploadTypeOf(file)
    // Turns true once the file has been read, just before it is handed to the queue; from then on
    // the error text says that the task is kept.
    let isQueued = false
    try {
      const token = await requireToken()
      if (!(await isReadable(file))) {
        message.error(t('fileList.unreadable', { fileName: name }))
        return
      }
      const destination = { spaceId, token, t }
      if (fileType === 'qz') {
        // Duration 0 keeps the notice up until a later one with the same key replaces it, or the
        // catch destroys it.
        await sendProgramme(file, destination, (content) =>
          message.open({ type: 'loading', key: QZ_NOTICE, content, duration: 0 }),
        )
      } else {
        await sendFile(file, fileType, destination, { ...queue, dropRows }, () => {
          isQueued = true
        })
      }
      await loadFiles()
      const key = fileType === 'qz' ? QZ_NOTICE : undefined
      message.success({ key, content: t('fileList.uploaded', { fileName: name }) })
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
