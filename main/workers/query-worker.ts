import { Worker } from 'node:worker_threads'
import { KnownFailure, type Said, say } from '../../bridge/say'
import { workerUrl } from './worker-url'

export type WorkerReply =
  | { readonly seq: number; readonly ok: true; readonly results?: readonly unknown[] }
  | { readonly seq: number; readonly ok: false; readonly error: Said }

interface Pending {
  readonly resolve: (results: readonly never[]) => void
  readonly reject: (error: Error) => void
  readonly timer: NodeJS.Timeout
}

/** Answers questions in a thread of its own, started when it is needed and again after a fault. */
export class QueryWorker<Query, Result> {
  #worker: Worker | undefined
  #lastSeq = 0
  readonly #pending = new Map<number, Pending>()

  constructor(
    private readonly file: string,
    private readonly timeoutMs: number,
    /** for its failures: "Song search" */
    private readonly name: string,
    /** whose worker it is, as its lines in the log begin */
    private readonly service = 'song.service',
  ) {}

  ask(query: Query): Promise<readonly Result[]> {
    return new Promise((resolve, reject) => {
      const worker = this.#ensure()
      this.#lastSeq += 1
      const seq = this.#lastSeq
      const timer = setTimeout(() => {
        this.#pending.delete(seq)
        // What hangs in one question would never come to the next.
        this.dispose()
        reject(new KnownFailure({ ...say('answer-too-late'), message: `${this.name} worker timed out` }))
      }, this.timeoutMs)
      this.#pending.set(seq, { resolve, reject, timer })
      worker.postMessage({ ...query, seq })
    })
  }

  dispose(): void {
    const worker = this.#worker
    if (!worker) return
    this.#worker = undefined
    this.#rejectAll(new Error('Worker disposed'))
    void worker.terminate()
  }

  #ensure(): Worker {
    if (this.#worker) return this.#worker
    const worker = new Worker(workerUrl(this.file))
    // Idle, it keeps nothing alive; a question under way has its timer.
    worker.unref()
    this.#worker = worker
    worker.on('message', (reply: WorkerReply) => this.#settle(reply))
    // A worker that was let go still has its say; by then the questions belong to its successor.
    const lose = (error: Error) => {
      if (this.#worker !== worker) return
      console.error(`[${this.service}] ${this.name} worker:`, error)
      this.#worker = undefined
      this.#rejectAll(error)
    }
    worker.on('error', lose)
    worker.on('exit', () => lose(new Error(`${this.name} worker exited unexpectedly`)))
    return worker
  }

  #settle(reply: WorkerReply): void {
    const pending = this.#pending.get(reply.seq)
    if (!pending) return
    this.#pending.delete(reply.seq)
    clearTimeout(pending.timer)
    if (reply.ok) pending.resolve((reply.results ?? []) as never[])
    else pending.reject(new KnownFailure(reply.error))
  }

  #rejectAll(error: Error): void {
    for (const { reject, timer } of this.#pending.values()) {
      clearTimeout(timer)
      reject(error)
    }
    this.#pending.clear()
  }
}
