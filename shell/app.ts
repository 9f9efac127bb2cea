import { readFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { bridgeServer } from './bridge/server'
import { browser } from './browser/browser'
import { tellWithoutBrowser } from './dialog/without-browser'
import { Emitter } from './emitter'
import { screen } from './screen'
import { settings, userDataFolder } from './settings'
import { endProcess } from './system/end-process'
import { claimInstance, type InstanceMessage, instanceAddress } from './system/instance'
import { locale, preferredLanguages } from './system/locale'
import { BrowserWindow, windowEvents } from './window'

type AppEvents = {
  ready: []
  /** Without a listener the program then quits. */
  'window-all-closed': []
  /** Before the windows are asked to close. `preventDefault()` keeps the program running. */
  'before-quit': []
  /** The windows have closed. `preventDefault()` leaves the end to a later `exit()`. */
  'will-quit': []
  /**
   * The browser can't be brought back, or has ended too often in a short time. `preventDefault()` keeps the program
   * running, which tries again every few seconds.
   */
  'browser-failed': []
  /** The user called the running program, for example by its icon on macOS. */
  activate: []
  'open-file': [path: string]
  /** The program was started again, with these arguments in this folder. */
  'second-instance': [args: string[], workingDirectory: string]
}

/** How long windows may keep a program that the system wants to end. */
const SIGNAL_PATIENCE_MS = 4000

/** The life of the program, from its start to its end. */
class App extends Emitter<AppEvents> {
  #prepared?: Promise<void>
  #announceReady = () => {}
  readonly #ready = new Promise<void>((resolve) => {
    this.#announceReady = resolve
  })
  #isReady = false
  #claim?: Promise<boolean>
  #isQuitting = false
  #willQuitWasSent = false
  #version?: string

  constructor() {
    super()
    windowEvents.on('all-closed', () => this.#takeLastClose())
    browser.on('activated', () => this.emit('activate'))
    browser.on('failed', (event, message) => {
      console.error(message)
      if (this.emit('browser-failed')) this.exit(1)
      else event.preventDefault()
    })
  }

  /** An installed copy, not one started from its sources. */
  get isPackaged(): boolean {
    return settings.isPackaged
  }

  isReady(): boolean {
    return this.#isReady
  }

  /**
   * Starts the browser, which takes longest, while the rest of the program still loads. Nothing is announced before
   * somebody asks for `whenReady()`.
   */
  prepare(): Promise<void> {
    this.#prepared ??= this.#start()
    return this.#prepared
  }

  /** Settles when windows, displays and dialogs can be used. */
  whenReady(): Promise<void> {
    void this.prepare().then(() => {
      if (this.#isReady) return
      this.#isReady = true
      this.#announceReady()
      this.emit('ready')
    })
    return this.#ready
  }

  /** False when another instance of this user runs already: it has received our arguments, and we should quit. */
  requestSingleInstanceLock(): Promise<boolean> {
    const message: InstanceMessage = { kind: 'launch', args: process.argv, workingDirectory: process.cwd() }
    const address = instanceAddress(userDataFolder())
    this.#claim ??= claimInstance(address, message, (received) => this.#takeLaunch(received)).then(
      (release) => {
        if (release) process.once('exit', release)
        return release !== undefined
      },
    )
    return this.#claim
  }

  /** Closes every window; one that refuses keeps the program running. */
  quit(): void {
    if (this.#isQuitting || !this.emit('before-quit')) return
    this.#isQuitting = true
    for (const window of BrowserWindow.getAllWindows()) window.close()
    setImmediate(() => {
      // Allowed closes have happened by now.
      setImmediate(() => {
        if (BrowserWindow.getAllWindows().length > 0) this.#isQuitting = false
        else this.#finish()
      })
    })
  }

  /** Ends the program without asking anybody. */
  exit(code = 0): void {
    this.#isQuitting = true
    this.#willQuitWasSent = true
    screen.stop()
    for (const window of BrowserWindow.getAllWindows()) window.destroy()
    bridgeServer.stop()
    browser.stop().finally(() => endProcess(code))
  }

  getVersion(): string {
    this.#version ??= findVersion(dirname(process.argv[1] ?? process.cwd()))
    return this.#version
  }

  /** The user's language as a tag such as "zh-CN". */
  getLocale(): string {
    return locale()
  }

  /** Language tags, most wanted first; may be empty. */
  getPreferredSystemLanguages(): string[] {
    return [...preferredLanguages()]
  }

  getPath(name: 'userData' | 'temp' | 'home' | 'documents' | 'downloads'): string {
    if (name === 'userData') return userDataFolder()
    if (name === 'temp') return tmpdir()
    if (name === 'home') return homedir()
    return join(homedir(), name === 'documents' ? 'Documents' : 'Downloads')
  }

  async #start(): Promise<void> {
    // Whoever asks for the lock in the same turn decides first: a program that hands its arguments to another
    // instance never becomes ready.
    await nextTurn()
    if (this.#claim && !(await this.#claim)) await new Promise(() => {})
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const)
      process.on(signal, () => this.#takeSignal())
    process.once('exit', () => browser.kill())
    try {
      await Promise.all([browser.start(), bridgeServer.start()])
    } catch (error) {
      const { message } = error as Error
      console.error(message)
      // A launch that comes meanwhile, with a browser installed by now, waits for our end and starts.
      this.#isQuitting = true
      await tellWithoutBrowser(message)
      process.exit(1)
    }
    await screen.watch()
  }

  /** False while the program ends: the new launch waits for that and starts one of its own. */
  #takeLaunch(message: InstanceMessage): boolean {
    if (this.#isQuitting) return false
    // A launch during our own start waits for it: before that there is no window to bring forward.
    void this.#ready.then(() => {
      if (message.kind === 'open-file') this.emit('open-file', message.path)
      else this.emit('second-instance', message.args, message.workingDirectory)
    })
    return true
  }

  #takeLastClose(): void {
    if (this.#isQuitting) return
    if (this.listenerCount('window-all-closed') === 0) this.quit()
    else this.emit('window-all-closed')
  }

  #takeSignal(): void {
    if (this.#willQuitWasSent) return
    this.quit()
    setTimeout(() => {
      for (const window of BrowserWindow.getAllWindows()) window.destroy()
      this.#finish()
    }, SIGNAL_PATIENCE_MS).unref()
  }

  #finish(): void {
    if (this.#willQuitWasSent) return
    this.#willQuitWasSent = true
    if (this.emit('will-quit')) this.exit()
  }
}

function findVersion(folder: string): string {
  try {
    const { version } = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'))
    if (typeof version === 'string') return version
  } catch {
    // Not in this folder.
  }
  const parent = dirname(folder)
  return parent === folder ? '0.0.0' : findVersion(parent)
}

export const app = new App()
