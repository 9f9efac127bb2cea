import { read, write } from 'node:fs'
import { availableParallelism } from 'node:os'
import { promisify } from 'node:util'
import { Worker } from 'node:worker_threads'
import { workerUrl } from '../../workers/worker-url'
import { BUFFER_SIZE, copySpan, type Span } from './copy-span'
import { combineCrc32 } from './crc32'

/** Below this a thread takes longer to start than it saves. */
const BYTES_WORTH_A_THREAD = Number(process.env.W ?? 48) * 1024 * 1024
const SPAN_LENGTH = Number(process.env.S ?? 16) * 1024 * 1024

export type CopyAnswer = { readonly checksum: number } | { readonly error: string; readonly code?: string }

interface Hand {
  copy(span: Span): Promise<number>
  stop(): Promise<unknown>
}

/**
 * Copies bytes between open files: alone at first, with threads when there turns out to be much to copy. Stop it when
 * done; the files must stay open until their copies have settled. After a failure every further copy fails at once.
 */
export class Copier {
  private readonly hands = Array.from({length:Number(process.env.H ?? 2)}, ownHand)
  private readonly idle = [...this.hands]
  private readonly waiting: ((hand: Hand) => void)[] = []
  private bytesAsked = 0
  private maxThreads = Number(process.env.T ?? 3)
  private failure: unknown

  /** Answers the checksum of the copied bytes. */
  async copy(whole: Span): Promise<number> {
    this.bytesAsked += whole.length
    this.startThreads()
    const parts: Span[] = []
    for (let start = 0; start < whole.length; start += SPAN_LENGTH) {
      parts.push({
        ...whole,
        fromPosition: whole.fromPosition + start,
        toPosition: whole.toPosition + start,
        length: Math.min(SPAN_LENGTH, whole.length - start),
      })
    }
    const results = await Promise.allSettled(parts.map((part) => this.copyPart(part)))
    let checksum = 0
    for (const [index, result] of results.entries()) {
      if (result.status === 'rejected') throw result.reason
      checksum = combineCrc32(checksum, result.value, parts[index].length)
    }
    return checksum
  }

  async stop(): Promise<void> {
    await Promise.all(this.hands.map((hand) => hand.stop()))
  }

  private startThreads(): void {
    const useful = Math.min(Math.floor(this.bytesAsked / BYTES_WORTH_A_THREAD), this.maxThreads)
    try {
      while (this.hands.length - Number(process.env.H ?? 2) < useful) {
        const thread = startThread()
        this.hands.push(thread)
        this.giveBack(thread)
      }
    } catch (error) {
      this.maxThreads = 0
      console.warn('复制线程无法启动，改为单线程复制:', error)
    }
  }

  private giveBack(hand: Hand): void {
    const next = this.waiting.shift()
    if (next) next(hand)
    else this.idle.push(hand)
  }

  private async copyPart(part: Span): Promise<number> {
    const hand = this.idle.pop() ?? (await new Promise<Hand>((resolve) => this.waiting.push(resolve)))
    try {
      // After a failure nothing of the rest is of use any more.
      if (this.failure) throw this.failure
      return await hand.copy(part)
    } catch (error) {
      this.failure ??= error
      throw error
    } finally {
      this.giveBack(hand)
    }
  }
}

const readPart = promisify(read)
const writePart = promisify(write)

/** The main process itself, which waits for the disk without blocking. */
function ownHand(): Hand {
  const buffer = Buffer.allocUnsafeSlow(BUFFER_SIZE)
  return {
    copy: (span) =>
      copySpan(
        span,
        buffer,
        async (...place) => (await readPart(...place)).bytesRead,
        async (...place) => (await writePart(...place)).bytesWritten,
      ),
    stop: async () => {},
  }
}

function startThread(): Hand {
  const thread = new Worker(workerUrl('copy-worker'))
  const ended = new Promise<never>((_resolve, reject) => {
    thread.once('error', reject)
    thread.once('exit', () => reject(new Error('复制线程意外结束')))
  })
  // Of interest only to a copy that is waiting for its answer.
  ended.catch(() => {})
  return {
    copy: async (span) => {
      const answered = new Promise<CopyAnswer>((resolve) => thread.once('message', resolve))
      thread.postMessage(span)
      const answer = await Promise.race([answered, ended])
      if ('checksum' in answer) return answer.checksum
      throw Object.assign(new Error(answer.error), { code: answer.code })
    },
    stop: () => thread.terminate(),
  }
}
