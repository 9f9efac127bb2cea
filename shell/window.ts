import { setTimeout as wait } from 'node:timers/promises'
import { browser } from './browser/browser'
import { Emitter } from './emitter'
import { fileAddress, type Page } from './page'
import {
  contains,
  fitInto,
  isSame,
  minimumSize,
  placeWindow,
  type WindowState,
  waitingBounds,
} from './placement'
import { screen } from './screen'
import { readPlace, setPlace } from './simulated-places'
import { type NativeWindow, nativeWindows } from './system/native-windows'
import { type TitleBar, type TitleBarButton, titleBarTexts } from './title-bar'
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
  /** The browser was lost with all its windows, and this one is opened anew. Its page loads again. */
  reopening: []
}

/** A page that takes longer is shown as far as it is. */
const LOAD_PATIENCE_MS = 3000
/** Before the next try, when a window couldn't be opened. */
const OPEN_PAUSE_MS = 500
/** The browser may just be ending, which closes its pages first. */
const CLOSE_CHECK_MS = 300
/** After the last change of size, so as not to pull against the user's hand. */
const SIZE_CHECK_MS = 400
/** The browser's wishes reach the window manager a little after it has answered us. */
const FOCUS_REFUSAL_MS = 2000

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
  /** It has the keyboard, or is to get it. */
  #wantsFocus: boolean
  #focusRefusal?: NodeJS.Timeout
  /** Its page has crashed while somebody worked with it. */
  #hasLostKeyboard = false
  #wasReady = false
  #isDestroyed = false
  #windowId?: number
  #native?: NativeWindow
  #isSeen = false
  #hasPicture = false
  #isUncovering = false
  #loadPatience?: NodeJS.Timeout
  #titleBarColors: TitleBarColors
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
    this.#wantsFocus = this.#isShown && options.focusable !== false
    this.#isFullScreen = options.fullscreen ?? false
    this.#titleBarColors = options.titleBarOverlay ?? {}
    let page: Page | undefined
    this.webContents = new WebContents(
      options,
      {
        closeRequested: () => this.close(),
        focusChanged: (isFocused) => this.#takeFocus(isFocused),
        pressed: () => this.#wantsFocus || this.focus(),
        placeChanged: () => this.#lookAtPlace(),
        responsivenessChanged: (isResponsive) => this.emit(isResponsive ? 'responsive' : 'unresponsive'),
        loaded: () => this.#takeLoad(),
        titleBarPressed: (button) => this.#takeTitleBarPress(button),
        dragged: (drag) => this.#native?.drag(drag),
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
    this.#wantsFocus = this.#options.focusable !== false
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
    this.#wantsFocus = true
    this.#native?.setFocusable(true)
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

  /** Colours the title bar where the shell or the browser draws it; where the system does, nothing changes. */
  setTitleBarOverlay(colors: TitleBarColors): void {
    this.#titleBarColors = { ...this.#titleBarColors, ...colors }
    if (colors.color) this.#page.setBarColor(colors.color)
    this.#page.setTitleBar(this.#titleBar)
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

  /** Keeps the dialog of a helper program in front, where a click into this window would hide it. */
  adoptDialog(processId: number): void {
    this.#native?.adoptDialog(processId)
  }

  // ---- Opening and closing ----

  async #open(): Promise<void> {
    if (this.#isOpening || this.#isDestroyed || this.#windowId !== undefined) return
    this.#isOpening = true
    // When the browser is lost, all its windows are opened again.
    while (!(await this.#tryToOpen()) && browser.isRunning) await wait(OPEN_PAUSE_MS)
    this.#isOpening = false
  }

  /** False when the window is still wanted. */
  async #tryToOpen(): Promise<boolean> {
    if (this.#isDestroyed) return true
    try {
      const hasTitleBar = this.#options.titleBarOverlay !== undefined && (browser.isHeadless || canDrag())
      const { windowId, targetId, native } = await this.#page.open({
        bounds: this.#wantedBounds,
        dress: {
          ...this.#options,
          wantsFocus: this.#wantsFocus,
          ...(hasTitleBar && { frame: false }),
          minimum: this.#physicalMinimum,
        },
        titleBar: hasTitleBar ? this.#titleBar : undefined,
      })
      if (this.#isDestroyed) {
        await browser.call('Target.closeTarget', { targetId })
        return true
      }
      this.#windowId = windowId
      this.#native = native
      this.#isSeen = false
      this.#arrange()
      this.#loadPatience = setTimeout(() => this.#takePicture(), LOAD_PATIENCE_MS).unref()
      return true
    } catch (error) {
      if (browser.isRunning && !this.#isDestroyed) console.error('A window could not be opened:', error)
      return this.#isDestroyed
    }
  }

  #finish(): void {
    this.#isDestroyed = true
    clearTimeout(this.#sizeCheck)
    clearTimeout(this.#loadPatience)
    clearTimeout(this.#focusRefusal)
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
        window.#native = undefined
        window.#hasPicture = false
        clearTimeout(window.#loadPatience)
        window.#page.lose()
      }
    })
    browser.on('restarted', () => {
      for (const window of windows) {
        window.emit('reopening')
        void window.#open()
      }
    })
    for (const change of ['display-metrics-changed', 'display-removed'] as const) {
      screen.on(change, () => {
        for (const window of windows) window.#fitDisplay()
      })
    }
    browser.on('bounds-changed', (_event, windowId) => {
      for (const window of windows) if (window.#windowId === windowId) window.#lookAtPlace()
    })
    browser.on('page-crashed', (_event, targetId, status, exitCode) => {
      const window = BrowserWindow.#find(targetId)
      if (!window) return
      window.#hasLostKeyboard ||= window.#isFocused
      window.#page.crash({ reason: crashReason(status), exitCode })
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
    // A covered window takes its place before anybody sees it.
    if (!this.#isShown && !this.#native?.isCovered) return 'normal'
    if (this.#isMinimized) return 'minimized'
    if (this.#isFullScreen) return 'fullscreen'
    return this.#isMaximized ? 'maximized' : 'normal'
  }

  get #wantedBounds(): Rectangle {
    return this.#isShown || canCover() ? this.#bounds : waitingBounds(this.#bounds)
  }

  /**
   * Brings the real window into line with what is wanted; several wishes in a row make one change. The browser activates
   * what it arranges, and would take the keyboard from whoever types in another window.
   */
  #arrange(): void {
    this.#mustArrange = true
    clearTimeout(this.#focusRefusal)
    if (!this.#wantsFocus) this.#native?.setFocusable(false)
    this.#arranging ??= this.#arrangeAll().finally(() => {
      this.#arranging = undefined
      this.#page.setTitleBar(this.#titleBar)
      void this.#uncover()
      this.#focusRefusal = setTimeout(() => {
        this.#native?.setFocusable(this.#mayTakeFocus)
      }, FOCUS_REFUSAL_MS).unref()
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
    const wanted = this.#wantedBounds
    const current = await readPlace(windowId)
    // A minimised window keeps its place or its full size, and comes back to it.
    if (state === 'minimized' && (current.state === 'normal' || current.state === 'maximized')) {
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

  /** The window appears when it has its place and its page a picture: a white one would light up the church. */
  async #uncover(): Promise<void> {
    const isReady = () => !this.#isSeen && this.#isShown && this.#hasPicture
    if (!isReady() || this.#isUncovering) return
    this.#isUncovering = true
    do {
      await this.#settled()
      await this.#page.painted()
    } while (this.#arranging)
    this.#isUncovering = false
    if (!isReady()) return
    this.#isSeen = true
    this.#native?.uncover()
  }

  #takePicture(): void {
    clearTimeout(this.#loadPatience)
    this.#hasPicture = true
    void this.#uncover()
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
    this.#page.setTitleBar(this.#titleBar)
    if (state === 'minimized' || isSame(before, bounds)) return
    if (before.width !== bounds.width || before.height !== bounds.height) this.emit('resize')
    if (before.x !== bounds.x || before.y !== bounds.y) this.emit('move')
    clearTimeout(this.#sizeCheck)
    this.#sizeCheck = setTimeout(() => this.#keepMinimumSize(), SIZE_CHECK_MS)
  }

  get #workArea(): Rectangle {
    return screen.getDisplayMatching(this.#currentBounds).workArea
  }

  get #physicalMinimum() {
    const { scaleFactor, workArea } = screen.getDisplayMatching(this.#currentBounds)
    const { width, height } = minimumSize(this.#options, workArea)
    return { width: Math.floor(width * scaleFactor), height: Math.floor(height * scaleFactor) }
  }

  /** A projector that shows the same picture may have made the display smaller than the window. */
  #fitDisplay(): void {
    this.#native?.setMinimumSize(this.#physicalMinimum)
    if (this.#isFullScreen) return
    const fitted = fitInto(this.#bounds, this.#workArea)
    if (!isSame(fitted, this.#bounds)) this.setBounds(fitted)
  }

  /** The browser lets the user make a window as small as they like. */
  #keepMinimumSize(): void {
    const minimum = minimumSize(this.#options, this.#workArea)
    const { width, height } = this.#bounds
    if (this.#state !== 'normal' || (width >= minimum.width && height >= minimum.height)) return
    this.setBounds({ width: Math.max(width, minimum.width), height: Math.max(height, minimum.height) })
  }

  /**
   * A window that stays on top needs no choosing from a list. It gets the keyboard from a press into it alone, since the
   * browser activates such windows when others open, too.
   */
  get #mayTakeFocus(): boolean {
    const { focusable = true, alwaysOnTop = false } = this.#options
    return this.#wantsFocus || (focusable && !alwaysOnTop)
  }

  #takeFocus(isFocused: boolean): void {
    if (this.#isFocused === isFocused) return
    this.#isFocused = isFocused
    if (!isFocused || !this.#options.alwaysOnTop) this.#wantsFocus = isFocused
    this.#native?.setFocusable(this.#mayTakeFocus)
    this.emit(isFocused ? 'focus' : 'blur')
  }

  get #titleBar(): TitleBar {
    const { color = '#ffffff', symbolColor = '#333333', height = 32 } = this.#titleBarColors
    return {
      color,
      symbolColor,
      height,
      state: this.#state,
      canDrag: !browser.isHeadless,
      texts: titleBarTexts(),
    }
  }

  #takeTitleBarPress(button: TitleBarButton): void {
    if (button === 'close') this.close()
    else if (button === 'minimize') this.minimize()
    else if (this.#isMaximized) this.restore()
    else this.maximize()
  }

  #takeLoad(): void {
    this.#takePicture()
    this.#returnKeyboard()
    if (this.#wasReady) return
    this.#wasReady = true
    this.emit('ready-to-show')
  }

  /** The system still counts the window as the active one, but its new page gets no keys before it is activated again. */
  #returnKeyboard(): void {
    if (!this.#hasLostKeyboard) return
    this.#hasLostKeyboard = false
    const isWorkingElsewhere = [...windows].some((other) => other !== this && other.#isFocused)
    if (!isWorkingElsewhere) this.#page.focus()
  }
}

/** Whether the window manager can do for our windows what it does at a frame. */
const canDrag = () => !browser.isHeadless && nativeWindows()?.canDrag() === true

/** Nobody sees a headless window anyway. */
const canCover = () => browser.isHeadless || nativeWindows()?.canCover === true

function crashReason(status: string): RenderProcessGone['reason'] {
  if (status === 'killed' || status === 'oom') return status
  if (status === 'normal') return 'clean-exit'
  if (status === 'abnormal') return 'abnormal-exit'
  if (status.startsWith('launch')) return 'launch-failed'
  if (status.startsWith('integrity')) return 'integrity-failure'
  return 'crashed'
}
