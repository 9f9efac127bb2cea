import { setTimeout as wait } from 'node:timers/promises'
import { pathToFileURL } from 'node:url'
import { onEachBeat } from './beat'
import type { TransportStart } from './bridge/messages'
import { PageLink } from './bridge/page-link'
import { bridgeServer } from './bridge/server'
import { browser, type OpenPage } from './browser/browser'
import { FrameWatch } from './frame-watch'
import { KeyTable, sharedKeys } from './key-table'
import type { Drag, DragPart, WindowDress } from './system/native-windows'
import { openExternal } from './system/open'
import { Thumbnail } from './thumbnail'
import type { TitleBar, TitleBarButton } from './title-bar'
import titleBarScript from './title-bar-script.js?raw'
import type { BrowserWindowOptions, KeyInput, KeyRow, Rectangle, RenderProcessGone } from './types'
import type { WebContents } from './web-contents'
import windowScript from './window-script.js?raw'

const HANG_LIMIT_MS = 4000
const PAINT_LIMIT_MS = 500
const LOGS_KEPT = 100
/** As browsers count zoom levels. */
const ZOOM_STEP = 1.2
/** The name under which `windowScript` keeps apart from the page's own scripts. */
const WORLD = 'shell'

/** Lets the window script open the address outside; pages get no windows of their own. */
const pageOpenScript = `if (window === window.top) window.open = (address) => {
  const detail = new URL(String(address ?? ''), location.href).href
  window.dispatchEvent(new CustomEvent('shell:open', { detail }))
  return null
}`

type Params = Record<string, unknown>

/** What a window learns from its page. */
export interface PageOwner {
  closeRequested(): void
  focusChanged(isFocused: boolean): void
  /** The user has pressed somewhere in the page. Only told by windows that stay on top. */
  pressed(): void
  placeChanged(): void
  responsivenessChanged(isResponsive: boolean): void
  loaded(): void
  titleBarPressed(button: TitleBarButton): void
  dragged(drag: Drag): void
}

interface PageOpening {
  readonly bounds: Rectangle
  readonly dress: Omit<WindowDress, 'backgroundColor'>
  readonly titleBar?: TitleBar
}

