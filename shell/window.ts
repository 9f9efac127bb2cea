import { setTimeout as wait } from 'node:timers/promises'
import { browser } from './browser/browser'
import { Emitter } from './emitter'
import { fileAddress, type Page } from './page'
import { screen } from './screen'
import { nativeWindows } from './system/native-windows'
import type { BrowserWindowOptions, Rectangle, RenderProcessGone, TitleBarColors } from './types'
import { WebContents } from './web-contents'

type WindowEvents = {
  /** Once, when the first page has loaded. */
  'ready-to-show': []
  /** The window is about to close; `preventDefault()` keeps it open. Not raised by `destroy()`. */
  close: []
  closed: []
  focus: []
  blur: []
  resize: []
  move: []
  /** The page hasn't answered for some seconds. */
  unresponsive: []
  responsive: []
}

type WindowState = 'normal' | 'minimized' | 'maximized' | 'fullscreen'

const DEFAULT_SIZE = { width: 800, height: 600 }
/** A window can't be hidden while its page loads: until it is shown it is only this large. */
const WAITING_SIZE = { width: 160, height: 90 }
/** The browser may just be ending, which closes its pages first. */
const CLOSE_CHECK_MS = 300
/** After the last change of size, so as not to pull against the user's hand. */
const SIZE_CHECK_MS = 400

const windows = new Set<BrowserWindow>()

/** News about the windows as a whole. */
export const windowEvents = new Emitter<{ 'all-closed': [] }>()

/** One window of the program with one page in it. */
export class BrowserWindow extends Emitter<WindowEvents> {
  static getAllWindows(): BrowserWindow[] {
    return [...windows]
  }

