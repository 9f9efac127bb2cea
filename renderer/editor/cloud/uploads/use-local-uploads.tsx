/*
 * Gives the list of unfinished uploads its actions, for one row or for all failed ones. A change
 * goes to the queue first and reaches the shown rows only after the queue has agreed, so a refused
 * retry leaves its row as it was. The rows belong to the caller: they come in as `rows` and are
 * changed through `dropRows` and `changeRow`. The queue is addressed by `taskId`, the rows by
 * `id`, and the two needn't be equal.
 */
import { InfoCircleFilled } from '@ant-design/icons'
import { App } from 'antd'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { cloudAPI } from '../../../system/cloud'
import { useQuestion } from '../../../ui/use-question'
import { useErrorDialog } from '../use-error-dialog'
import styles from './LocalUploadCells.module.css'
import { buildUploadDebugText, type LocalUploadRecord } from './local-upload'
import {
  getUploadCancelActionLabel,
  getUploadRemovalDescription,
  getUploadRemovalSuccessMessage,
} from './status-texts'
import type { useFileUploads } from './use-file-uploads'

type Uploads = Pick<ReturnType<typeof useFileUploads>, 'rows' | 'dropRows' | 'changeRow'>

/**
 * `changeRow` spreads this over the old row, so the undefined entries are needed to wipe the
 * earlier error and its debug lines.
 */
const REQUEUED = { uploadState: 'queued', errorMessage: undefined, debug: undefined, retryCount: 0 } as const

/** What can be done with uploads that are still on this device: one by one, or with all that have failed. */
export function useLocalUploads({ rows, dropRows, changeRow }: Uploads) {
  const { t } = useTranslation('common')
  const { message } = App.useApp()
  const ask = useQuestion()
  const showErrorDialog = useErrorDialog()
  const [isRetryingAll, setRetryingAll] = useState(false)
  // Worked out anew at each render. The functions below keep the list of the render they were made
  // in, so a file that fails while a question is open isn't drawn in.
  const failed = [...rows.values()].filter(({ uploadState }) => uploadState === 'failed')

  const remove = ({ id, taskId, name, uploadState }: LocalUploadRecord) => {
    const action = getUploadCancelActionLabel(uploadState)
    ask({
      title: action,
      content: t('fileList.confirmProcessUpload', {
        fileName: name,
        description: getUploadRemovalDescription(uploadState),
      }),
      okText: action,
      okButtonProps: { danger: true },
      cancelText: t('back'),
      onOk: async () => {
        try {
          await cloudAPI.removeUploadTask(taskId)
          // For a file still waiting to be read, this also takes its id out of `unread`, and
          // `sendFile` then ends as cancelled.
          dropRows(id)
          message.success(getUploadRemovalSuccessMessage(uploadState))
        } catch (error) {
          message.error((error as Partial<Error>).message || t('fileList.actionFailed', { action }))
        }
      },
    })
  }

  const retry = async ({ id, taskId }: LocalUploadRecord) => {
    try {
      // A plain false from the queue is made an error, so that it gets the same kind of notice as
      // a rejected call.
      if (!(await cloudAPI.retryUploadTask(taskId))) throw new Error(t('fileList.retryUploadFailed'))
      changeRow(id, REQUEUED)
      message.success(t('fileList.requeuedUpload'))
    } catch (error) {
      message.error((error as Partial<Error>).message || t('fileList.retryUploadFailed'))
    }
  }

  const retryAll = async () => {
    if (failed.length === 0) return
    const key = 'retry-failed-uploads'
    setRetryingAll(true)
    message.open({
      type: 'loading',
      key,
      content: t('fileList.retryingFailedTasks', { count: failed.length }),
      duration: 0,
    })
    // `allSettled`, because one rejected call mustn't hide the answers to the others. The answers
    // keep the order of `failed`, which the lookups by index below rely on.
    const answers = await Promise.allSettled(failed.map(({ taskId }) => cloudAPI.retryUploadTask(taskId)))
    const requeued = failed.filter((_row, index) => {
      const answer = answers[index]
      return answer.status === 'fulfilled' && answer.value
    })
    for (const { id } of requeued) changeRow(id, REQUEUED)
    const refused = failed.flatMap((row, index) => {
      if (requeued.includes(row)) return []
      const answer = answers[index]
      // False when the queue answered but didn't requeue; then the row's own error serves as the
      // reason, or else the general text. With the answers true, false and a rejection, one row is
      // requeued and two are refused, the first of those with its old error.
      const reason =
        answer.status === 'rejected' && ((answer.reason as Error).message ?? String(answer.reason))
      return { ...row, reason: reason || row.errorMessage || t('fileList.retryUploadFailed') }
    })
    ask({
      width: 680,
      title: t('fileList.batchRetryResult'),
      icon: <InfoCircleFilled aria-hidden style={{ color: 'var(--qz-blue)' }} />,
      content: (
        <div className={styles.results}>
          {requeued.length > 0 && <h4>{t('fileList.requeuedTitle')}</h4>}
          {requeued.map(({ id, name }) => (
            <div key={id}>{name}</div>
          ))}
          {refused.length > 0 && <h4>{t('fileList.retryFailedBatchTitle')}</h4>}
          {refused.map(({ id, name, reason }) => (
            <div key={id}>
              {name}
              <div className={styles.dim}>{reason}</div>
            </div>
          ))}
        </div>
      ),
      okText: t('gotIt'),
      okCancel: false,
    })
    // The question above isn't awaited, so this replaces the endless loading notice at once, by
    // way of the same key.
    if (refused.length === 0) {
      message.success({ key, content: t('fileList.requeuedCount', { count: requeued.length }) })
    } else if (requeued.length > 0) {
      const counts = { success: requeued.length, failed: refused.length }
      message.warning({ key, content: t('fileList.requeuedPartial', counts) })
    } else {
      message.error({ key, content: t('fileList.retryAllFailed') })
    }
    setRetryingAll(false)
  }

  const clearFailed = () => {
    if (failed.length === 0) return
    ask({
      title: t('fileList.clearFailedTitle'),
      content: t('uploads.clearFailedContent', { count: failed.length }),
      okText: t('fileList.clearFailedTitle'),
      okButtonProps: { danger: true },
      cancelText: t('cancel'),
      onOk: async () => {
        try {
          await Promise.all(failed.map(({ taskId }) => cloudAPI.removeUploadTask(taskId)))
          dropRows(...failed.map(({ id }) => id))
          message.success(t('fileList.failedTasksCleared', { count: failed.length }))
        } catch (error) {
          message.error((error as Partial<Error>).message || t('fileList.clearFailedError'))
        }
      },
    })
  }

  const copyDetails = async (row: LocalUploadRecord) => {
    // Made before the try, because the catch shows the same text for copying by hand.
    const text = buildUploadDebugText(row, t)
    try {
      await navigator.clipboard.writeText(text)
      message.success(t('fileList.errorDetailsCopied'))
    } catch {
      showErrorDialog(t('fileList.copyFailedManual'), text)
    }
  }

  return { failed, isRetryingAll, remove, retry, retryAll, clearFailed, copyDetails }
}

export type LocalUploads = ReturnType<typeof useLocalUploads>