/** The page of one window, through reloads, crashes and restarts of the browser. */
export class Page {
  readonly #contents: WebContents
  readonly #options: BrowserWindowOptions
  readonly #owner: PageOwner
  readonly #link?: PageLink
  readonly #keys = new KeyTable()
  #open?: OpenPage
  #isPrepared = false
  #url = 'about:blank'
  #title: string | undefined
  #barColor: string | undefined
  #titleBar?: TitleBar
  #zoomLevel = 0
  #loading?: { resolve(): void; reject(error: Error): void }
  #scriptId?: string
  #scriptVersion = 0
  #preloadId?: string
  #devToolsId?: string
  /** Where `windowScript` runs: one place for each frame. */
  #worlds = new Set<number>()
  #endHangChecks?: () => void
  /** Runs while a question is unanswered. */
  #patience?: NodeJS.Timeout
  #isResponsive = true
  #hasDialog = false
  #logCount = 0
  #isLeaving = false
  readonly thumbnail = new Thumbnail(
    (method, params) => this.#ask(method, params),
    () => this.#contents.emit('redrawn'),
  )
  readonly #frames = new FrameWatch(() =>
    this.#runInWorlds(`if (window === window.top) dispatchEvent(new Event('shell:frames-lost'))`),
  )
  isCrashed = false
  isDestroyed = false

  constructor(contents: WebContents, options: BrowserWindowOptions, owner: PageOwner) {
    this.#contents = contents
    this.#options = options
    this.#owner = owner
    this.#title = options.title
    this.#barColor = options.titleBarOverlay?.color
    if (options.preload) this.#link = new PageLink(contents)
  }

  get url(): string {
    return this.#url
  }

  get isLoading(): boolean {
    return this.#loading !== undefined
  }

  get targetId(): string | undefined {
    return this.#open?.targetId
  }

  get zoomLevel(): number {
    return this.#zoomLevel
  }

  /** Says where to go. A page that isn't open yet goes there when it is. */
  load(url: string): Promise<void> {
    this.#loading?.reject(new Error(`Another page was loaded instead of ${this.#url}`))
    this.#url = url
    const loaded = new Promise<void>((resolve, reject) => {
      this.#loading = { resolve, reject }
    })
    // Whoever doesn't wait for the page shouldn't have to care either.
    loaded.catch(() => {})
    if (this.#isPrepared) this.#navigate()
    return loaded
  }

  async open({ bounds, dress, titleBar }: PageOpening): Promise<OpenPage> {
    const backgroundColor = this.#backgroundColor
    const title = this.#title ?? ''
    const open = await browser.openPage({ title, bounds, dress: { ...dress, backgroundColor } })
    this.#open = open
    // A window that couldn't be reached has kept its frame.
    this.#titleBar = open.native || browser.isHeadless ? titleBar : undefined
    try {
      await Promise.race([this.#prepare(open.sessionId), open.ended])
    } catch (error) {
      this.lose()
      browser.closePage(open)
      throw error
    }
    this.#isPrepared = true
    this.#navigate()
    this.#endHangChecks ??= onEachBeat(() => {
      this.#checkForHang()
      this.#frames.look()
    })
    return open
  }

  reload(): void {
    if (this.isCrashed) {
      // The process may have ended before it had the page that is to come back.
      this.#go()
      return
    }
    this.#isLeaving = true
    void this.#call('Page.reload')
  }

  stop(): void {
    void this.#call('Page.stopLoading')
    this.#endLoading(new Error('Loading was stopped'))
  }

  /** The browser has gone and will come back; what is sent meanwhile waits. */
  lose(): void {
    this.thumbnail.end()
    this.#frames.clear()
    this.#open = undefined
    this.#isPrepared = false
    this.#worlds.clear()
    this.#takeAnswer()
    this.#hasDialog = false
  }

  destroy(): void {
    this.isDestroyed = true
    this.thumbnail.end()
    this.#frames.clear()
    this.#endHangChecks?.()
    this.#takeAnswer()
    this.#endLoading(new Error('The window was closed'))
    if (this.#link) bridgeServer.dismiss(this.#link)
    if (this.#open) browser.forget(this.#open.sessionId)
    this.#open = undefined
    this.#contents.emit('destroyed')
  }

  crash(details: RenderProcessGone): void {
    // Whoever opens the page learns of it, too, and opens another one.
    if (!this.#isPrepared) return
    this.isCrashed = true
    this.thumbnail.end()
    this.#worlds.clear()
    this.#takeAnswer()
    this.#link?.reset()
    this.#contents.emit('render-process-gone', details)
  }

  send(channel: string, args: unknown[]): void {
    if (!this.isDestroyed && !this.isCrashed) this.#link?.push(channel, args)
  }

  setKeys(rows: readonly KeyRow[]): void {
    this.#keys.set(rows)
    this.updateKeys()
  }

  updateKeys(): void {
    this.#updateScript()
    this.#runInWorlds(`setKeys(${JSON.stringify(this.#keyTexts())})`)
  }

  setTitle(title: string): void {
    this.#title = title
    this.#updateScript()
    this.#runInWorlds(`if (window === window.top) document.title = ${JSON.stringify(title)}`)
  }

  setBarColor(color: string): void {
    this.#barColor = color
    this.#updateScript()
    this.#runInWorlds(`if (window === window.top) colorBar(${JSON.stringify(color)})`)
  }

  /** Only where the window has opened with one. */
  setTitleBar(titleBar: TitleBar): void {
    if (!this.#titleBar || JSON.stringify(titleBar) === JSON.stringify(this.#titleBar)) return
    this.#titleBar = titleBar
    this.#updateScript()
    this.#runInWorlds(`globalThis.showTitleBar?.(${JSON.stringify(titleBar)})`)
  }

  setZoomLevel(level: number): void {
    this.#zoomLevel = level
    this.#updateScript()
    this.#runInWorlds(
      `if (window === window.top) {
        document.documentElement.style.zoom = ${this.#zoomFactor()}
        globalThis.showTitleBar?.()
      }`,
    )
  }

  async evaluate(expression: string): Promise<unknown> {
    const answer = (await this.#ask('Runtime.evaluate', {
      expression,
      awaitPromise: true,
      returnByValue: true,
    })) as { result: { value?: unknown }; exceptionDetails?: ExceptionDetails }
    if (answer.exceptionDetails) throw new Error(describe(answer.exceptionDetails))
    return answer.result.value
  }

  /** Where a File object of the page lies on this computer; browsers tell that to nobody but their debugger. */
  async filePath(expression: string): Promise<string | undefined> {
    const { result } = (await this.#ask('Runtime.evaluate', { expression })) as {
      result: { objectId?: string }
    }
    if (result.objectId === undefined) return undefined
    const { objectId } = result
    try {
      return ((await this.#ask('DOM.getFileInfo', { objectId })).path as string) || undefined
    } finally {
      void this.#call('Runtime.releaseObject', { objectId })
    }
  }

  /** Settles when what the page shows has reached the window, or soon in any case. */
  async painted(): Promise<void> {
    const expression = 'new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)))'
    await Promise.race([
      this.#call('Runtime.evaluate', { expression, awaitPromise: true }),
      wait(PAINT_LIMIT_MS),
    ])
  }

  async capture(): Promise<Buffer> {
    const { data } = await this.#ask('Page.captureScreenshot', { format: 'png', optimizeForSpeed: true })
    return Buffer.from(String(data), 'base64')
  }

  async openDevTools(): Promise<void> {
    const { targetId } = await browser.call<{ targetId: string }>('Target.openDevTools', {
      targetId: this.targetId,
    })
    this.#devToolsId = targetId
  }

  /** False when there were none. */
  async closeDevTools(): Promise<boolean> {
    const targetId = this.#devToolsId
    this.#devToolsId = undefined
    if (targetId === undefined) return false
    // The user may have closed them already.
    return browser.call('Target.closeTarget', { targetId }).then(
      () => true,
      () => false,
    )
  }

  focus(): void {
    void this.#call('Page.bringToFront')
  }

  // ---- Setting up ----

  async #prepare(sessionId: string): Promise<void> {
    this.#scriptId = undefined
    browser.listen(sessionId, (method, params) => this.#takeEvent(method, params))
    const color = readColor(this.#backgroundColor)
    this.#preloadId = undefined
    await Promise.all([
      this.#ask('Page.enable'),
      this.#ask('Runtime.enable'),
      this.#ask('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: false,
        flatten: true,
        filter: [{ type: 'iframe' }],
      }),
      this.#ask('Runtime.addBinding', { name: 'report', executionContextName: WORLD }),
      this.#addWindowScript(),
      this.#ask('Page.addScriptToEvaluateOnNewDocument', { source: pageOpenScript }),
      this.#addPreload(),
      color && this.#ask('Emulation.setDefaultBackgroundColorOverride', { color }),
    ])
  }

  /** Only pages from where this window was told to load get the bridge, and only in the top frame. */
  async #addPreload(): Promise<void> {
    const link = this.#link
    const isFile = this.#url.startsWith('file:')
    if (!link || !(isFile || /^https?:/.test(this.#url))) return
    const home = new URL(isFile ? '.' : '/', this.#url).href
    this.#removeScript(this.#preloadId)
    bridgeServer.admit(link, home)
    const { script = '', values = {} } = this.#options.preload ?? {}
    const start: TransportStart = { address: bridgeServer.address, secret: link.secret, values }
    const { identifier } = await this.#ask('Page.addScriptToEvaluateOnNewDocument', {
      source: `if (window === window.top && location.href.startsWith(new URL(${JSON.stringify(home)}).href)) {
(function (__shell) {
${script}
})(${JSON.stringify(start)})
}`,
    })
    this.#preloadId = identifier as string
  }

  async #addWindowScript(): Promise<void> {
    this.#scriptVersion += 1
    const version = this.#scriptVersion
    const config = {
      platform: process.platform,
      keys: this.#keyTexts(),
      title: this.#title,
      barColor: this.#barColor,
      zoom: this.#zoomFactor(),
      titleBar: this.#titleBar,
      tellsPresses: this.#options.alwaysOnTop === true,
    }
    const { identifier } = await this.#ask('Page.addScriptToEvaluateOnNewDocument', {
      source: `((config) => {\n${windowScript}\n${titleBarScript}\n})(${JSON.stringify(config)})`,
      worldName: WORLD,
    })
    // After several changes in a row only the last script may stay: each one acts on every click.
    if (version === this.#scriptVersion) this.#scriptId = identifier as string
    else this.#removeScript(identifier as string)
  }

  /** Later loads start with what has changed since. */
  #updateScript(): void {
    if (!this.#open) return
    this.#removeScript(this.#scriptId)
    this.#scriptId = undefined
    this.#addWindowScript().catch(() => {})
  }

  #removeScript(identifier: string | undefined): void {
    if (identifier !== undefined) void this.#call('Page.removeScriptToEvaluateOnNewDocument', { identifier })
  }

  /** Windows can't be transparent; a dark ground suits what is meant to lie over a picture. */
  get #backgroundColor(): string {
    return this.#options.backgroundColor ?? (this.#options.transparent ? '#141414' : '#ffffff')
  }

  #keyTexts() {
    return [...this.#keys.toTexts(), ...sharedKeys.toTexts()]
  }

  #zoomFactor(): number {
    return ZOOM_STEP ** this.#zoomLevel
  }

  #navigate(): void {
    this.#addPreload().catch(() => {})
    this.#go()
  }

  #go(): void {
    this.isCrashed = false
    this.#isLeaving = true
    this.#ask('Page.navigate', { url: this.#url })
      .then(({ errorText }) => {
        if (errorText) this.#endLoading(new Error(`${this.#url} can't be loaded: ${errorText}`))
      })
      .catch((error) => this.#endLoading(error))
  }

  // ---- News from the page ----

  #takeEvent(method: string, params: Params): void {
    if (method === 'Runtime.bindingCalled') {
      if (params.name === 'report') this.#takeReport(JSON.parse(String(params.payload)))
    } else if (method === 'Runtime.executionContextCreated') {
      const { id, name } = params.context as { id: number; name: string }
      if (name === WORLD) this.#worlds.add(id)
    } else if (method === 'Runtime.executionContextDestroyed') {
      this.#worlds.delete(params.executionContextId as number)
    } else if (method === 'Runtime.executionContextsCleared') {
      this.#worlds.clear()
    } else if (method === 'Runtime.consoleAPICalled') {
      this.#takeLog()
    } else if (method === 'Runtime.exceptionThrown') {
      console.error(`[${this.#title ?? 'page'}] ${describe(params.exceptionDetails as ExceptionDetails)}`)
    } else if (method === 'Page.frameNavigated') {
      const { parentId, unreachableUrl } = params.frame as { parentId?: string; unreachableUrl?: string }
      if (parentId !== undefined) return
      this.#isLeaving = false
      // For the place of an error object the browser would read the page's whole program a second time. With each new
      // page it forgets that we don't want to know.
      void this.#call('Runtime.setMaxCallStackSizeToCapture', { size: 0 })
      // The user can reload a crashed page with the browser's own button.
      this.isCrashed = false
      if (unreachableUrl) this.#endLoading(new Error(`${unreachableUrl} can't be loaded`))
    } else if (method === 'Page.loadEventFired') {
      this.#takeLoad()
    } else if (method === 'Page.javascriptDialogOpening') {
      this.#takeDialog(String(params.type))
    } else if (method === 'Page.javascriptDialogClosed') {
      this.#hasDialog = false
    } else if (method === 'Page.screencastFrame') {
      this.thumbnail.receive(params)
    } else if (method === 'Target.attachedToTarget') {
      this.#frames.add(params.sessionId as string)
    } else if (method === 'Target.detachedFromTarget') {
      this.#frames.remove(params.sessionId as string)
    }
  }

  /** The browser holds every object that a page logs, in case we ask for it. A screen may run for weeks. */
  #takeLog(): void {
    this.#logCount += 1
    if (this.#logCount % LOGS_KEPT === 0) {
      void this.#call('Runtime.releaseObjectGroup', { objectGroup: 'console' })
    }
  }

  #takeReport([subject, ...details]: [string, ...unknown[]]): void {
    if (subject === 'key') {
      const [id, input] = details as [number, KeyInput]
      this.#contents.emit('before-input-event', input)
      this.#keys.press(id, input)
      sharedKeys.press(id, input)
    } else if (subject === 'open') {
      openExternal(String(details[0])).catch((error) => console.error('The link was not opened:', error))
    } else if (subject === 'focus' || subject === 'blur') {
      this.#owner.focusChanged(subject === 'focus')
    } else if (subject === 'press') {
      this.#owner.pressed()
    } else if (subject === 'place') {
      this.#owner.placeChanged()
    } else if (subject === 'title-bar') {
      this.#owner.titleBarPressed(details[0] as TitleBarButton)
    } else if (subject === 'drag') {
      const [part, x, y] = details as [DragPart, number, number]
      this.#owner.dragged({ part, x, y })
    }
  }

  #takeLoad(): void {
    // Without a gesture the browser would skip 'beforeunload', our only sign that the user closes the window.
    void this.#call('Runtime.evaluate', { expression: '0', userGesture: true })
    this.#endLoading()
    this.#owner.loaded()
    this.#contents.emit('did-finish-load')
  }

  #takeDialog(type: string): void {
    if (type === 'beforeunload') {
      const accept = this.#isLeaving
      void this.#call('Page.handleJavaScriptDialog', { accept })
      if (!accept) this.#owner.closeRequested()
    } else if (browser.isHeadless) {
      void this.#call('Page.handleJavaScriptDialog', { accept: type === 'alert' })
    } else this.#hasDialog = true
  }

  #checkForHang(): void {
    if (!this.#open || this.isCrashed || this.#hasDialog || this.#patience) return
    const patience = setTimeout(() => this.#takeSilence(), HANG_LIMIT_MS)
    this.#patience = patience
    void this.#call('Runtime.evaluate', { expression: '0' }).then(() => {
      if (this.#patience !== patience) return
      this.#takeAnswer()
      if (!this.#isResponsive) this.#setResponsive(true)
    })
  }

  #takeAnswer(): void {
    clearTimeout(this.#patience)
    this.#patience = undefined
  }

  #takeSilence(): void {
    // It is the user who lets the page wait; it is asked again afterwards.
    if (this.#hasDialog) this.#takeAnswer()
    else if (this.#isResponsive) this.#setResponsive(false)
  }

  #setResponsive(isResponsive: boolean): void {
    this.#isResponsive = isResponsive
    this.#owner.responsivenessChanged(isResponsive)
  }

  #endLoading(error?: Error): void {
    const loading = this.#loading
    this.#loading = undefined
    if (error) loading?.reject(error)
    else loading?.resolve()
  }

  // ---- Speaking to the browser ----

  #ask(method: string, params: Params = {}): Promise<Params> {
    if (!this.#open) return Promise.reject(new Error('The page is not open'))
    return browser.call(method, params, this.#open.sessionId)
  }

  /** For what may be in vain: the page can go away at any moment. */
  async #call(method: string, params: Params = {}): Promise<void> {
    await this.#ask(method, params).catch(() => {})
  }

  #runInWorlds(expression: string): void {
    for (const contextId of this.#worlds) void this.#call('Runtime.evaluate', { expression, contextId })
  }
}

interface ExceptionDetails {
  readonly text: string
  readonly exception?: { readonly description?: string }
}

function describe({ text, exception }: ExceptionDetails): string {
  return exception?.description ?? text
}

/** "#rrggbb" as the browser wants it. */
function readColor(text: string | undefined) {
  const [, red, green, blue] = /^#(..)(..)(..)$/.exec(text ?? '') ?? []
  if (!blue) return undefined
  return { r: Number.parseInt(red, 16), g: Number.parseInt(green, 16), b: Number.parseInt(blue, 16), a: 1 }
}

export function fileAddress(path: string, query?: Record<string, string>): string {
  const address = pathToFileURL(path)
  if (query) address.search = new URLSearchParams(query).toString()
  return address.href
}