  static getFocusedWindow(): BrowserWindow | null {
    return [...windows].find((window) => window.#isFocused) ?? null
  }

  static fromWebContents(contents: WebContents): BrowserWindow | null {
    return [...windows].find((window) => window.webContents === contents) ?? null
  }

  readonly webContents: WebContents
  readonly #options: BrowserWindowOptions
  readonly #page: Page
  #title: string
  /** Where it is when it is neither minimised, nor maximised, nor full screen. */
  #bounds: Rectangle
  /** As last seen. */
  #currentBounds: Rectangle
  #isShown: boolean
  #isMinimized = false
  #isMaximized = false
  #isFullScreen: boolean
  #isFocused = false
  #wasReady = false
  #isDestroyed = false
  #windowId?: number
  #isOpening = false
  #arranging?: Promise<void>
  #mustArrange = false
  #sizeCheck?: NodeJS.Timeout

  constructor(options: BrowserWindowOptions = {}) {
    super()
    this.#options = options
    this.#title = options.title ?? ''
    this.#bounds = placeWindow(options, screen.getPrimaryDisplay().workArea)
    this.#currentBounds = this.#bounds
    this.#isShown = options.show !== false
    this.#isFullScreen = options.fullscreen ?? false
    let page: Page | undefined
    this.webContents = new WebContents(
      options,
      {
        closeRequested: () => this.close(),
        focusChanged: (isFocused) => this.#takeFocus(isFocused),
        placeChanged: () => this.#lookAtPlace(),
        responsivenessChanged: (isResponsive) => this.emit(isResponsive ? 'responsive' : 'unresponsive'),
        loaded: () => this.#takeLoad(),
      },
      (inner) => {
        page = inner
      },
    )
    this.#page = page as unknown as Page
    windows.add(this)
  }

  get id(): number {
    return this.webContents.id
  }

  /** Settles when the page has loaded; fails when it can't be. */
  loadFile(path: string, { query }: { query?: Record<string, string> } = {}): Promise<void> {
    return this.loadURL(fileAddress(path, query))
  }

  loadURL(address: string): Promise<void> {
    const loaded = this.#page.load(address)
    if (this.#windowId === undefined) void this.#open()
    return loaded
  }

  /** Shows the window and gives it the focus. */
  show(): void {
    this.showInactive()
    this.focus()
  }

  /** Shows the window and leaves the focus where it is. */
  showInactive(): void {
    this.#isShown = true
    this.#isMinimized = false
    this.#arrange()
  }

  /** The window is minimised: it can't be hidden altogether. */
  hide(): void {
    this.minimize()
  }

  isVisible(): boolean {
    return this.#isShown && !this.#isMinimized && !this.#isDestroyed
  }

  focus(): void {
    if (this.#options.focusable === false) return
    void this.#settled().then(() => this.#page.focus())
  }

  isFocused(): boolean {
    return this.#isFocused
  }

  minimize(): void {
    this.#isMinimized = true
    this.#arrange()
  }

  isMinimized(): boolean {
    return this.#isMinimized
  }

  restore(): void {
    if (this.#isMinimized) this.#isMinimized = false
    else this.#isMaximized = false
    this.#arrange()
  }

  maximize(): void {
    this.#isMaximized = true
    this.#arrange()
  }

  isMaximized(): boolean {
    return this.#isMaximized
  }

  /** Fills the display on which the window's bounds lie. */
  setFullScreen(flag: boolean): void {
    this.#isFullScreen = flag
    this.#arrange()
  }

  isFullScreen(): boolean {
    return this.#isFullScreen
  }

  setBounds(bounds: Partial<Rectangle>): void {
    this.#bounds = { ...this.#bounds, ...bounds }
    this.#currentBounds = this.#bounds
    this.#arrange()
  }

  getBounds(): Rectangle {
    return { ...this.#currentBounds }
  }

  setTitle(title: string): void {
    this.#title = title
    this.#page.setTitle(title)
  }

  getTitle(): string {
    return this.#title
  }

  /** Colours the title bar where the browser draws it; where the system does, nothing changes. */
  setTitleBarOverlay({ color }: TitleBarColors): void {
    if (color) this.#page.setBarColor(color)
  }

  /** Asks first: a listener of 'close' can refuse. */
  close(): void {
    if (this.#isDestroyed || !this.emit('close')) return
    setImmediate(() => this.destroy())
  }

  /** Closes the window without asking. It counts as closed at once. */
  destroy(): void {
    if (this.#isDestroyed) return
    const { targetId } = this.#page
    if (targetId) browser.call('Target.closeTarget', { targetId }).catch(() => {})
    this.#finish()
  }

  isDestroyed(): boolean {
    return this.#isDestroyed
  }

  // ---- Opening and closing ----

  async #open(): Promise<void> {
    if (this.#isOpening || this.#isDestroyed) return
    this.#isOpening = true
    try {
      const bounds = this.#isShown ? this.#bounds : waitingBounds(this.#bounds)
      const { windowId, targetId, nativeWindow } = await this.#page.open(
        bounds,
        this.#isShown && this.#options.focusable !== false,
      )
      if (this.#isDestroyed) {
        await browser.call('Target.closeTarget', { targetId })
        return
      }
      this.#windowId = windowId
      if (nativeWindow !== undefined) nativeWindows()?.dress(nativeWindow, this.#options)
      this.#arrange()
    } catch (error) {
      // When the browser is lost, all its windows are opened again.
      if (browser.isRunning) console.error('A window could not be opened:', error)
    } finally {
      this.#isOpening = false
    }
  }

  #finish(): void {
    this.#isDestroyed = true
    clearTimeout(this.#sizeCheck)
    this.#isFocused = false
    windows.delete(this)
    this.#page.destroy()
    this.emit('closed')
    // Later, so that whoever replaces the last window isn't taken for the end of the program.
    setImmediate(() => {
      if (windows.size === 0) windowEvents.emit('all-closed')
    })
  }

  static #find(targetId: string): BrowserWindow | undefined {
    return [...windows].find((window) => window.#page.targetId === targetId)
  }

  static {
    browser.on('lost', () => {
      for (const window of windows) {
        window.#windowId = undefined
        window.#page.lose()
      }
    })
    browser.on('restarted', () => {
      for (const window of windows) void window.#open()
    })
    browser.on('bounds-changed', (_event, windowId) => {
      for (const window of windows) if (window.#windowId === windowId) window.#lookAtPlace()
    })
    browser.on('page-crashed', (_event, targetId, status, exitCode) => {
      const window = BrowserWindow.#find(targetId)
      if (window) window.#page.crash({ reason: crashReason(status), exitCode })
    })
    browser.on('page-closed', (_event, targetId) => {
      setTimeout(() => {
        const window = browser.isRunning ? BrowserWindow.#find(targetId) : undefined
        if (window) window.#finish()
      }, CLOSE_CHECK_MS)
    })
  }

  // ---- Place on the screen ----

  get #state(): WindowState {
    if (!this.#isShown) return 'normal'
    if (this.#isMinimized) return 'minimized'
    if (this.#isFullScreen) return 'fullscreen'
    return this.#isMaximized ? 'maximized' : 'normal'
  }

  /** Brings the real window into line with what is wanted; several wishes in a row make one change. */
  #arrange(): void {
    this.#mustArrange = true
    this.#arranging ??= this.#arrangeAll().finally(() => {
      this.#arranging = undefined
    })
  }

  async #arrangeAll(): Promise<void> {
    while (this.#mustArrange && this.#windowId !== undefined) {
      this.#mustArrange = false
      await this.#arrangeOnce(this.#windowId).catch(() => {}) // The window has gone meanwhile.
    }
  }

  async #arrangeOnce(windowId: number): Promise<void> {
    const state = this.#state
    const wanted = this.#isShown ? this.#bounds : waitingBounds(this.#bounds)
    const current = await readPlace(windowId)
    // A minimised window keeps its place, and comes back to it.
    if (state === 'minimized' && current.state === 'normal') {
      await setPlace(windowId, { windowState: state })
      return
    }
    if (current.state === state && state !== 'normal' && contains(current.bounds, wanted)) return
    if (current.state !== 'normal') {
      await setPlace(windowId, { windowState: 'normal' })
      for (let look = 0; look < 20 && (await readPlace(windowId)).state !== 'normal'; look++) await wait(25)
    }
    // Between displays of different scale the browser counts the first move in the old display's pixels.
    for (let attempt = 0; attempt < 3; attempt++) {
      if (isSame((await readPlace(windowId)).bounds, wanted)) break
      const { x: left, y: top, width, height } = wanted
      await setPlace(windowId, { left, top, width, height })
    }
    if (state !== 'normal') await setPlace(windowId, { windowState: state })
    this.#currentBounds = (await readPlace(windowId)).bounds
  }

  async #settled(): Promise<void> {
    while (this.#arranging) await this.#arranging
  }

  /** The user, or the system, has changed something. */
  async #lookAtPlace(): Promise<void> {
    await this.#settled()
    if (this.#windowId === undefined || !this.#isShown) return
    const place = await readPlace(this.#windowId).catch(() => undefined)
    if (!place || this.#arranging) return
    const before = this.#currentBounds
    const { state, bounds } = place
    this.#isMinimized = state === 'minimized'
    if (state !== 'minimized') {
      this.#isFullScreen = state === 'fullscreen'
      this.#isMaximized = state === 'maximized'
      this.#currentBounds = bounds
    }
    if (state === 'normal') this.#bounds = bounds
    if (state === 'minimized' || isSame(before, bounds)) return
    if (before.width !== bounds.width || before.height !== bounds.height) this.emit('resize')
    if (before.x !== bounds.x || before.y !== bounds.y) this.emit('move')
    clearTimeout(this.#sizeCheck)
    this.#sizeCheck = setTimeout(() => this.#keepMinimumSize(), SIZE_CHECK_MS)
  }

  /** The browser lets the user make a window as small as they like. */
  #keepMinimumSize(): void {
    const { minWidth = 0, minHeight = 0 } = this.#options
    const { width, height } = this.#bounds
    if (this.#state !== 'normal' || (width >= minWidth && height >= minHeight)) return
    this.setBounds({ width: Math.max(width, minWidth), height: Math.max(height, minHeight) })
  }

  #takeFocus(isFocused: boolean): void {
    if (this.#isFocused === isFocused) return
    this.#isFocused = isFocused
    this.emit(isFocused ? 'focus' : 'blur')
  }

  #takeLoad(): void {
    if (this.#wasReady) return
    this.#wasReady = true
    this.emit('ready-to-show')
  }
}

async function readPlace(windowId: number): Promise<{ state: WindowState; bounds: Rectangle }> {
  const { bounds } = await browser.call<{
    bounds: { left: number; top: number; width: number; height: number; windowState: WindowState }
  }>('Browser.getWindowBounds', { windowId })
  const { left: x, top: y, width, height, windowState } = bounds
  return { state: windowState, bounds: { x, y, width, height } }
}

const setPlace = (windowId: number, bounds: object) =>
  browser.call('Browser.setWindowBounds', { windowId, bounds })

const isSame = (one: Rectangle, other: Rectangle) =>
  one.x === other.x && one.y === other.y && one.width === other.width && one.height === other.height

/** Whether a full-screen window is on the display where it is wanted. */
const contains = (outer: Rectangle, { x, y }: Rectangle) =>
  x >= outer.x && y >= outer.y && x < outer.x + outer.width && y < outer.y + outer.height

/** Windows without a place of their own go to the middle, and never reach beyond the display. */
export function placeWindow(options: BrowserWindowOptions, workArea: Rectangle): Rectangle {
  const { x, y } = options
  const isPlaced = x !== undefined && y !== undefined
  const { width, height } = { ...DEFAULT_SIZE, ...pickSize(options) }
  if (isPlaced) return { x, y, width, height }
  const fitted = { width: Math.min(width, workArea.width), height: Math.min(height, workArea.height) }
  return {
    x: workArea.x + Math.floor((workArea.width - fitted.width) / 2),
    y: workArea.y + Math.floor((workArea.height - fitted.height) / 2),
    ...fitted,
  }
}

function pickSize({ width, height }: BrowserWindowOptions) {
  return { ...(width !== undefined && { width }), ...(height !== undefined && { height }) }
}

function waitingBounds({ x, y, width, height }: Rectangle): Rectangle {
  const size = { width: Math.min(width, WAITING_SIZE.width), height: Math.min(height, WAITING_SIZE.height) }
  return {
    x: x + Math.floor((width - size.width) / 2),
    y: y + Math.floor((height - size.height) / 2),
    ...size,
  }
}

function crashReason(status: string): RenderProcessGone['reason'] {
  if (status === 'killed' || status === 'oom') return status
  if (status === 'normal') return 'clean-exit'
  if (status === 'abnormal') return 'abnormal-exit'
  if (status.startsWith('launch')) return 'launch-failed'
  if (status.startsWith('integrity')) return 'integrity-failure'
  return 'crashed'
}
