import { createHash } from 'node:crypto'
import { EventEmitter } from 'node:events'
import { mkdirSync, statSync } from 'node:fs'
import { type FileHandle, open, rename, rm } from 'node:fs/promises'
import { dirname } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { DownloadProgress } from '../../bridge/records'
import { explainFileError } from '../files/file-errors'
import { calculateFileHash } from '../files/file-hash'
import { openWebFile } from './web-request'

const MAX_CONCURRENT = 2
const RETRY_ATTEMPTS = 3

interface DownloadRequest {
  /** Whoever asks chooses it, and finds the download under it. */
  readonly id: string
  readonly url: string
  readonly destPath: string
  /** MD5 or SHA-256 in lower-case hexadecimal digits, told apart by its length */
  readonly expectedChecksum?: string
  readonly expectedSize?: number
}

export interface DownloadTask extends DownloadRequest {
  /** follows redirects, so that later attempts begin where the file really is */
  url: string
  status: DownloadProgress['status']
  /** percent */
  progress: number
  bytesDownloaded: number
  /** 0 while nobody has said */
  totalBytes: number
  error?: string
}

interface DownloadEvents {
  /** after every change of status and every received piece */
  progress: [progress: DownloadProgress]
  done: [id: string]
  error: [id: string, message: string]
}

/**
 * Fetches files two at a time, in the order they were asked for. A broken transfer goes on where it stopped, also in
 * a later run; its place is only taken by a whole and checked file.
 */
export class DownloadManager extends EventEmitter<DownloadEvents> {
  private readonly tasks = new Map<string, DownloadTask>()
  private readonly waiting = new Set<string>()
  /** By the file they write: two at a time would spoil it, and one that was cancelled still has to clear up. */
  private readonly running = new Map<string, AbortController>()

  constructor(
    private readonly retryDelayMs = 3000,
    private readonly idleTimeoutMs = 30_000,
  ) {
    super()
    this.setMaxListeners(0)
    // An emitter without a listener for errors throws them.
    this.on('error', () => {})
  }

  enqueue(request: DownloadRequest): string {
    const { id, expectedSize: totalBytes = 0 } = request
    this.tasks.set(id, { ...request, status: 'pending', progress: 0, bytesDownloaded: 0, totalBytes })
    this.waiting.add(id)
    this.processQueue()
    return id
  }

  /** Ends a download without a word to those who wait for it; one that is being checked already stays. */
  cancel(id: string): void {
    const task = this.tasks.get(id)
    if (task?.status === 'pending') {
      this.waiting.delete(id)
      this.report(task, 'cancelled')
    } else if (task?.status === 'downloading') {
      task.status = 'cancelled'
      this.running.get(task.destPath)?.abort()
    }
  }

  getTask = (id: string): DownloadTask | null => this.tasks.get(id) ?? null

  getAllTasks = (): DownloadTask[] => [...this.tasks.values()]

  /** Fails when the download does. One that is cancelled meanwhile is waited for until it is asked for again. */
  waitForTask(id: string): Promise<void> {
    const { status, error } = this.tasks.get(id) ?? {}
    if (status === 'done') return Promise.resolve()
    if (status === 'error') return Promise.reject(new Error(error || 'Download failed'))
    if (status === 'cancelled') return Promise.reject(new Error('Download cancelled'))
    return new Promise((resolve, reject) => {
      const onDone = (ended: string) => ended === id && settle(resolve)
      const onError = (ended: string, message: string) =>
        ended === id && settle(() => reject(new Error(message)))
      const settle = (answer: () => void) => {
        this.off('done', onDone).off('error', onError)
        answer()
      }
      this.on('done', onDone).on('error', onError)
    })
  }

  private processQueue(): void {
    for (const id of this.waiting) {
      if (this.running.size >= MAX_CONCURRENT) return
      const task = this.tasks.get(id)
      if (task && this.running.has(task.destPath)) continue
      this.waiting.delete(id)
      if (task) void this.run(task)
    }
  }

  private async run(task: DownloadTask): Promise<void> {
    const transfer = new AbortController()
    this.running.set(task.destPath, transfer)
    await this.download(task, transfer.signal)
    this.running.delete(task.destPath)
    this.processQueue()
  }

