// Stands in for the desktop shell in unit tests: windows that record what their pages are told.
import { EventEmitter } from 'node:events'
import type { BrowserWindowOptions, Display, KeyRow, Rectangle } from '../../shell'

class FakePage extends EventEmitter {
  /**
   * Counts on across all windows, so no two pages share an id; the sermon window tells its page
   * from others by it.
   */
  static nextId = 1
  readonly id = FakePage.nextId++
  readonly received: unknown[][] = []
  keys: readonly KeyRow[] = []
  destroyed = false
  crashed = false
  reloads = 0
  send(...message: unknown[]): void {
    this.received.push(message)
  }
  isDestroyed(): boolean {
    return this.destroyed
  }
  isCrashed(): boolean {
    return this.crashed
  }
  reload(): void {
    this.reloads += 1
  }
  setKeyTable(keys: readonly KeyRow[]): void {
    this.keys = keys
  }
  setZoomLevel(): void {}
  executeJavaScript(): Promise<void> {
    return Promise.resolve()
  }
  /**
   * Looks for the key alone: the row's modifiers are not compared, and the first match wins. An
   * unknown key does nothing.
   */
  press(key: string, age = 0): void {
    this.keys.find((row) => row.key === key)?.press({ key, age } as never)
  }
  crash(reason = 'crashed'): void {
    // Set before the event, so that listeners already find the page crashed.
    this.crashed = true
    this.emit('render-process-gone', {}, { reason, exitCode: 1 })
  }
}

export class BrowserWindow extends EventEmitter {
  static all: BrowserWindow[] = []
  static getAllWindows = (): BrowserWindow[] => BrowserWindow.all
  readonly webContents = new FakePage()
  readonly shown: string[] = []
  constructor(readonly options: BrowserWindowOptions) {
    super()
    BrowserWindow.all.push(this)
  }
  async loadFile(): Promise<void> {}
  show(): void {
    this.shown.push('shown')
  }
  showInactive(): void {
    this.shown.push('shown beside the focus')
  }
  minimize(): void {
    this.shown.push('minimised')
  }
  /** The operator works on the first display. */
  getBounds(): Rectangle {
    return displays[0].bounds
  }
  setTitle(title: string): void {
    this.shown.push(title)
  }
  setBounds({ x }: Rectangle): void {
    this.shown.push(`at ${x}`)
  }
  focus(): void {}
  isFocused(): boolean {
    return false
  }
  isMinimized(): boolean {
    return false
  }
  setFullScreen(): void {
    this.shown.push('full screen')
  }
  close(): void {
    // Listeners run synchronously within `emit`, so a refusal is known before the next line. One
    // that calls `preventDefault` later can't keep the window.
    let refused = false
    this.emit('close', { preventDefault: () => (refused = true) })
    if (!refused) this.destroy()
  }
  destroy(): void {
    // A second call ends here, so `closed` is emitted once, and its listeners already find the
    // window destroyed and off the list.
    if (this.webContents.destroyed) return
    this.webContents.destroyed = true
    BrowserWindow.all = BrowserWindow.all.filter((window) => window !== this)
    this.emit('closed')
  }
  isDestroyed(): boolean {
    return this.webContents.destroyed
  }
}

export const app = {
  isPackaged: false,
  getLocale: () => 'zh-CN',
  getPreferredSystemLanguages: () => ['zh-CN'],
}

/**
 * Empty until a test fills it; `getBounds` throws before that.
 */
export const displays: Display[] = []
export const screen = Object.assign(new EventEmitter(), {
  getAllDisplays: () => displays,
  getPrimaryDisplay: () => displays[0],
  // Compares the left edge alone and falls back to the first display.
  getDisplayMatching: ({ x }: Rectangle) => displays.find(({ bounds }) => bounds.x === x) ?? displays[0],
})

export function display(id: number, options: Partial<Display> = {}): Display {
  // Displays stand side by side: id 0 begins at x = 0, id 1 at 1920, id 2 at 3840.
  const bounds = { x: id * 1920, y: 0, width: 1920, height: 1080 }
  const workArea = { ...bounds, height: 1040 }
  // The options come last and win; other bounds given there leave the work area as computed above.
  return { id, label: '', bounds, workArea, scaleFactor: 1, internal: false, ...options }
}
