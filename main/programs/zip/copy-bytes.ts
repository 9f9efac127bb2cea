import { read, write } from 'node:fs'
import { availableParallelism } from 'node:os'
import { promisify } from 'node:util'
import { Worker } from 'node:worker_threads'
import { workerUrl } from '../../workers/worker-url'
import { BUFFER_SIZE, copySpan, type Span } from './copy-span'
import { combineCrc32 } from './crc32'
import { SideBySide } from './side-by-side'

const PART_LENGTH = 16 * 1024 * 1024
const BYTES_WORTH_THREADS = 2 * PART_LENGTH

/** The system takes one write to a file at a time, so a single file must not keep every thread waiting for it. */
const PARTS_AT_ONCE = 3
const MOST_THREADS = 4

export type CopyAnswer = { readonly checksum: number } | { readonly error: string; readonly code?: string }

type Hand = (part: Span) => Promise<number>

/** The hands that are free, and the parts that wait for one. */
const idle: Hand[] = [copyHere, copyHere]
const waiting: ((hand: Hand) => void)[] = []
let bytesAsked = 0
let hasThreads = false

/**
 * Copies bytes between open files, a long run in several parts at once, and answers their checksum. Once it has
 * settled, nothing uses the files any more. `onCopied` hears of each part, by its length.
 */
export async function copyBytes(whole: Span, onCopied?: (length: number) => void): Promise<number> {
  bytesAsked += whole.length
  if (bytesAsked > BYTES_WORTH_THREADS && !hasThreads) startThreads()

  const parts: Span[] = []
  for (let start = 0; start < whole.length; start += PART_LENGTH) {
    const length = Math.min(PART_LENGTH, whole.length - start)
    const [fromPosition, toPosition] = [whole.fromPosition + start, whole.toPosition + start]
    parts.push({ ...whole, fromPosition, toPosition, length })
  }
  const checksums: number[] = []
  const jobs = new SideBySide(PARTS_AT_ONCE)
  for (const [index, part] of parts.entries()) {
    if (jobs.hasFailed) break
    await jobs.start(async () => {
      checksums[index] = await copyPart(part)
      onCopied?.(part.length)
    })
  }
  await jobs.end()
  return checksums.reduce((sum, checksum, index) => combineCrc32(sum, checksum, parts[index].length), 0)
}

async function copyPart(part: Span): Promise<number> {
  const hand = idle.pop() ?? (await new Promise<Hand>((resolve) => waiting.push(resolve)))
  try {
    return await hand(part)
  } finally {
    giveBack(hand)
  }
}

function giveBack(hand: Hand): void {
  if (hand === copyHere && hasThreads) return
  const next = waiting.shift()
  if (next) next(hand)
  else idle.push(hand)
}

const readPart = promisify(read)
const writePart = promisify(write)

/** In the main process, which waits for the disk without blocking but works out the checksums itself. */
function copyHere(part: Span): Promise<number> {
  return copySpan(
    part,
    Buffer.allocUnsafeSlow(Math.min(BUFFER_SIZE, part.length)),
    async (...place) => (await readPart(...place)).bytesRead,
    async (...place) => (await writePart(...place)).bytesWritten,
  )
}

/** They take over from the main process and stay, since starting one takes as long as copying a large video. */
function startThreads(): void {
  const count = Math.max(1, Math.min(MOST_THREADS, availableParallelism() - 1))
  try {
    const threads = Array.from({ length: count }, startThread)
    hasThreads = true
    idle.length = 0
    threads.forEach(giveBack)
  } catch (error) {
    bytesAsked = 0
    console.warn('The copying thread cannot start, the main process copies instead:', error)
  }
}

function startThread(): Hand {
  const thread = new Worker(workerUrl('copy-worker'))
  let hasEnded = false
  let settle: ((answer?: CopyAnswer) => void) | undefined
  thread.on('message', (answer: CopyAnswer) => settle?.(answer))
  thread.on('error', (error) =>
    console.warn('The copying thread has failed, the main process copies instead:', error),
  )
  thread.on('exit', () => {
    hasEnded = true
    settle?.()
  })
  thread.unref()

  return async (part) => {
    if (hasEnded) return copyHere(part)
    thread.ref() // the program doesn't end in the middle of a copy
    const answer = await new Promise<CopyAnswer | undefined>((resolve) => {
      settle = resolve
      thread.postMessage(part)
    })
    thread.unref()
    if (!answer) return copyHere(part)
    if ('checksum' in answer) return answer.checksum
    throw Object.assign(new Error(answer.error), { code: answer.code })
  }
}
