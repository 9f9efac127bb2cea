import type { RequestFailure } from '../platform/failures'
import type { Refused, Said, Sentence } from '../say'

export type UploadFileType = 'image' | 'video' | 'other' | 'qz'

/** A file for which the platform has reserved a place in a space. */
export interface UploadRequest {
  /** becomes the task's id */
  readonly uploadId: string
  readonly spaceId: string
  readonly fileId: string
  readonly fileName: string
  readonly fileType: UploadFileType
  readonly version: number
  readonly storagePath: string
  readonly size: number
  /** a credential, like `token`: never log it */
  readonly signedUrl: string
  readonly token: string
  readonly resumableEndpoint?: string
  /** the file's bytes, or the path of a file on disk */
  readonly data: Uint8Array | string
  readonly contentType?: string
  readonly comment?: string
  readonly portableSize?: number
}

/** Why an upload has ended or is held up. Code judges by it; the text beside it is for people. */
export type UploadFailure =
  | RequestFailure
  /** by its user */
  | 'cancelled'
  /** the file on this computer isn't there any more, or can't be read */
  | 'source-lost'

export interface UploadResult extends Partial<Refused> {
  readonly ok: boolean
  readonly taskId: string
  readonly uploadedBytes: number
  /** absent when nobody knows */
  readonly code?: UploadFailure
  readonly debug: readonly string[]
}

type UploadStatus = 'queued' | 'uploading' | 'retrying' | 'confirming' | 'done' | 'error'

/** An upload as windows see it: without its credentials and its source. */
export interface UploadTaskSnapshot {
  readonly taskId: string
  readonly uploadId: string
  readonly spaceId: string
  readonly fileId: string
  readonly fileName: string
  readonly fileType: UploadFileType
  readonly version: number
  readonly storagePath: string
  readonly size: number
  readonly uploadedBytes: number
  /** percent */
  readonly progress: number
  readonly status: UploadStatus
  readonly retryCount: number
  /** ms since 1970 */
  readonly createdAt: number
  readonly updatedAt: number
  readonly resumableEndpoint?: string
  readonly portableSize?: number
  readonly debug: readonly string[]
  readonly errorMessage?: string
  /** absent where it is in the words of somebody else */
  readonly errorSaid?: Sentence
  readonly errorCode?: UploadFailure
}

/** With what the user is told. */
export interface UploadProgress extends UploadTaskSnapshot, Said {
  readonly transferredBytes: number
  readonly totalBytes: number
}
