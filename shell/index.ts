// First landing: final names and signatures. The bodies follow in the modules beside this file.
import type { EventEmitter } from 'node:events'
import type {
  BrowserWindowOptions, Display, KeyInput, KeyRow, MessageBoxOptions, OpenDialogOptions, Rectangle,
  RenderProcessGone, SaveDialogOptions, ShellEvent, TitleBarColors,
} from './types'

export type * from './types'

type Off = () => void

export declare class App {
  readonly isPackaged: boolean
  whenReady(): Promise<void>
  isReady(): boolean
  quit(): void
  exit(code?: number): void
  /** False when another instance of this user runs already; it has then received our arguments. */
  requestSingleInstanceLock(): Promise<boolean>
  getVersion(): string
  getLocale(): string
  getPreferredSystemLanguages(): string[]
  getPath(name: 'userData' | 'temp' | 'home' | 'documents' | 'downloads'): string
  on(name: 'ready' | 'window-all-closed' | 'before-quit' | 'will-quit' | 'quit' | 'activate', listener: (event: ShellEvent) => void): this
  on(name: 'open-file', listener: (event: ShellEvent, path: string) => void): this
  on(name: 'second-instance', listener: (event: ShellEvent, args: string[], workingDirectory: string) => void): this
}
export declare const app: App

export declare class WebContents {
  readonly id: number
  /** Dropped silently when the page is closed or crashed; waits while the page is still connecting. */
  send(channel: string, ...args: unknown[]): void
  isDestroyed(): boolean
  isCrashed(): boolean
  isLoading(): boolean
  getURL(): string
  reload(): void
  stop(): void
  /** Keys seen (and taken) before the page; replaces the earlier table. */
  setKeyTable(rows: readonly KeyRow[]): void
  toggleDevTools(): void
  openDevTools(): void
  capturePage(options?: { width?: number }): Promise<Buffer>
  setZoomLevel(level: number): void
  getZoomLevel(): number
  executeJavaScript(code: string): Promise<unknown>
  on(name: 'did-finish-load' | 'destroyed', listener: (event: ShellEvent) => void): this
  on(name: 'render-process-gone', listener: (event: ShellEvent, details: RenderProcessGone) => void): this
  on(name: 'before-input-event', listener: (event: ShellEvent, input: KeyInput) => void): this
  once: WebContents['on']
  removeListener(name: string, listener: (...args: never[]) => void): this
}

export declare class BrowserWindow {
  constructor(options?: BrowserWindowOptions)
  static getAllWindows(): BrowserWindow[]
  static getFocusedWindow(): BrowserWindow | null
  static fromWebContents(page: WebContents): BrowserWindow | null
  readonly id: number
  readonly webContents: WebContents
  /** Settles when the page has loaded; fails when it can't be. */
  loadFile(path: string, options?: { query?: Record<string, string> }): Promise<void>
  loadURL(address: string): Promise<void>
  show(): void
  hide(): void
  isVisible(): boolean
  focus(): void
  isFocused(): boolean
  minimize(): void
  isMinimized(): boolean
  restore(): void
  setFullScreen(flag: boolean): void
  isFullScreen(): boolean
  setBounds(bounds: Partial<Rectangle>): void
  getBounds(): Rectangle
  setTitle(title: string): void
  getTitle(): string
  setTitleBarOverlay(colors: TitleBarColors): void
  /** Asks first: listeners of 'close' can refuse. */
  close(): void
  /** Closes without asking. */
  destroy(): void
  isDestroyed(): boolean
  on(name: 'ready-to-show' | 'close' | 'closed' | 'focus' | 'blur' | 'resize' | 'move' | 'unresponsive' | 'responsive', listener: (event: ShellEvent) => void): this
  once: BrowserWindow['on']
  removeListener(name: string, listener: (...args: never[]) => void): this
}

export interface IpcEvent {
  readonly sender: WebContents
}
// biome-ignore lint/suspicious/noExplicitAny: each channel has its own arguments; the caller's contract types them
type Handler = (event: IpcEvent, ...args: any[]) => unknown
export declare const ipcMain: {
  /** One handler for each channel; a second one is refused. */
  handle(channel: string, handler: Handler): void
  removeHandler(channel: string): void
  on(channel: string, listener: Handler): void
  removeListener(channel: string, listener: Handler): void
}

export declare const screen: {
  getAllDisplays(): Display[]
  getPrimaryDisplay(): Display
  on(name: 'display-added' | 'display-removed' | 'display-metrics-changed', listener: (event: ShellEvent, display: Display) => void): void
  removeListener(name: string, listener: (...args: never[]) => void): void
}

export declare const dialog: {
  showOpenDialog(owner: BrowserWindow | null | undefined, options: OpenDialogOptions): Promise<{ canceled: boolean; filePaths: string[] }>
  showSaveDialog(owner: BrowserWindow | null | undefined, options: SaveDialogOptions): Promise<{ canceled: boolean; filePath: string }>
  showMessageBox(owner: BrowserWindow | null | undefined, options: MessageBoxOptions): Promise<{ response: number }>
}

export declare const shell: {
  /** Fails with the system's message when the system refuses the address. */
  openExternal(address: string): Promise<void>
  /** Opens a file or folder with the system's program for it; answers an empty text or what went wrong. */
  openPath(path: string): Promise<string>
}

export declare const globalShortcut: {
  /** False when the key can't be had in other programs; it then works in this program's windows only. */
  register(accelerator: string, callback: () => void): boolean
  isRegistered(accelerator: string): boolean
  unregister(accelerator: string): void
  unregisterAll(): void
}

export declare const safeStorage: {
  isEncryptionAvailable(): Promise<boolean>
  encryptString(text: string): Promise<Buffer>
  decryptString(encrypted: Uint8Array): Promise<string>
}
export type { EventEmitter, Off }
