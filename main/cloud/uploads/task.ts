import type { UploadRequest, UploadTaskSnapshot } from '../../../bridge/records'

/** One upload as the queue keeps it. */
export interface UploadTask extends UploadTaskSnapshot {
  /** empty when it was read back without: it gets new credentials before its next transfer */
  readonly signedUrl: string
  readonly token: string
  /** absolute */
  readonly sourcePath: string
  /** a copy of ours goes with the task; a file of the user's never does */
  readonly sourceKind: 'managed-cache' | 'external-file'
  readonly contentType: string
  readonly comment?: string
}

/** What a transfer has to know of its file. */
export type SentFile = Pick<
  UploadTask,
  | 'taskId'
  | 'fileName'
  | 'fileType'
  | 'size'
  | 'sourcePath'
  | 'contentType'
  | 'storagePath'
  | 'signedUrl'
  | 'token'
  | 'resumableEndpoint'
>

export type UploadSource = Pick<UploadTask, 'sourcePath' | 'sourceKind'>

export function newTask({ data: _data, ...request }: UploadRequest, source: UploadSource): UploadTask {
  const contentType = request.contentType || 'application/octet-stream'
  const now = Date.now()
  return {
    taskId: request.uploadId,
    ...request,
    ...source,
    contentType,
    uploadedBytes: 0,
    progress: 0,
    status: 'queued',
    retryCount: 0,
    createdAt: now,
    updatedAt: now,
    debug: [
      `storagePath=${request.storagePath}`,
      `contentType=${contentType}`,
      `sourcePath=${source.sourcePath}`,
    ],
  }
}

/** What windows get to see. */
export function toSnapshot(task: UploadTask): UploadTaskSnapshot {
  const {
    signedUrl: _signedUrl,
    token: _token,
    sourcePath: _sourcePath,
    sourceKind: _sourceKind,
    contentType: _contentType,
    comment: _comment,
    ...snapshot
  } = task
  return { ...snapshot, debug: [...task.debug] }
}

/** The same for a task before and after a restart, so that its transfer is found again. */
export const getTaskFingerprint = ({ taskId, size, fileName }: SentFile) =>
  `cloud-upload::${taskId}::${size}::${sanitizeFileName(fileName)}`

export const sanitizeFileName = (name: string) =>
  name.replace(/[<>:"/\\|?*\u0000-\u001f]/g, '-').trim() || 'upload.bin'

export const getBucketName = ({ fileType }: SentFile) => (fileType === 'qz' ? 'qz-files' : 'space-resources')
