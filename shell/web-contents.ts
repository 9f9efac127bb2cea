import { Emitter } from './emitter'
import { Page, type PageOwner } from './page'
import { settings } from './settings'
import type { BrowserWindowOptions, KeyInput, KeyRow, RenderProcessGone } from './types'

type PageEvents = {
  /** After each load of the page. */
  'did-finish-load': []
  /** The process that ran the page has ended; the window stays, with a dead picture. */
  'render-process-gone': [details: RenderProcessGone]
  /** A key press that matched the window's key table. */
  'before-input-event': [input: KeyInput]
  /** Once after each thumbnail: the page no longer looks like it. */
  redrawn: []
  destroyed: []
}

let lastId = 0

/** What the main process can do with the page of a window. */
export class WebContents extends Emitter<PageEvents> {
  readonly id = ++lastId
  readonly #page: Page

  /** Windows make their own; `adopt` hands the page's inner side to the window alone. */
  constructor(options: BrowserWindowOptions, owner: PageOwner, adopt: (page: Page) => void) {
    super()
    this.#page = new Page(this, options, owner)
    adopt(this.#page)
  }

  /** Dropped silently when the page is closed or crashed; waits while the page is still connecting. */
  send(channel: string, ...args: unknown[]): void {
    this.#page.send(channel, args)
  }

  isDestroyed(): boolean {
    return this.#page.isDestroyed
  }

  isCrashed(): boolean {
    return this.#page.isCrashed
  }

  isLoading(): boolean {
    return this.#page.isLoading
  }

  getURL(): string {
    return this.#page.url
  }

  /** Also brings a crashed page back. */
  reload(): void {
    this.#page.reload()
  }

  stop(): void {
    this.#page.stop()
  }

  /** Keys seen (and taken) before the page; replaces the earlier table. */
  setKeyTable(rows: readonly KeyRow[]): void {
    this.#page.setKeys(rows)
  }

  /** Takes over what has changed in the keys of the whole program. */
  refreshKeys(): void {
    this.#page.updateKeys()
  }

  /**
   * There are developer tools only while developing: with them, full-screen windows show the browser's hints. Without
   * them, a browser that is asked for them in vain leaves the page deaf to every key.
   */
  openDevTools(): void {
    if (settings.isDevelopment) {
      this.#page.openDevTools().catch((error: Error) => console.warn(`No developer tools: ${error.message}`))
    } else console.warn('There are developer tools when NODE_ENV is "development".')
  }

  async toggleDevTools(): Promise<void> {
    if (!(await this.#page.closeDevTools())) this.openDevTools()
  }

  /** A PNG of what the page shows. */
  capturePage(): Promise<Buffer> {
    return this.#page.capture()
  }

  /** The same, `width` pixels wide, for whoever looks again and again: a page that stands still costs nothing. */
  takeThumbnail(width: number): Promise<Buffer> {
    return this.#page.thumbnail.take(width)
  }

  /** For this window alone. Level 0 is the page's own size, each step a fifth more. */
  setZoomLevel(level: number): void {
    this.#page.setZoomLevel(level)
  }

  getZoomLevel(): number {
    return this.#page.zoomLevel
  }

  /** The path of a file that the user gave the page; the code leads to the File object. Fails for anything else. */
  getFilePath(code: string): Promise<string | undefined> {
    return this.#page.filePath(code)
  }

  /** Completes with the value of the code's last expression, as plain data. */
  executeJavaScript(code: string): Promise<unknown> {
    return this.#page.evaluate(code)
  }
}
