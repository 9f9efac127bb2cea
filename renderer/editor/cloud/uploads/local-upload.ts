/*
 * Turns what the upload queue reports into rows that can stand among the files of a space, and
 * into text for diagnosis. A snapshot and a running progress report end in the same record, the
 * second by way of the first. The diagnostic lines are sorted into titled sections, which serve
 * both the details on the screen and the text for copying.
 */
import type { TFunction } from 'i18next'
import type {
  UploadFailure,
  UploadFileType,
  UploadProgress,
  UploadTaskSnapshot,
} from '../../../../bridge/records'
import { says } from '../../../../bridge/say'
import { putIntoWords } from '../../../texts/from-main'
import { getFriendlyUploadErrorMessage } from './error-texts'
import { normalizeUploadState } from './status-texts'

/** An upload of this device as a row among the files of its space. */
export interface LocalUploadRecord {
  /**
   * The mark by which isLocalUploadRecord tells these rows from others.
   */
  readonly localOnly: true
  /**
   * The file's id, while taskId is that of the task in the queue.
   */
  readonly id: string
  readonly taskId: string
  readonly name: string
  readonly type: UploadFileType
  readonly current_version: number
  readonly size_bytes: number
  readonly created_by: ''
  readonly updated_at: string
  /**
   * Already normalized by normalizeUploadState, so compare it with those names and not with the
   * queue's raw status.
   */
  readonly uploadState: string
  readonly uploadProgress: number
  readonly uploadedBytes: number
  readonly targetBytes: number
  readonly retryCount: number
  readonly errorMessage?: string
  readonly errorCode?: UploadFailure
  readonly debug?: readonly string[]
}

/**
 * Checks the value and not just the key, so a record with localOnly set to false doesn't pass.
 */
export const isLocalUploadRecord = (record: object): record is LocalUploadRecord =>
  'localOnly' in record && record.localOnly === true

/**
 * updatedAt has to be a valid time, as toISOString throws on an invalid date. The task's size
 * serves both as the file's size and as the target.
 */
export const taskToLocalUploadRecord = (task: UploadTaskSnapshot): LocalUploadRecord => ({
  localOnly: true,
  id: task.fileId,
  taskId: task.taskId,
  name: task.fileName,
  type: task.fileType,
  current_version: task.version,
  size_bytes: task.size,
  created_by: '',
  updated_at: new Date(task.updatedAt).toISOString(),
  uploadState: normalizeUploadState(task.status),
  uploadProgress: task.progress,
  uploadedBytes: task.uploadedBytes,
  targetBytes: task.size,
  retryCount: task.retryCount,
  errorMessage: task.errorMessage && putIntoWords({ message: task.errorMessage, said: task.errorSaid }),
  errorCode: task.errorCode,
  debug: task.debug,
})

/**
 * The byte counts of the report replace those of the snapshot. An error already in the row wins
 * over the report's message, which only fills the gap.
 */
export function progressToLocalUploadRecord(progress: UploadProgress): LocalUploadRecord {
  const row = taskToLocalUploadRecord(progress)
  // While all goes well the queue's message says no more than the tag.
  const news = says(progress, 'uploading') ? undefined : progress.message
  return {
    ...row,
    size_bytes: progress.totalBytes,
    uploadedBytes: progress.transferredBytes,
    targetBytes: progress.totalBytes,
    errorMessage: row.errorMessage ?? news,
  }
}

interface UploadDebugSection {
  readonly title: string
  readonly lines: readonly string[]
}

/**
 * The order counts twice: a line goes to the first section with a fitting prefix, and the sections
 * are shown in this order.
 */
const sections = [
  { titleKey: 'fileList.debugErrorContext', prefixes: ['error=', 'status='] },
  { titleKey: 'fileList.debugCloudStorage', prefixes: ['storagePath=', 'uploadUrl='] },
  { titleKey: 'fileList.debugLocalSource', prefixes: ['sourcePath=', 'contentType='] },
  { titleKey: 'fileList.debugRetryLog', prefixes: ['manualRetry=', 'refreshSignedUpload='] },
  { titleKey: 'fileList.debugOther', prefixes: [''] },
] as const

type Translate = TFunction<'common'>

/** The queue's diagnostic lines by what they are about. */
export function buildUploadDebugSections(
  { debug = [] }: Pick<LocalUploadRecord, 'debug'>,
  t: Translate,
): readonly UploadDebugSection[] {
  // Returns the very object from sections, so the comparison by identity below puts a line into
  // one section at most. A line 'status=500' goes to the first section.
  const sectionOf = (line: string) =>
    sections.find(({ prefixes }) => prefixes.some((prefix) => line.startsWith(prefix)))
  // Lines keep the queue's order within their section, and a section without lines is dropped,
  // title and all.
  return sections
    .map((section) => ({
      title: t(section.titleKey),
      lines: debug.filter((line) => sectionOf(line) === section),
    }))
    .filter(({ lines }) => lines.length > 0)
}

/** Everything that is known about an upload, for whoever helps from afar. */
export function buildUploadDebugText(record: LocalUploadRecord, t: Translate): string {
  // The friendly text gets a line of its own only when it differs from the original; without an
  // error message both lines are left out. The sections follow, each under its translated title in
  // square brackets.
  const { name, taskId, uploadState, retryCount, errorMessage, errorCode } = record
  const friendly = getFriendlyUploadErrorMessage({ text: errorMessage, code: errorCode })
  return [
    `fileName=${name}`,
    `taskId=${taskId}`,
    `uploadState=${uploadState}`,
    `retryCount=${retryCount}`,
    ...(errorMessage && friendly !== errorMessage ? [`friendlyErrorMessage=${friendly}`] : []),
    ...(errorMessage ? [`errorMessage=${errorMessage}`] : []),
    ...buildUploadDebugSections(record, t).flatMap(({ title, lines }) => [`[${title}]`, ...lines]),
  ].join('\n')
}
