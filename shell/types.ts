/** What every listener gets first: some events can be refused by their listener. */
export interface ShellEvent {
  readonly defaultPrevented: boolean
  preventDefault(): void
}

/** Logical pixels of the whole desktop. */
export interface Rectangle {
  x: number
  y: number
  width: number
  height: number
}

export interface Display {
  /** Stays the same while the display is connected. */
  readonly id: number
  /** May be empty when the system names no monitor. */
  readonly label: string
  /** Logical pixels. */
  readonly bounds: Rectangle
  /** The bounds without task bars and docks. */
  readonly workArea: Rectangle
  readonly scaleFactor: number
  /** A display built into the computer. */
  readonly internal: boolean
}

export interface TitleBarColors {
  color?: string
  symbolColor?: string
  height?: number
}

interface Preload {
  /**
   * Text of a classic script (a bundled program, no `import`). It runs before the page's own scripts, in
   * the top frame of the pages this window was told to load, and reaches the main process through
   * `openTransport()` of `shell/page-transport`.
   */
  readonly script: string
  /** Plain data that the script can read at once, without asking the main process. */
  readonly values?: Readonly<Record<string, unknown>>
}

export interface BrowserWindowOptions {
  x?: number
  y?: number
  width?: number
  height?: number
  minWidth?: number
  minHeight?: number
  title?: string
  /** Shown until the page has painted. */
  backgroundColor?: string
  /** With `false` the window appears when `show()` is called, usually on 'ready-to-show'. */
  show?: boolean
  frame?: boolean
  titleBarOverlay?: TitleBarColors
  fullscreen?: boolean
  alwaysOnTop?: boolean
  skipTaskbar?: boolean
  transparent?: boolean
  focusable?: boolean
  resizable?: boolean
  preload?: Preload
}

/** A key press as the page's engine reports it. */
export interface KeyInput {
  readonly type: 'keyDown'
  readonly key: string
  readonly code: string
  readonly control: boolean
  readonly meta: boolean
  readonly shift: boolean
  readonly alt: boolean
  readonly isAutoRepeat: boolean
  /** ms since the key went down: a page that was busy hears of it later */
  readonly age: number
}

/** `false` (the default): must be up. `true`: must be down. 'any': isn't looked at. */
type ModifierState = boolean | 'any'

/**
 * One row of a window's key table. The page never sees a key press that matches a row; the first matching
 * row wins. Keys that an input method is still composing with stay with the page.
 */
export interface KeyRow {
  /** As in `KeyboardEvent.key`; letters are compared in lower case. */
  readonly key: string
  /** Control, or Command on macOS. */
  readonly mod?: ModifierState
  readonly shift?: ModifierState
  readonly alt?: ModifierState
  /** Also call `press` for the repeats of a key that is held down. */
  readonly repeat?: boolean
  press(input: KeyInput): void
}

export interface RenderProcessGone {
  readonly reason:
    | 'clean-exit'
    | 'abnormal-exit'
    | 'killed'
    | 'crashed'
    | 'oom'
    | 'launch-failed'
    | 'integrity-failure'
  readonly exitCode: number
}

export interface FileFilter {
  readonly name: string
  /** Without dots; '*' stands for every file. */
  readonly extensions: readonly string[]
}

export interface OpenDialogOptions {
  title?: string
  /** A folder, or a file in the folder to start in. */
  defaultPath?: string
  buttonLabel?: string
  filters?: readonly FileFilter[]
  properties?: readonly ('openFile' | 'openDirectory' | 'multiSelections')[]
}

export interface SaveDialogOptions {
  title?: string
  /** The proposed name, or a whole path. */
  defaultPath?: string
  buttonLabel?: string
  filters?: readonly FileFilter[]
}

export interface MessageBoxOptions {
  type?: 'none' | 'info' | 'error' | 'question' | 'warning'
  title?: string
  message: string
  detail?: string
  buttons?: readonly string[]
  /** Index of the button that Enter presses. */
  defaultId?: number
  /** Index reported when the box is closed without pressing a button. */
  cancelId?: number
}