  private async download(task: DownloadTask, signal: AbortSignal): Promise<void> {
    const { id, destPath } = task
    const partialPath = `${destPath}.tmp`
    for (let attempt = 1; !signal.aborted; attempt++) {
      try {
        this.report(task, 'downloading')
        mkdirSync(dirname(destPath), { recursive: true })
        const digest = await this.transfer(task, partialPath, signal)
        if (signal.aborted) break
        await this.verify(task, partialPath, digest)
        await rename(partialPath, destPath)
        task.progress = 100
        this.report(task, 'done')
        this.emit('done', id)
        return
      } catch (error) {
        if (signal.aborted) break
        const { message } = explainFileError(error)
        if (attempt === RETRY_ATTEMPTS) {
          task.error = message
          this.report(task, 'error')
          this.emit('error', id, message)
          return
        }
        console.warn(`Download attempt ${attempt} failed for ${id}: ${message}, retrying...`)
        task.status = 'downloading'
        await wait(this.retryDelayMs * attempt, undefined, { signal }).catch(() => {})
      }
    }
    await rm(partialPath, { force: true }).catch(() => {})
  }

  /** Answers the digest of the file, or nothing when its beginning was here before. */
  private async transfer(
    task: DownloadTask,
    partialPath: string,
    signal: AbortSignal,
  ): Promise<string | undefined> {
    const { idleTimeoutMs } = this
    const held = statSync(partialPath, { throwIfNoEntry: false })?.size ?? 0
    const onMoved = (url: string) => {
      task.url = url
    }
    const answer = await openWebFile({ url: task.url, offset: held, idleTimeoutMs, signal, onMoved })
    const { body, offset, totalBytes } = answer
    task.bytesDownloaded = offset
    task.totalBytes = totalBytes || task.totalBytes
    const hash = createHash(algorithmOf(task.expectedChecksum))
    const file = await open(partialPath, offset > 0 ? 'a' : 'w')
    const writer = writeInBatches(file)
    try {
      for await (const chunk of body as AsyncIterable<Buffer>) {
        signal.throwIfAborted()
        this.count(task, chunk.length)
        hash.update(chunk)
        await writer.write(chunk)
      }
    } finally {
      body.destroy()
      // What has arrived counts, and the next attempt has to find the file at its true length.
      await writer.end().finally(() => file.close())
    }
    return offset > 0 ? undefined : hash.digest('hex')
  }

  private count(task: DownloadTask, bytes: number): void {
    task.bytesDownloaded += bytes
    if (task.totalBytes > 0) {
      task.progress = Math.min(100, Math.round((task.bytesDownloaded / task.totalBytes) * 100))
    }
    this.report(task)
  }

  private async verify(task: DownloadTask, partialPath: string, digest: string | undefined): Promise<void> {
    const { expectedChecksum: expected } = task
    if (!expected) return
    this.report(task, 'verifying')
    const actual = digest ?? (await calculateFileHash(partialPath, algorithmOf(expected)))
    if (actual === expected) return
    await rm(partialPath, { force: true })
    throw new Error(`Checksum mismatch: expected ${expected}, got ${actual}`)
  }

  private report(task: DownloadTask, status = task.status): void {
    task.status = status
    const { id: taskId, progress, bytesDownloaded, totalBytes, error } = task
    this.emit('progress', { taskId, status, progress, bytesDownloaded, totalBytes, error })
  }
}

const algorithmOf = (checksum = '') => (checksum.length === 32 ? 'md5' : 'sha256')

const BATCH_BYTES = 1024 * 1024

/** The network brings small pieces, and each write takes a turn of its own: on a busy computer that adds up. */
function writeInBatches(file: FileHandle) {
  let waiting: Buffer[] = []
  let size = 0
  const end = async () => {
    const [pieces, all] = [waiting, size]
    waiting = []
    size = 0
    if (all === 0) return
    const { bytesWritten } = await file.writev(pieces)
    // A disk may take less at a time.
    if (bytesWritten < all) await file.appendFile(Buffer.concat(pieces).subarray(bytesWritten))
  }
  const write = async (piece: Buffer) => {
    waiting.push(piece)
    size += piece.length
    if (size >= BATCH_BYTES) await end()
  }
  return { write, end }
}

export const downloadManager = new DownloadManager()
