import { EventEmitter } from 'node:events'
import { existsSync, openAsBlob } from 'node:fs'
import { mkdir, open, rm } from 'node:fs/promises'
import { extname, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { PlatformFailure } from '../../../bridge/platform/ask'
import type { UploadRequest, UploadResult, UploadTaskSnapshot } from '../../../bridge/records'
import { asAnswer, describe, KnownFailure, type Said, say } from '../../../bridge/say'
import { explainFileError } from '../../files/file-errors'
import { isWithin } from '../../files/is-within'
import { getUserDataPath } from '../../own-folders'
import { untilAppEnds } from '../../until-app-ends'
import { uploadToSupabaseSignedUrl, withoutSecrets } from '../signed-upload'
import {
  getErrorMessage,
  getErrorStatus,
  getFailureCode,
  getRetryDelay,
  giveUp,
  isResumableRefused,
  judgeFailure,
  MAX_RETRY_ATTEMPTS,
  needsNewCredentials,
  type RetryDecision,
  SourceLost,
} from './failures'
import { confirmVersion, requestCredentials } from './platform-requests'
import { getTaskFingerprint, newTask, toSnapshot, type UploadSource, type UploadTask } from './task'
import { TaskFile } from './task-file'
import { startTransfer, type Transfer } from './transfer'
import { JsonFileUrlStorage } from './url-storage'

export type UploadEvent = UploadTaskSnapshot & Said

type Change = Partial<UploadTask>

const CANCELLED = { ok: false, ...asAnswer(say('upload-cancelled')), code: 'cancelled' } as const

const NO_ERROR = { errorMessage: undefined, errorSaid: undefined, errorCode: undefined } as const

const logUnsaved = (error: unknown) =>
  console.error('[cloud-upload] the queue could not be stored:', getErrorMessage(error))

/**
 * The uploads into cloud spaces. They belong to the program and not to a window, and go on after a restart: a task is
 * forgotten only when the platform has recorded its file, or when the user removes it.
 */
export class CloudUploadService extends EventEmitter<{ progress: [UploadEvent] }> {
  readonly #tasks = new Map<string, UploadTask>()
  readonly #runningTasks = new Map<string, Promise<UploadResult>>()
  readonly #retries = new Map<string, Promise<boolean>>()
  readonly #activeUploads = new Map<string, Transfer>()
  /** removed while they ran */
  readonly #cancelledTasks = new Set<string>()
  readonly #cacheDir: string
  readonly #taskFile: TaskFile
  readonly #urlStorage: JsonFileUrlStorage
  #initialized: Promise<void> | undefined
  #lastCopy = 0

  constructor(rootDir: string) {
    super()
    this.#cacheDir = join(rootDir, 'cache')
    this.#taskFile = new TaskFile(join(rootDir, 'tasks.json'))
    this.#urlStorage = new JsonFileUrlStorage(join(rootDir, 'tus-uploads.json'))
    // What is on its way now goes on at the next start.
    untilAppEnds.addEventListener('abort', () => {
      for (const transfer of this.#activeUploads.values()) transfer.stop(false)
    })
  }

  /** Reads the tasks of the last run and goes on with them. */
  init(): Promise<void> {
    this.#initialized ??= (async () => {
      await mkdir(this.#cacheDir, { recursive: true })
      for (const task of await this.#taskFile.read()) this.#tasks.set(task.taskId, task)
      for (const { taskId, status } of this.#tasks.values()) if (status !== 'done') this.#run(taskId)
    })()
    return this.#initialized
  }

  /** The folder of copies that exist only to be uploaded. */
  async getCacheDir(): Promise<string> {
    await this.init()
    return this.#cacheDir
  }

  isManagedCachePath(path: string): boolean {
    return isWithin(this.#cacheDir, path)
  }

  /** Everything unfinished, the latest change first. */
  async getActiveTasks(): Promise<UploadTaskSnapshot[]> {
    await this.init()
    return [...this.#tasks.values()]
      .filter(({ status }) => status !== 'done')
      .sort((a, b) => b.updatedAt - a.updatedAt)
      .map(toSnapshot)
  }

  /**
   * Answers when the upload has ended, well or not. Of an unfinished one with this id it uses what is stored, and
   * nothing of the new request.
   */
  async startUpload(request: UploadRequest): Promise<UploadResult> {
    await this.init()
    const known = this.#tasks.get(request.uploadId)
    if (known && known.status !== 'done') return this.#run(known.taskId)

    const source = await this.#prepareSource(request)
    const task = newTask(request, source)
    this.#tasks.set(task.taskId, task)
    try {
      await this.#saveTasks()
    } catch (error) {
      this.#tasks.delete(task.taskId)
      await this.#deleteCopy(task)
      throw explainFileError(error)
    }
    this.#emitTask(task, say('upload-queued'))
    return this.#run(task.taskId)
  }

  /** Two clicks are one retry. */
  retryTask(taskId: string): Promise<boolean> {
    const retrying = this.#retries.get(taskId)
    if (retrying) return retrying
    const retry = this.#retry(taskId).finally(() => this.#retries.delete(taskId))
    this.#retries.set(taskId, retry)
    return retry
  }

  async #retry(taskId: string): Promise<boolean> {
    await this.init()
    const task = this.#tasks.get(taskId)
    if (!task || task.status === 'done') return false
    if (this.#runningTasks.has(taskId)) return true
    if (task.status !== 'error') throw new KnownFailure(say('only-failed-uploads'))
    if (!existsSync(task.sourcePath)) throw new KnownFailure(say('upload-source-gone'))
    await this.#refreshSignedUpload(task)
    await this.#updateTask(
      taskId,
      ({ debug }) => ({
        status: 'queued',
        ...NO_ERROR,
        retryCount: 0,
        debug: [...debug, `manualRetry=${new Date().toISOString()}`],
      }),
      say('upload-begins-anew'),
    )
    this.#run(taskId)
    return true
  }

  async removeTask(taskId: string): Promise<boolean> {
    await this.init()
    const task = this.#tasks.get(taskId)
    if (!task || task.status === 'done') return false
    this.#cancelledTasks.add(taskId)
    this.#activeUploads.get(taskId)?.stop(true)
    this.#activeUploads.delete(taskId)
    this.#tasks.delete(taskId)
    await this.#saveTasks().catch(logUnsaved)
    await this.#forgetTransfers(task)
    await this.#deleteCopy(task)
    if (!this.#runningTasks.has(taskId)) this.#cancelledTasks.delete(taskId)
    return true
  }

  /** Each task has at most one run, which everybody who asks for it shares. */
  #run(taskId: string): Promise<UploadResult> {
    const running = this.#runningTasks.get(taskId)
    if (running) return running
    const run = this.#runTask(taskId).finally(() => this.#runningTasks.delete(taskId))
    this.#runningTasks.set(taskId, run)
    // Whoever started it hears of a failure; after a restart nobody has.
    run.catch((error) => console.error('[cloud-upload] an upload broke off:', error))
    return run
  }

  async #runTask(taskId: string): Promise<UploadResult> {
    for (;;) {
      const task = this.#tasks.get(taskId)
      if (!task) {
        const reason = this.#cancelledTasks.delete(taskId)
          ? CANCELLED
          : { ok: false, ...asAnswer(say('upload-unknown')) }
        return { ...reason, taskId, uploadedBytes: 0, debug: [] }
      }
      try {
        await this.#attempt(task)
        return await this.#finish(taskId)
      } catch (error) {
        const failed = this.#tasks.get(taskId) ?? task
        const { uploadedBytes, debug } = failed
        if (this.#cancelledTasks.delete(taskId)) {
          return { ...CANCELLED, taskId, uploadedBytes, debug }
        }
        // The next start goes on from here.
        if (untilAppEnds.aborted) return new Promise(() => {})
        if (!this.#tasks.has(taskId)) continue
        const { kind, delayMs, message, said, code } = await this.#recoverTask(failed, error)
        // Removed while the failure was being judged.
        if (!this.#tasks.has(taskId)) continue
        const changed = await this.#updateTask(
          taskId,
          ({ retryCount }) => ({
            errorMessage: message,
            errorSaid: said,
            errorCode: code,
            ...(kind === 'retry' ? { status: 'retrying', retryCount: retryCount + 1 } : { status: 'error' }),
          }),
          { message, said },
        )
        if (kind === 'fail') {
          return { ok: false, taskId, uploadedBytes, error: message, said, code, debug: changed.debug }
        }
        await this.#pause(delayMs)
      }
    }
  }

  /** The end of the program ends every pause, and then nothing may begin any more. */
  async #pause(delayMs: number): Promise<void> {
    await wait(delayMs, undefined, { signal: untilAppEnds }).catch(() => new Promise(() => {}))
  }

  async #attempt(task: UploadTask): Promise<void> {
    if (!existsSync(task.sourcePath)) throw new SourceLost(say('upload-source-missing'))
    if (task.status !== 'confirming') {
      if (!task.signedUrl || !task.token) await this.#refreshSignedUpload(task)
      await this.#transfer(this.#requireTask(task.taskId))
    }
    await confirmVersion(this.#requireTask(task.taskId))
  }

  async #finish(taskId: string): Promise<UploadResult> {
    const { size, debug } = await this.#updateTask(
      taskId,
      ({ size }) => ({
        status: 'done',
        progress: 100,
        uploadedBytes: size,
        ...NO_ERROR,
      }),
      say('upload-done'),
    )
    const task = this.#requireTask(taskId)
    this.#tasks.delete(taskId)
    await this.#saveTasks().catch(logUnsaved)
    await this.#deleteCopy(task)
    return { ok: true, taskId, uploadedBytes: size, debug }
  }

  /** Moves the bytes into the storage, in pieces or, where that is refused, in one. */
  async #transfer({ taskId, uploadedBytes, size }: UploadTask): Promise<void> {
    const task = await this.#updateTask(
      taskId,
      ({ progress }) => ({
        status: 'uploading',
        progress: Math.max(progress, 1),
        ...NO_ERROR,
      }),
      say('upload-begins'),
    )
    try {
      await this.#sendResumably(task)
    } catch (error) {
      // A confirmation that failed has everything sent again, which a storage may refuse to take twice.
      const isStored = getFailureCode(error) === 'already-stored' && uploadedBytes === size
      if (!isStored) {
        if (!isResumableRefused(error) || !this.#tasks.has(taskId)) throw error
        await this.#sendDirectly(taskId, error)
      }
    }
    await this.#updateTask(
      taskId,
      () => ({ status: 'confirming', progress: 100, uploadedBytes: size }),
      say('upload-being-confirmed'),
    )
  }

  async #sendResumably(task: UploadTask): Promise<void> {
    const { taskId } = task
    // It may have been removed just before.
    this.#requireTask(taskId)
    // The last words of a transfer may come when its task has gone.
    const isCurrent = () => this.#activeUploads.get(taskId) === transfer
    const transfer = startTransfer(task, this.#urlStorage, {
      onAddress: (address) => {
        if (!isCurrent()) return
        const line = `uploadUrl=${address ?? 'unavailable'}`
        void this.#updateTask(taskId, ({ debug }) => ({ debug: [...debug, line] }))
      },
      onProgress: (sent, total) => {
        if (!isCurrent()) return
        // Ten times a second is too often for the disk. After a restart the storage says how much it has.
        const changed = this.#changeTask(taskId, () => ({
          status: 'uploading',
          uploadedBytes: sent,
          progress: Math.min(99, Math.round((sent / Math.max(total, 1)) * 100)),
          ...NO_ERROR,
        }))
        this.#emitTask(changed, say('uploading'))
      },
    })
    this.#activeUploads.set(taskId, transfer)
    try {
      await transfer.ended
    } finally {
      if (this.#activeUploads.get(taskId) === transfer) this.#activeUploads.delete(taskId)
    }
  }

  async #sendDirectly(taskId: string, reason: unknown): Promise<void> {
    const task = await this.#updateTask(
      taskId,
      ({ debug, token }) => ({
        debug: [
          ...debug,
          `tusFallbackReason=${withoutSecrets(getErrorMessage(reason), token)}`,
          'fallback=direct-signed-upload',
        ],
      }),
      say('upload-in-one'),
    )
    const { signedUrl, storagePath, token, contentType, size } = task
    const { ok, error, said, code, debug } = await uploadToSupabaseSignedUrl({
      signedUrl,
      storagePath,
      token,
      contentType,
      fileBody: await openAsBlob(task.sourcePath),
      signal: untilAppEnds,
    })
    if (this.#tasks.has(taskId)) {
      await this.#updateTask(
        taskId,
        (current) => ({
          status: 'uploading',
          uploadedBytes: ok ? size : 0,
          progress: ok ? 99 : current.progress,
          errorMessage: error,
          errorSaid: said,
          debug: [...current.debug, ...debug],
        }),
        say(ok ? 'uploading' : 'upload-in-one-failed'),
      )
    }
    if (ok) return
    const told = error ? { message: error, said } : say('upload-in-one-failed')
    throw code ? new PlatformFailure(told, code) : new KnownFailure(told)
  }

  async #refreshSignedUpload(task: UploadTask): Promise<void> {
    const credentials = await requestCredentials(task)
    // They lead to another place in the storage: what was sent to the old one is of no use there.
    await this.#forgetTransfers(task)
    await this.#updateTask(
      task.taskId,
      ({ debug }) => ({
        ...credentials,
        debug: [
          ...debug,
          `refreshSignedUpload=${new Date().toISOString()}`,
          `storagePath=${credentials.storagePath}`,
        ],
      }),
      say('upload-goes-on'),
    )
  }

  async #recoverTask(task: UploadTask, error: unknown): Promise<RetryDecision> {
    const text = getErrorMessage(error)
    await this.#updateTask(task.taskId, ({ debug, token }) => ({
      debug: [
        ...debug,
        `error=${withoutSecrets(text, token)}`,
        `status=${getErrorStatus(error) ?? 'unknown'}`,
      ],
    }))

    if (!existsSync(task.sourcePath)) {
      return giveUp(say('upload-source-missing'), 'source-lost')
    }
    const code = getFailureCode(error)
    if (!needsNewCredentials(code)) return judgeFailure(error, task.retryCount)
    if (task.retryCount >= MAX_RETRY_ATTEMPTS) {
      return giveUp(say('upload-sign-in-ended'), code)
    }
    try {
      await this.#refreshSignedUpload(task)
      return {
        kind: 'retry',
        delayMs: getRetryDelay(task.retryCount),
        code,
        ...say('upload-renewed'),
      }
    } catch (failure) {
      const reason = getFailureCode(failure)
      // The line broke just now, or the service did: that passes.
      if (reason === undefined || reason === 'no-answer' || reason === 'failed') {
        return judgeFailure(failure, task.retryCount)
      }
      return giveUp(say('upload-not-renewed', { reason: describe(failure) }), reason)
    }
  }

  async #prepareSource({ uploadId, fileName, data }: UploadRequest): Promise<UploadSource> {
    if (typeof data === 'string') {
      const sourceKind = this.isManagedCachePath(data) ? 'managed-cache' : 'external-file'
      return { sourcePath: data, sourceKind }
    }
    // The id comes from the platform, the ending from a file's name: neither may lead out of the folder.
    const id = uploadId.replace(/[^\w-]/g, '') || 'upload'
    const ending = /^\.\w+$/.exec(extname(fileName))?.[0] ?? '.bin'
    this.#lastCopy = Math.max(Date.now(), this.#lastCopy + 1)
    const sourcePath = join(this.#cacheDir, `${id}-${this.#lastCopy}${ending}`)
    const copy = await open(sourcePath, 'wx')
    try {
      await copy.writeFile(data)
    } catch (error) {
      await rm(sourcePath, { force: true })
      throw explainFileError(error)
    } finally {
      await copy.close()
    }
    return { sourcePath, sourceKind: 'managed-cache' }
  }

  /** Where and what it is comes out of a file, so it is looked at once more. */
  async #deleteCopy({ sourceKind, sourcePath }: UploadTask): Promise<void> {
    if (sourceKind !== 'managed-cache' || !this.isManagedCachePath(sourcePath)) return
    await rm(sourcePath, { force: true }).catch(() => {})
  }

  async #forgetTransfers(task: UploadTask): Promise<void> {
    const earlier = await this.#urlStorage.findUploadsByFingerprint(getTaskFingerprint(task))
    for (const { urlStorageKey } of earlier)
      await this.#urlStorage.removeUpload(urlStorageKey).catch(() => {})
  }

  #requireTask(taskId: string): UploadTask {
    const task = this.#tasks.get(taskId)
    if (!task) throw new Error(`上传任务不存在: ${taskId}`)
    return task
  }

  #changeTask(taskId: string, change: (task: UploadTask) => Change): UploadTask {
    const task = this.#requireTask(taskId)
    const changed: UploadTask = { ...task, ...change(task), updatedAt: Date.now() }
    this.#tasks.set(taskId, changed)
    return changed
  }

  /** With a message, windows are told. A disk that is full doesn't hold up what is on its way. */
  async #updateTask(taskId: string, change: (task: UploadTask) => Change, told?: Said): Promise<UploadTask> {
    const changed = this.#changeTask(taskId, change)
    await this.#saveTasks().catch(logUnsaved)
    if (told) this.#emitTask(changed, told)
    return changed
  }

  #saveTasks = () => this.#taskFile.write(() => this.#tasks.values())

  #emitTask(task: UploadTask, { message, said }: Said): void {
    this.emit('progress', { ...toSnapshot(task), message, said })
  }
}

let service: CloudUploadService | undefined

/** The program's one queue. */
export function cloudUploadService(): CloudUploadService {
  service ??= new CloudUploadService(join(getUserDataPath(), 'cloud-upload'))
  return service
}
