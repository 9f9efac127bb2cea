import { type ChildProcess, spawn } from 'node:child_process'
import { lstatSync, mkdirSync, readFileSync, readlinkSync, rmSync, statfsSync, writeFileSync } from 'node:fs'
import { hostname } from 'node:os'
import { join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { setTimeout as wait } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import { createLane } from '../../bridge/lanes'
import { Emitter } from '../emitter'
import { settings, userDataFolder } from '../settings'
import { endWithUs } from '../system/end-with-us'
import { type NativeWindow, nativeWindows, type WindowDress } from '../system/native-windows'
import { utf8Environment } from '../system/utf8-environment'
import type { Rectangle } from '../types'
import { Connection } from './connection'
import { findChromium } from './find'
import { chromiumFlags } from './flags'
import { forgetOverwrittenValues } from './forget-overwritten'
import { prepareProfile } from './preferences'
import workerScript from './worker.js?raw'

const RESTART_LIMIT = 3
const RESTART_PERIOD_MS = 60_000
/** Before a further try, when the browser seems to be broken for good. */
const RETRY_PAUSE_MS = 5000
const START_ATTEMPTS = 6
/** A little longer than the guard lets a browser live that has lost its program. */
const LONGEST_FAREWELL_MS = 5000
/** An old computer may need half of it for its first start. */
const START_PATIENCE_MS = 60_000
const WORKER_PATIENCE_MS = 10_000
/** A system short of memory may end a new worker as well. */
const WORKER_ATTEMPTS = 5
const WORKER_PAUSE_MS = 300
/** Usually the system's side of a window is found long before its page is there. */
const NATIVE_WINDOW_LIMIT_MS = 300
/** For several large screens, each with the page that comes and the one that goes. */
const ENOUGH_SHARED_MEMORY = 512 * 1024 * 1024

/**
 * What a window shows before its page is there. A file like our pages: for any other address the browser would start
 * a second process, which the operator waits for.
 */
const emptyPage = `<!doctype html><meta charset="utf-8"><script>
  const look = new URLSearchParams(location.search)
  document.title = look.get('title')
  document.documentElement.style.background = look.get('color')
</script>`

interface TargetInfo {
  readonly targetId: string
  readonly type: string
  readonly url: string
  readonly openerId?: string
}

interface AttachedPage {
  readonly targetId: string
  readonly sessionId: string
  /** Fails when the page crashes or closes, which leaves what it is asked unanswered. */
  readonly ended: Promise<never>
}

export interface OpenPage extends AttachedPage {
  readonly windowId: number
  /** The system's own side of the window, where we know our way about it. */
  readonly native?: NativeWindow
}

interface NewPage {
  readonly title: string
  readonly bounds: Rectangle
  readonly dress: WindowDress
}

type BrowserEvents = {
  /** Chromium ended by itself; 'restarted' or 'failed' follows. */
  lost: []
  restarted: []
  /** It can't be brought back. `preventDefault()` asks for further tries. */
  failed: [message: string]
  'displays-changed': []
  'bounds-changed': [windowId: number]
  'page-closed': [targetId: string]
  'page-crashed': [targetId: string, status: string, errorCode: number]
  /** The user called the browser itself, as macOS does for a click on its icon. */
  activated: []
}

/** The running Chromium: starts it, brings it back when it dies, opens and watches its pages. */
class Browser extends Emitter<BrowserEvents> {
  #process?: ChildProcess
  #connection?: Connection
  #workerSession?: string
  #isStopping = false
  #restarts: number[] = []
  readonly #inLine = createLane(1)
  #takeNewPage?: (page: AttachedPage) => void
  #giveUpNewPage?: (error: Error) => void
  /** By target id, with what is called when the page ends. */
  readonly #ownPages = new Map<string, () => void>()
  #isHeadless = false

  get isHeadless(): boolean {
    return this.#isHeadless
  }

  get isRunning(): boolean {
    return this.#connection?.isOpen === true && !this.#isStopping
  }

  get processId(): number | undefined {
    return this.#process?.pid
  }

  async start(): Promise<void> {
    const program = findChromium()
    const hasX11 = Boolean(process.env.DISPLAY)
    this.#isHeadless = settings.isHeadless
    if (!this.#isHeadless && process.platform === 'linux' && !hasX11 && !process.env.WAYLAND_DISPLAY) {
      console.warn('There is no display here: the windows are open, but nobody can see them.')
      this.#isHeadless = true
    }
    const profileFolder = join(userDataFolder(), 'chromium')
    prepareProfile(profileFolder)
    forgetOverwrittenValues(profileFolder)
    const flags = chromiumFlags({
      profileFolder,
      isHeadless: this.#isHeadless,
      screens: settings.screens,
      debugPort: settings.debugPort,
      platform: process.platform,
      isRoot: process.getuid?.() === 0,
      hasX11,
      hasLittleSharedMemory: hasLittleSharedMemory(),
      wantsDevTools: settings.isDevelopment,
    })

    const deadline = Date.now() + START_PATIENCE_MS
    for (let attempt = 1; ; attempt++) {
      await freeProfile(profileFolder)
      rmSync(join(profileFolder, 'DevToolsActivePort'), { force: true })
      const problem = await this.#launch(program, flags)
      if (problem === undefined) break
      if (attempt === START_ATTEMPTS || Date.now() >= deadline || this.#isStopping) {
        // Chromium says nothing about screens that it can't read.
        const screens = this.#isHeadless && settings.screens
        const doubt = screens ? ` Is SELVANE_SCREENS right? ${screens}` : ''
        throw new Error(`Chromium (${program}) doesn't start. ${problem}${doubt}`)
      }
      await wait(500)
    }
    if (settings.debugPort !== undefined) await publishDebugPort(profileFolder)
  }

  /** Ends Chromium in good order, so that it saves what its pages have stored. */
  async stop(): Promise<void> {
    this.#isStopping = true
    const connection = this.#connection
    if (!connection?.isOpen) return
    // The connection ends first. What the pages have stored is written after that.
    const gone = new Promise((resolve) => this.#process?.once('exit', resolve))
    connection.call('Browser.close').catch(() => {})
    await Promise.race([gone, wait(5000, undefined, { ref: false })])
    this.kill()
  }

  /** The last resort, also for its helper processes. */
  kill(): void {
    const child = this.#process
    if (!child?.pid) return
    try {
      if (process.platform === 'win32') child.kill()
      else process.kill(-child.pid, 'SIGKILL')
    } catch {
      // Gone already.
    }
  }

  call<Result = Record<string, unknown>>(method: string, params = {}, sessionId?: string): Promise<Result> {
    if (!this.#connection) return Promise.reject(new Error('The browser is not running'))
    return this.#connection.call<Result>(method, params, sessionId)
  }

  listen(sessionId: string, listener: (method: string, params: Record<string, unknown>) => void): void {
    this.#connection?.listen(sessionId, listener)
  }

  forget(sessionId: string): void {
    this.#connection?.forget(sessionId)
  }

  /** Closes the window of a page without asking it. */
  closePage({ targetId, sessionId }: Pick<OpenPage, 'targetId' | 'sessionId'>): void {
    this.forget(sessionId)
    // It may have gone by itself.
    this.call('Target.closeTarget', { targetId }).catch(() => {})
  }

  /** Opens an empty window without tabs and address bar. One at a time, so that each finds its own page. */
  openPage(page: NewPage): Promise<OpenPage> {
    return this.#inLine(() => this.#openPage(page))
  }

  async #openPage({ title, bounds, dress }: NewPage): Promise<OpenPage> {
    const { x: left, y: top, width, height } = bounds
    const place = { left, top, width, height }
    // In the window's own colour: a white flash would be all the congregation sees of a projector that opens. With its
    // title, because the task bar names the window before its page is there.
    const look = new URLSearchParams({ title, color: dress.backgroundColor })
    const url = `${pathToFileURL(join(workerFolder(), 'empty.html'))}?${look}`
    let giveUp: (error: Error) => void = () => {}
    const attached = new Promise<AttachedPage>((resolve, reject) => {
      this.#takeNewPage = resolve
      giveUp = reject
    })
    const search = new AbortController()
    const native = this.#findNativeWindow(dress, search.signal)
    const created = this.#workerSession
      ? this.#askWorker(`openWindow(${JSON.stringify(url)}, ${JSON.stringify(place)}, ${dress.wantsFocus})`)
      : this.call('Target.createTarget', {
          url,
          ...place,
          newWindow: true,
          background: !dress.wantsFocus,
        })
    created.catch((error) => {
      search.abort()
      giveUp(error)
    })
    this.#giveUpNewPage = giveUp
    const page = await attached.finally(() => {
      this.#takeNewPage = undefined
    })
    try {
      const windowId = await Promise.race([this.#findWindow(page, url), page.ended])
      setTimeout(() => search.abort(), NATIVE_WINDOW_LIMIT_MS).unref()
      return { ...page, windowId, native: await native }
    } catch (error) {
      search.abort()
      this.closePage(page)
      throw error
    }
  }

  /** Answers when the empty page is there: a navigation that begins earlier is lost. */
  async #findWindow({ targetId, sessionId }: AttachedPage, url: string): Promise<number> {
    await this.call('Runtime.runIfWaitingForDebugger', {}, sessionId)
    const deadline = Date.now() + 5000
    while ((await this.#readAddress(sessionId)) !== url && Date.now() < deadline) await wait(5)
    return (await this.call<{ windowId: number }>('Browser.getWindowForTarget', { targetId })).windowId
  }

  async #findNativeWindow(dress: WindowDress, signal: AbortSignal): Promise<NativeWindow | undefined> {
    const browserId = this.#process?.pid
    if (this.#isHeadless || browserId === undefined) return undefined
    return nativeWindows()
      ?.catchNew(browserId, dress, signal)
      .catch((error: Error) => {
        console.warn(`A window keeps its frame: ${error.message}`)
        return undefined
      })
  }

  async #readAddress(sessionId: string): Promise<string | undefined> {
    const { result } = await this.call<{ result: { value?: string } }>(
      'Runtime.evaluate',
      { expression: 'document.readyState === "complete" && location.href' },
      sessionId,
    )
    return result.value
  }

  /** Answers with what went wrong, or nothing. */
  async #launch(program: string, flags: string[]): Promise<string | undefined> {
    const child = spawn(program, flags, {
      env: utf8Environment(),
      stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
      // Ctrl+C in a terminal is for us alone: the windows are closed in order, and then Chromium.
      detached: process.platform !== 'win32',
      windowsHide: true,
    })
    let errors = ''
    child.stderr?.on('data', (part: Buffer) => {
      errors = (errors + part.toString()).slice(-2000)
    })
    const failed = new Promise<string>((resolve) => {
      child.on('error', (error) => resolve(error.message))
      // Its last words may still be on their way.
      child.on('exit', () => setTimeout(() => resolve(errors.trim().split('\n').at(-1) ?? ''), 50))
    })
    // It ends by itself when its pipe does, unless it hangs: then it would hold the profile, and the processor, for hours.
    if (child.pid !== undefined) child.once('exit', endWithUs(child.pid))
    this.#process = child
    const connection = new Connection(child.stdio[3] as Writable, child.stdio[4] as Readable)
    this.#connection = connection
    this.#workerSession = undefined

    const ready = this.#prepare(connection).then(
      () => undefined,
      (error: Error) => error.message,
    )
    // A window that was about to open when the browser was lost can't be found before this.
    void this.#inLine(() => ready)
    const silence = wait(START_PATIENCE_MS, 'It gives no answer.', { ref: false })
    const problem = await Promise.race([ready, failed, silence])
    if (problem !== undefined) {
      this.kill()
      // We see its pipes close before we see it end, but only its own last words tell why.
      return (await failed) || problem
    }
    void connection.closed.then(() => this.#recover())
    return undefined
  }

  async #prepare(connection: Connection): Promise<void> {
    connection.listen('', (method, params) => this.#takeEvent(method, params))
    await connection.call('Browser.getVersion')
    await this.#startWorker()
    // All others are refused.
    const permissions = ['clipboardReadWrite', 'clipboardSanitizedWrite', 'localFonts', 'wakeLockScreen']
    await connection.call('Browser.grantPermissions', { permissions }).catch(() => {})
    await connection.call('Target.setDiscoverTargets', { discover: true, filter: [{ type: 'page' }] })
    await connection.call('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'page' }],
    })
  }

  async #startWorker(attempts = 1): Promise<void> {
    for (let attempt = 1; this.isRunning; attempt++) {
      try {
        const silence = wait(WORKER_PATIENCE_MS, undefined, { ref: false }).then(() => {
          throw new Error('its worker does not answer')
        })
        this.#workerSession = await Promise.race([this.#findWorker(), silence])
        return
      } catch (error) {
        if (attempt === attempts) {
          console.warn(`Windows will have tabs and an address bar: ${(error as Error).message}`)
          return
        }
        await wait(WORKER_PAUSE_MS)
      }
    }
  }

  /** A system short of memory may end the worker; the next window has to wait for a new one. */
  #replaceWorker(lostSession: string): void {
    this.#connection?.forget(lostSession)
    // One that was only just starting is tried again by whoever waits for it.
    if (this.#workerSession !== lostSession) return
    this.#workerSession = undefined
    void this.#inLine(() => this.#startWorker(WORKER_ATTEMPTS))
  }

  /** Answers with the session of the worker, once it can open windows. */
  async #findWorker(): Promise<string> {
    const folder = workerFolder()
    mkdirSync(folder, { recursive: true })
    const manifest = {
      manifest_version: 3,
      name: 'Windows',
      version: '1.0',
      background: { service_worker: 'worker.js' },
      permissions: ['system.display'],
    }
    writeFileSync(join(folder, 'manifest.json'), JSON.stringify(manifest))
    writeFileSync(join(folder, 'worker.js'), workerScript)
    writeFileSync(join(folder, 'empty.html'), emptyPage)
    const { id } = await this.call<{ id: string }>('Extensions.loadUnpacked', { path: folder })

    const deadline = Date.now() + 10_000
    const untilFound = async <Found>(look: () => Promise<Found | undefined>): Promise<Found> => {
      for (;;) {
        const found = await look()
        if (found) return found
        if (Date.now() > deadline) throw new Error('its worker does not answer')
        await wait(10)
      }
    }
    const { targetId } = await untilFound(async () => {
      const filter = [{ type: 'service_worker' }]
      const { targetInfos } = await this.call<{ targetInfos: TargetInfo[] }>('Target.getTargets', { filter })
      return targetInfos.find(({ url }) => url.includes(id))
    })
    const { sessionId } = await this.call<{ sessionId: string }>('Target.attachToTarget', {
      targetId,
      flatten: true,
    })
    this.listen(sessionId, (method, params) => {
      if (method === 'Inspector.targetCrashed') this.#replaceWorker(sessionId)
      if (method !== 'Runtime.bindingCalled') return
      const [subject, windowId] = String(params.payload).split(' ')
      if (subject === 'bounds') this.emit('bounds-changed', Number(windowId))
      else this.emit('displays-changed')
    })
    await this.call('Runtime.addBinding', { name: 'report' }, sessionId)
    await untilFound(async () => {
      const { result } = await this.call<{ result: { value?: boolean } }>(
        'Runtime.evaluate',
        { expression: 'Boolean(self.openWindow)', returnByValue: true },
        sessionId,
      )
      return result.value
    })
    return sessionId
  }

  async #askWorker<Answer>(expression: string): Promise<Answer> {
    const { result, exceptionDetails } = await this.call<{
      result: { value: Answer }
      exceptionDetails?: { exception?: { description?: string } }
    }>('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true }, this.#workerSession)
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? 'The worker failed')
    return result.value
  }

  #takeEvent(method: string, params: Record<string, unknown>): void {
    if (method === 'Target.attachedToTarget') {
      this.#takePage(params.targetInfo as TargetInfo, params.sessionId as string)
    } else if (method === 'Target.targetDestroyed') {
      this.#ownPages.get(params.targetId as string)?.()
      this.#ownPages.delete(params.targetId as string)
      this.emit('page-closed', params.targetId as string)
    } else if (method === 'Target.targetCrashed') {
      this.#ownPages.get(params.targetId as string)?.()
      this.emit('page-crashed', params.targetId as string, String(params.status), Number(params.errorCode))
    }
  }

  #takePage({ targetId, type, url, openerId }: TargetInfo, sessionId: string): void {
    if (type !== 'page' || this.#ownPages.has(targetId)) return
    const release = () => this.call('Runtime.runIfWaitingForDebugger', {}, sessionId)
    if (url.startsWith('devtools://')) {
      release().catch(() => {})
      return
    }
    const isCalledByUser = /^(chrome|edge):/.test(url)
    if (this.#takeNewPage && !openerId && !isCalledByUser) {
      const ended = new Promise<never>((_resolve, reject) => {
        this.#ownPages.set(targetId, () => reject(new Error('The page has ended')))
      })
      ended.catch(() => {})
      this.#takeNewPage({ targetId, sessionId, ended })
      this.#takeNewPage = undefined
      return
    }
    // A page tried to open another one. It goes at once; it must run for that, or its opener would hang.
    release()
      .then(() => this.call('Target.closeTarget', { targetId }))
      .catch(() => {})
    if (isCalledByUser) this.emit('activated')
  }

  async #recover(): Promise<void> {
    this.#workerSession = undefined
    // Created, but lost before it was attached: without this, no window could be opened ever after.
    this.#giveUpNewPage?.(new Error('The browser has ended'))
    if (this.#isStopping) return
    this.kill()
    this.emit('lost')
    const now = Date.now()
    this.#restarts = [...this.#restarts.filter((time) => now - time < RESTART_PERIOD_MS), now]
    let problem: string | undefined
    if (this.#restarts.length > RESTART_LIMIT) {
      problem = `Chromium has ended ${this.#restarts.length} times within a minute.`
    }
    do {
      if (problem !== undefined) {
        if (this.emit('failed', problem)) return
        await wait(RETRY_PAUSE_MS)
        if (this.#isStopping) return
      }
      console.warn('Chromium has ended unexpectedly: the windows are coming back.')
      problem = await this.start().then(
        () => undefined,
        (error: Error) => error.message,
      )
      if (this.#isStopping) return
    } while (problem !== undefined)
    this.emit('restarted')
  }
}

const workerFolder = () => join(userDataFolder(), 'chromium-worker')

/** A container usually has 64 MB. */
function hasLittleSharedMemory(): boolean {
  try {
    const { blocks, bsize } = statfsSync('/dev/shm')
    return blocks * bsize < ENOUGH_SHARED_MEMORY
  } catch {
    // Only Linux has it.
    return false
  }
}

/**
 * Chromium refuses a profile whose lock names a computer of another name, or a process that has gone. The browser of a
 * program that was killed a moment ago gets the time to end, or to be ended: a new one would wait far longer for it.
 */
async function freeProfile(profileFolder: string): Promise<void> {
  const lock = join(profileFolder, 'SingletonLock')
  const deadline = Date.now() + LONGEST_FAREWELL_MS
  try {
    while (lstatSync(lock).isSymbolicLink()) {
      const [, host, processId] = /^(.*)-(\d+)$/.exec(readlinkSync(lock)) ?? []
      if (host !== hostname() || !isBrowserOf(profileFolder, Number(processId))) return rmSync(lock)
      if (Date.now() >= deadline) return
      await wait(50)
    }
  } catch {
    // No lock at all, the usual case.
  }
}

function isBrowserOf(profileFolder: string, processId: number): boolean {
  try {
    if (process.platform === 'linux')
      return readFileSync(`/proc/${processId}/cmdline`, 'utf8').includes(profileFolder)
    process.kill(processId, 0)
    return true
  } catch {
    return false
  }
}

/** For tests: other programs can drive the pages through this port, so it is opened on request only. */
async function publishDebugPort(profileFolder: string): Promise<void> {
  for (let attempt = 0; attempt < 200; attempt++) {
    try {
      const [port] = readFileSync(join(profileFolder, 'DevToolsActivePort'), 'utf8').split('\n')
      if (port) {
        writeFileSync(join(userDataFolder(), 'debug-port'), port)
        return
      }
    } catch {
      // Not written yet.
    }
    await wait(10)
  }
  console.warn(`The debugging port ${settings.debugPort} could not be opened; it may be taken.`)
}

export const browser = new Browser()
