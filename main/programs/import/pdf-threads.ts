import { rename, stat } from 'node:fs/promises'
import { availableParallelism, freemem, totalmem } from 'node:os'
import { setImmediate, setTimeout as wait } from 'node:timers/promises'
import { Worker } from 'node:worker_threads'
import { KnownFailure, type Said, say } from '../../../bridge/say'
import { MOST_BYTES } from '../../reader/limits'
import { workerUrl } from '../../workers/worker-url'

export interface PdfRequest {
  readonly id: number
  readonly task: PdfTask
}

export type PdfTask =
  | { readonly type: 'prepare' }
  | { readonly type: 'count'; readonly job: number; readonly file: string }
  | DrawTask
  | (Omit<DrawTask, 'type'> & { readonly type: 'measure' })
  | { readonly type: 'split'; readonly file: string; readonly folder: string }
  | { readonly type: 'close'; readonly job: number }

export interface DrawTask {
  readonly type: 'draw'
  readonly job: number
  readonly file: string
  /** position of the page, from 0 */
  readonly index: number
  /** pixels for each point of the page */
  readonly scale: number
  readonly target: string
}

/** In pixels. */
export interface PageSize {
  readonly width: number
  readonly height: number
}

export interface DrawnPage extends PageSize {
  /** the page has a kind of shading that the library doesn't know */
  readonly lacksShading: boolean
  readonly pageMs: number
  readonly encodeMs: number
}

export interface CountedPages {
  readonly pageCount: number
  /** why the library can't open the file; command-line tools can often draw its pages all the same */
  readonly damage?: Said
}

export interface PdfAnswer {
  readonly id: number
  readonly value?: PageSize | DrawnPage | CountedPages | readonly string[]
  readonly error?: Said
}

/** One core stays free for the windows: an import may run in the middle of a service. */
const MAX_THREADS = Math.max(1, Math.min(8, availableParallelism() - 1))
/** A thread needs a second of work before its first page: a few pages aren't worth another one. */
const PAGES_PER_THREAD = 7
/** Enough for the decks of a usual Sunday; more would slow down what makes the pages. */
const PREPARED_THREADS = 4
/** A page that takes longer is given up; its thread can only be ended from outside. */
const TASK_TIMEOUT_MS = 120_000
/** Each thread holds some 100 MB; the next import starts them again within half a second. */
const IDLE_MS = 60_000

interface Thread {
  readonly worker: Worker
  /** Has one task at a time. */
  busy: boolean
}

const threads = new Set<Thread>()
const waiting: ((thread: Thread) => void)[] = []
let lastId = 0
let lastJob = 0
let idleTimer: NodeJS.Timeout | undefined

/** Starts threads while something else makes the pages to come: the first ones are then drawn as fast as the others. */
export async function preparePdfThreads(): Promise<void> {
  // One after another, since they take their time from the very program that makes the pages.
  while (threads.size < Math.min(PREPARED_THREADS, MAX_THREADS)) {
    const thread = startThread()
    const isReady = await perform(thread, { type: 'prepare' }).then(
      () => true,
      () => false,
    )
    release(thread)
    // A thread that can't start says so again when it gets its first page.
    if (!isReady) return
  }
}

export async function countPdfPages(file: string): Promise<CountedPages> {
  return inJob((job) => run<CountedPages>({ type: 'count', job, file }))
}

/** Writes one single-page PDF file for each page into the folder; answers their paths in page order. */
export function splitPdf(pdf: { readonly file: string; readonly folder: string }): Promise<string[]> {
  return run<string[]>({ type: 'split', ...pdf })
}

interface DrawOptions {
  readonly file: string
  readonly pageCount: number
  readonly scale: number
  /** Where the page at a position goes. */
  readonly target: (index: number) => string
  /** Draws a page again that the library can't draw as it was made. */
  readonly redraw: (size: PageSize, index: number) => Promise<void>
  /** Draws a page with another program; answers the picture's place, or nothing without such a program. */
  readonly drawOtherwise: (size: PageSize, index: number, signal: AbortSignal) => Promise<string | undefined>
  /** Pages become ready in any order. */
  readonly onPage: (times: Pick<DrawnPage, 'pageMs' | 'encodeMs'>, index: number) => void
}

/** What slide programs make takes the library a minute at times, and other programs a moment. */
const SLOW_PAGE_MS = 2000

/** Draws all pages, several at a time. Fails with the first page that can't be drawn, once no thread writes any more. */
export async function drawPdfPages({
  file,
  pageCount,
  scale,
  target,
  redraw,
  drawOtherwise,
  onPage,
}: DrawOptions): Promise<void> {
  await inJob(async (job) => {
    let next = 0
    let failure: unknown
    let drawing = 0
    const drawNext = async () => {
      drawing += 1
      while (next < pageCount && !failure) {
        // Some pages take more than any estimate, and other programs want their share.
        if (drawing > 1 && freeMemory() < RESERVED_MEMORY) {
          drawing -= 1
          return endIdleThread()
        }
        const index = next++
        const task: DrawTask = { type: 'draw', job, file, index, scale, target: target(index) }
        const started = performance.now()
        try {
          const page = await drawUnlessOvertaken(task, drawOtherwise)
          if (page?.lacksShading) await redraw(page, index)
          onPage(page ?? { pageMs: performance.now() - started, encodeMs: 0 }, index)
        } catch (error) {
          failure ??= error
        }
      }
    }
    const { size } = await stat(file)
    const laneCount = Math.min(
      MAX_THREADS,
      Math.ceil(pageCount / PAGES_PER_THREAD),
      countFittingThreads(size),
    )
    const lanes: Promise<void>[] = []
    while (lanes.length < laneCount) {
      lanes.push(drawNext())
      // Starting a thread holds up this one: the windows get their turn in between.
      await setImmediate()
    }
    await Promise.all(lanes)
    if (failure) throw failure
  })
}

