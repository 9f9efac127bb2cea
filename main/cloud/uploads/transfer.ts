import { Agent as HttpAgent } from 'node:http'
import { Agent as HttpsAgent } from 'node:https'
import { DefaultHttpStack, Upload } from 'tus-js-client'
import { PlatformFailure } from '../../../bridge/platform/ask'
import { KnownFailure, say } from '../../../bridge/say'
import { openPieces } from './file-pieces'
import { getBucketName, getTaskFingerprint, type SentFile } from './task'
import type { JsonFileUrlStorage } from './url-storage'

const CHUNK_SIZE = 6 * 1024 * 1024
const INTERNAL_RETRY_DELAYS = [0, 1000, 3000, 5000, 10_000, 20_000]

/** The client hands over as much at a time as a connection takes; by default that would be crumbs of 16 KB. */
const connections = { keepAlive: true, writableHighWaterMark: 1024 * 1024 }
const agents = { http: new HttpAgent(connections), https: new HttpsAgent(connections) }

/** What a poor line needs for all that the system holds ready for it. */
const LONGEST_SILENCE_MS = 120_000

interface TransferEvents {
  /** where the upload lies on the server */
  onAddress(address: string | null): void
  onProgress(sent: number, total: number): void
}

export interface Transfer {
  /** Fails with the client's error, also after it was stopped. */
  readonly ended: Promise<void>
  /** Ends it here; with `forget` the server drops what it has, else the next transfer goes on from there. */
  stop(forget: boolean): void
}

/** Sends a file in pieces, from where an earlier transfer of it was cut off. */
export function startTransfer(
  task: SentFile,
  urlStorage: JsonFileUrlStorage,
  { onAddress, onProgress }: TransferEvents,
): Transfer {
  let end: { resolve(): void; reject(error: Error): void }
  const outcome = new Promise<void>((resolve, reject) => {
    end = { resolve, reject }
  })

  let silence: NodeJS.Timeout | undefined
  /** A storage that takes the bytes and never answers would hold the upload up for good. */
  const hear = () => {
    clearTimeout(silence)
    silence = setTimeout(() => {
      void upload.abort()
      end.reject(new PlatformFailure(say('server-unreachable'), 'no-answer'))
    }, LONGEST_SILENCE_MS)
  }
  const ended = outcome.finally(() => clearTimeout(silence))

  const endpoint = task.resumableEndpoint || deriveResumableEndpoint(task.signedUrl)
  const upload = new Upload(Buffer.from(task.sourcePath), {
    endpoint,
    httpStack: new DefaultHttpStack({ agent: endpoint.startsWith('https:') ? agents.https : agents.http }),
    fileReader: { openFile: (path) => openPieces(String(path)) },
    uploadSize: task.size,
    chunkSize: CHUNK_SIZE,
    retryDelays: INTERNAL_RETRY_DELAYS,
    uploadDataDuringCreation: true,
    removeFingerprintOnSuccess: true,
    urlStorage,
    fingerprint: async () => getTaskFingerprint(task),
    metadata: {
      bucketName: getBucketName(task),
      objectName: task.storagePath,
      contentType: task.contentType,
      cacheControl: '3600',
    },
    headers: { 'x-signature': task.token, 'x-upsert': 'false' },
    // The storage refuses every request without it, the resumed ones too.
    onBeforeRequest(request) {
      hear()
      request.setHeader('x-signature', task.token)
    },
    onUploadUrlAvailable: () => onAddress(upload.url),
    onProgress(sent, total) {
      hear()
      onProgress(sent, total)
    },
    onSuccess: () => end.resolve(),
    onError: (error) => end.reject(error),
  })

  let isStopped = false
  upload
    .findPreviousUploads()
    .then(([earlier]) => {
      if (isStopped) return
      if (earlier) upload.resumeFromPreviousUpload(earlier)
      upload.start()
    })
    .catch((error) => end.reject(error))

  return {
    ended,
    stop(forget) {
      isStopped = true
      // The storage may be out of reach for long; it drops what nobody comes back for.
      upload.abort(forget).catch(() => {})
      // After this the client calls nobody any more.
      end.reject(new KnownFailure(say('upload-cancelled')))
    },
  }
}

/** Beside the address for whole files, in the same storage. */
export function deriveResumableEndpoint(signedUrl: string): string {
  const { origin, pathname } = new URL(signedUrl)
  const at = pathname.indexOf('/storage/v1/')
  return `${origin}${at > 0 ? pathname.slice(0, at) : ''}/storage/v1/upload/resumable/sign`
}
