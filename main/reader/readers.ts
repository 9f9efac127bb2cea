import { fork } from 'node:child_process'
import { once } from 'node:events'
import { fileURLToPath } from 'node:url'
import { KnownFailure, type Said, say, says } from '../../bridge/say'
import { workerUrl } from '../workers/worker-url'
import { asGroup, endGroup, endWithApp, watchMemory } from './limits'
import type { Tasks } from './tasks'

export type TaskName = keyof Tasks
type Query<Name extends TaskName> = Parameters<Tasks[Name]>[0]
type Progress<Name extends TaskName> = Parameters<NonNullable<Parameters<Tasks[Name]>[1]>>[0]
type Answer<Name extends TaskName> = Awaited<ReturnType<Tasks[Name]>>

export interface Question {
  readonly id: number
  readonly name: TaskName
  readonly query: unknown
}

/** Any number of them tell how far it is, and the last one how it ended. */
export type Reply = { readonly id: number } & (
  | { readonly progress: unknown }
  | { readonly answer: unknown; readonly isLarge: boolean }
  | { readonly error: Said }
)

interface Patience<Progress> {
  readonly onProgress?: (progress: Progress) => void
  /** Without a sign of life. A file on a sleeping disk or a slow network may take its time. */
  readonly longestMs?: number
}

interface Pending {
  readonly take: (reply: Reply) => void
  readonly fail: (reason: Said) => void
}

const LONGEST_MS = 60_000
/** For pages: a single one may take two minutes, and is given up then by itself. */
export const PAGE_PATIENCE = { longestMs: 150_000 }

/**
 * A process that reads what comes from elsewhere: files, phones, the cloud. Whatever a file does to it, the windows and
 * screens go on, and whoever has asked hears why it can't be opened.
 */
export class Reader {
  readonly #process = fork(fileURLToPath(workerUrl('reader-worker')), {
    ...asGroup,
    serialization: 'advanced',
  })
  readonly #pending = new Map<number, Pending>()
  #lastId = 0
  #hasEnded = false

  constructor() {
    readers.add(this)
    endWithApp(this.#process)
    this.#process.on('message', (reply: Reply) => this.#pending.get(reply.id)?.take(reply))
    const lose = () => {
      this.#forget()
      this.#lose(say('file-breaks-reader'))
    }
    this.#process.once('exit', lose).once('error', lose)
    // Idle, it keeps nothing alive; a question under way has its timer.
    this.#process.unref()
    this.#process.channel?.unref()
  }

  /** What it has read stays in its memory. */
  isLarge = false

  get hasEnded(): boolean {
    return this.#hasEnded
  }

  ask<Name extends TaskName>(
    name: Name,
    query: Query<Name>,
    { onProgress, longestMs = LONGEST_MS }: Patience<Progress<Name>> = {},
  ): Promise<Answer<Name>> {
    const id = ++this.#lastId
    return new Promise((resolve, reject) => {
      const settle = () => {
        clearTimeout(timer)
        forget()
        this.#pending.delete(id)
      }
      const fail = (reason: Said) => {
        settle()
        reject(new KnownFailure(reason))
      }
      const take = (reply: Reply) => {
        timer.refresh()
        if ('progress' in reply) return onProgress?.(reply.progress as Progress<Name>)
        if ('error' in reply) return fail(reply.error)
        settle()
        this.isLarge = reply.isLarge
        resolve(reply.answer as Answer<Name>)
      }
      const timer = setTimeout(() => this.#lose(say('file-too-slow')), longestMs)
      const forget = watchMemory(this.#process, () => this.#lose(say('file-too-heavy')))
      this.#pending.set(id, { take, fail })
      if (this.#hasEnded) fail(say('file-breaks-reader'))
      // One that has just ended says so itself.
      else this.#process.send({ id, name, query } satisfies Question, () => {})
    })
  }

  /** Whatever it is doing. Afterwards neither it nor a tool that it has started writes anything. */
  async end(): Promise<void> {
    if (this.#hasEnded) return
    this.#forget()
    const ending = once(this.#process, 'exit')
    endGroup(this.#process)
    await ending
  }

  #forget(): void {
    this.#hasEnded = true
    readers.delete(this)
    idle.delete(this)
  }

  #lose(reason: Said): void {
    void this.end()
    for (const { fail } of this.#pending.values()) fail(reason)
  }
}

const readers = new Set<Reader>()
/** Those that have nothing to do. The one that was used last is the first to be asked again. */
const idle = new Set<Reader>()
let restTimer: NodeJS.Timeout | undefined
/** Whoever opens one file often opens the next. */
const IDLE_MS = 60_000

/** A reader for as long as somebody needs it. Give it back afterwards. */
export async function withReader<Result>(work: (reader: Reader) => Promise<Result>): Promise<Result> {
  const reader = [...idle].at(-1) ?? new Reader()
  idle.delete(reader)
  try {
    return await work(reader)
  } finally {
    if (!reader.hasEnded) idle.add(reader)
    clearTimeout(restTimer)
    restTimer = setTimeout(rest, IDLE_MS).unref()
  }
}

/** Has a reader do one thing. The system ends some when it needs their memory, which is no file's fault: another one reads. */
export function read<Name extends TaskName>(
  name: Name,
  query: Query<Name>,
  patience?: Patience<Progress<Name>>,
): Promise<Answer<Name>> {
  const ask = () => withReader((reader) => reader.ask(name, query, patience))
  return ask().catch((error) => {
    if (says(error, 'file-breaks-reader')) return ask()
    throw error
  })
}

/** One stays for the next file. */
function rest(): void {
  const kept = [...idle].find(({ isLarge }) => !isLarge)
  endIdleReaders(kept)
  prepareReader()
}

export function endIdleReaders(kept?: Reader): void {
  for (const reader of idle) if (reader !== kept) void reader.end()
}

/** Starts a reader before somebody opens a file: the first one then opens as quickly as the next. */
export function prepareReader(): void {
  if (readers.size === 0) idle.add(new Reader())
}