/**
 * A page that takes long is drawn by another program side by side, and the one that is ready first counts. Answers
 * nothing when that was the other one.
 */
async function drawUnlessOvertaken(
  task: DrawTask,
  drawOtherwise: DrawOptions['drawOtherwise'],
): Promise<DrawnPage | undefined> {
  const thread = await freeThread()
  const other = new AbortController()
  const { signal } = other
  try {
    // A new thread has to load the library and the file, which is no fault of the page.
    const size = (await perform(thread, { ...task, type: 'measure' })) as PageSize
    const drawing = perform(thread, task) as Promise<DrawnPage>
    const overtaking = wait(SLOW_PAGE_MS, undefined, { signal }).then(() =>
      drawOtherwise(size, task.index, signal),
    )
    const picture = await Promise.race([drawing.then(() => undefined), overtaking.catch(() => undefined)])
    if (picture === undefined) return await drawing
    // It must not write its own picture over this one.
    await end(thread)
    await rename(picture, task.target)
    return undefined
  } finally {
    other.abort()
    release(thread)
  }
}

const MB = 1024 * 1024
/** What a thread takes for the pages of a book, beside the file itself, of which it holds two copies at times. */
const MEMORY_PER_THREAD = 350 * MB
/** For the windows, and whatever else runs on this computer. */
const RESERVED_MEMORY = 1024 * MB

function countFittingThreads(fileSize: number): number {
  const room = Math.min(freeMemory() - RESERVED_MEMORY, MOST_BYTES)
  const fitting = room / (MEMORY_PER_THREAD + 2 * fileSize)
  return Math.max(1, Math.floor(fitting))
}

/** macOS counts as free only what nothing has ever used; the rest is given back when it is needed. */
const freeMemory = () => (process.platform === 'darwin' ? totalmem() / 3 : freemem())

function endIdleThread(): void {
  const idle = [...threads].find(({ busy }) => !busy)
  if (idle) void end(idle)
}

/** The threads keep a job's file open until the job ends. */
async function inJob<T>(work: (job: number) => Promise<T>): Promise<T> {
  const job = ++lastJob
  try {
    return await work(job)
  } finally {
    for (const { worker } of threads)
      worker.postMessage({ id: 0, task: { type: 'close', job } } satisfies PdfRequest)
  }
}

async function run<T>(task: PdfTask): Promise<T> {
  const thread = await freeThread()
  try {
    return (await perform(thread, task)) as T
  } finally {
    release(thread)
  }
}

function freeThread(): Thread | Promise<Thread> {
  clearTimeout(idleTimer)
  for (const thread of threads) {
    if (!thread.busy) {
      thread.busy = true
      return thread
    }
  }
  if (threads.size < MAX_THREADS) return startThread()
  return new Promise((resolve) => waiting.push(resolve))
}

function release(thread: Thread): void {
  const next = waiting.shift()
  if (next) {
    next(threads.has(thread) ? thread : startThread())
    return
  }
  thread.busy = false
  restWhenIdle()
}

function restWhenIdle(): void {
  clearTimeout(idleTimer)
  if ([...threads].some(({ busy }) => busy)) return
  idleTimer = setTimeout(stopPdfThreads, IDLE_MS).unref()
}

export function stopPdfThreads(): void {
  for (const thread of threads) void end(thread)
}

async function end(thread: Thread): Promise<void> {
  threads.delete(thread)
  await thread.worker.terminate()
}

function startThread(): Thread {
  const worker = new Worker(workerUrl('pdf-worker'))
  // An idle thread must not keep the program from ending.
  worker.unref()
  worker.setMaxListeners(0)
  const thread: Thread = { worker, busy: true }
  threads.add(thread)
  worker.on('error', () => threads.delete(thread))
  worker.on('exit', () => threads.delete(thread))
  return thread
}

function perform(thread: Thread, task: PdfTask): Promise<unknown> {
  const id = ++lastId
  const { worker } = thread
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => {
      settle(() => reject(new KnownFailure(say('pdf-too-slow', { time: TASK_TIMEOUT_MS }))))
      void end(thread)
    }, TASK_TIMEOUT_MS)
    const onMessage = (answer: PdfAnswer) => {
      if (answer.id !== id) return
      settle(() =>
        answer.error !== undefined ? reject(new KnownFailure(answer.error)) : resolve(answer.value),
      )
    }
    const onError = (error: Error) => settle(() => reject(error))
    const onExit = () => settle(() => reject(new KnownFailure(say('pdf-thread-ended'))))
    const settle = (finish: () => void) => {
      clearTimeout(timer)
      worker.off('message', onMessage).off('error', onError).off('exit', onExit)
      finish()
    }
    worker.on('message', onMessage).on('error', onError).on('exit', onExit)
    worker.postMessage({ id, task } satisfies PdfRequest)
  })
}
