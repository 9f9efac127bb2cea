import type { UploadFailure } from '../../../../bridge/records'
import { getFriendlyUploadErrorMessage } from './error-texts'

/** The queue's words for two states are not the ones that screens use. */
export function normalizeUploadState(status: string): string {
  if (status === 'done') return 'confirming'
  return status === 'error' ? 'failed' : status
}

export const normalizeUploadDisplayStatus = (status: string | undefined) =>
  status ? normalizeUploadState(status) : undefined

const labels: Readonly<Record<string, string>> = {
  queued: '排队中',
  uploading: '上传中',
  retrying: '重试中',
  confirming: '确认中',
}

export const getUploadStatusLabel = (status: string | undefined) =>
  labels[normalizeUploadDisplayStatus(status) ?? ''] ?? '失败'

interface DescribedUpload {
  readonly status: string | undefined
  readonly errorMessage?: string
  readonly errorCode?: UploadFailure
  readonly retryCount?: number
  readonly queuedText?: string
  readonly uploadingText?: string
}

export function getUploadStatusDescription(upload: DescribedUpload): string {
  const { status, errorMessage, errorCode, retryCount, queuedText, uploadingText } = upload
  switch (normalizeUploadDisplayStatus(status)) {
    case 'confirming':
      return '正在确认版本信息，暂不可取消'
    case 'retrying':
      // The queue says when it goes on.
      if (errorMessage) return errorMessage
      return retryCount === undefined
        ? '上传中断，正在自动重试，可手动取消'
        : `上传中断，准备第 ${retryCount + 1} 次重试`
    case 'queued':
      return queuedText || '已加入上传队列，等待开始'
    case 'uploading':
      return uploadingText || '正在上传，可点击“取消上传”中断'
    default:
      return getFriendlyUploadErrorMessage({ text: errorMessage, code: errorCode }) || '上传失败'
  }
}

const cancelLabels: Readonly<Record<string, string>> = {
  uploading: '取消上传',
  queued: '取消排队',
  retrying: '取消重试',
  failed: '删除任务',
  confirming: '确认中',
}

export const getUploadCancelActionLabel = (status: string | undefined) =>
  cancelLabels[normalizeUploadDisplayStatus(status) ?? ''] ?? '取消'

/** Why an upload can't be cancelled now; undefined when it can. */
export function getUploadCancelBlockedMessage(status: string | undefined): string | undefined {
  if (status === 'preparing') return '正在准备上传，暂不可取消'
  return normalizeUploadDisplayStatus(status) === 'confirming' ? '正在确认版本信息，暂不可取消' : undefined
}

export const getUploadRemovalDescription = (status: string | undefined) =>
  normalizeUploadDisplayStatus(status) === 'uploading'
    ? '这会立即中断当前上传，并从本地上传队列中删除该任务。'
    : '这会直接从本地上传队列中删除该任务。'

export function getUploadRemovalSuccessMessage(status: string | undefined): string {
  const shown = normalizeUploadDisplayStatus(status)
  if (shown === 'uploading') return '已中断上传并删除任务'
  return shown === 'failed' ? '已删除失败任务' : '已取消上传任务'
}
