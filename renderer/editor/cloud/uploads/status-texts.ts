/*
 * Turns the state of an upload into words for lists, buttons and questions. The text functions
 * first pass the state through the same normalizing step, so a raw 'done' or 'error' from the
 * queue and the 'confirming' or 'failed' already kept in a row give the same words. A missing or
 * unknown state is no error: it falls to a default text. Words are looked up at each call, in the
 * language that is on by then.
 */
import type { UploadFailure } from '../../../../bridge/records'
import i18n from '../../../texts'
import { getFriendlyUploadErrorMessage } from './error-texts'

/** The queue's words for two states are not the ones that screens use. */
export function normalizeUploadState(status: string): string {
  if (status === 'done') return 'confirming'
  return status === 'error' ? 'failed' : status
}

export const normalizeUploadDisplayStatus = (status: string | undefined) =>
  status ? normalizeUploadState(status) : undefined

export function getUploadStatusLabel(status: string | undefined): string {
  const shown = normalizeUploadDisplayStatus(status)
  switch (shown) {
    case 'queued':
    case 'uploading':
    case 'retrying':
    case 'confirming':
      return i18n.t(`common:uploads.${shown}`)
    default:
      return i18n.t('common:uploads.failed')
  }
}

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
      return i18n.t('common:saveToCloud.confirmingCannotCancel')
    case 'retrying':
      // The queue says when it goes on.
      if (errorMessage) return errorMessage
      // A count of 0 still names the coming try: 0 gives number 1, and 2 gives number 3. Hence the
      // test for undefined and not for a falsy value.
      return retryCount === undefined
        ? i18n.t('common:uploads.interrupted')
        : i18n.t('common:uploads.nextRetry', { number: retryCount + 1 })
    case 'queued':
      return queuedText || i18n.t('common:uploads.inQueue')
    case 'uploading':
      return uploadingText || i18n.t('common:uploads.canBeCancelled')
    default:
      // Reached by 'failed', by no state at all and by states without a case of their own.
      return (
        getFriendlyUploadErrorMessage({ text: errorMessage, code: errorCode }) ||
        i18n.t('common:fileList.uploadFailed')
      )
  }
}

const cancelLabels = {
  uploading: 'uploads.cancelUpload',
  queued: 'uploads.cancelWaiting',
  retrying: 'uploads.cancelRetry',
  failed: 'uploads.deleteTask',
  confirming: 'uploads.confirming',
} as const

export function getUploadCancelActionLabel(status: string | undefined): string {
  // The cast claims more than is known: `shown` may be undefined or a state such as 'preparing',
  // which has no entry, and then `??` picks the plain 'cancel'.
  const shown = normalizeUploadDisplayStatus(status) as keyof typeof cancelLabels
  return i18n.t(`common:${cancelLabels[shown] ?? 'cancel'}`)
}

export const getUploadRemovalDescription = (status: string | undefined) =>
  i18n.t(
    normalizeUploadDisplayStatus(status) === 'uploading'
      ? 'common:uploads.uploadingRemoval'
      : 'common:uploads.removal',
  )

export function getUploadRemovalSuccessMessage(status: string | undefined): string {
  const shown = normalizeUploadDisplayStatus(status)
  if (shown === 'uploading') return i18n.t('common:uploads.uploadingRemoved')
  return i18n.t(shown === 'failed' ? 'common:uploads.failedRemoved' : 'common:uploads.removed')
}
