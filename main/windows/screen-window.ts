import type { ProjectionData } from '../../bridge/records'
import type { BrowserWindow, Rectangle } from '../../shell'
import { CrashPause } from './crash-pause'
import { openPageWindow, REPLAY_DELAY_MS } from './page-window'
import { safeSendToWindow } from './safe-send'

/** How long a window stays away after a crash, for the browser to clear up. */
const REOPEN_DELAY_MS = 1000

interface ScreenOwner {
  /** behind the window's kind in the log */
  describe(): string
  /**
   * Opens the window with its page; again after a crash. One that returns by itself mustn't take the keyboard from an
   * operator who is typing in the editor.
   */
  open(takesFocus: boolean): BrowserWindow
  /** The page was ended by a fault. The window is about to return. */
  crashed(): void
  returned(): void
  /** The window is gone for good, though nobody called `close()`. */
  closed(): void
}

/**
 * The window that fills a screen, for as long as the operator wants it there. A crashed page would leave a dead picture
 * in front of everybody: its window goes at once and returns anew, until it is closed.
 */
export class ScreenWindow {
  /** null for the moment between a crash and the return */
  window: BrowserWindow | null = null
  private reopening?: NodeJS.Timeout
  private readonly crashPause = new CrashPause()

  constructor(private readonly owner: ScreenOwner) {}

  /** Projector pages have nothing to save, so nobody asks them: one that hangs must go as well. */
  close(): void {
    clearTimeout(this.reopening)
    this.leave()
  }

  private leave(): void {
    const { window } = this
    this.window = null
    window?.destroy()
  }

  open(takesFocus: boolean): void {
    const window = this.owner.open(takesFocus)
    this.window = window
    window.webContents.on('render-process-gone', (_event, { reason, exitCode }) => {
      console.warn(`投影窗口渲染进程结束${this.owner.describe()}，reason=${reason}，exitCode=${exitCode}`)
      // "killed" is also what a system short of memory does to a page, in the middle of a service.
      if (reason !== 'clean-exit' && this.window === window) this.recover()
    })
    window.on('closed', () => {
      if (this.window !== window) return
      this.window = null
      this.owner.closed()
    })
  }

  private recover(): void {
    const takesFocus = this.window?.isFocused() ?? false
    this.leave()
    this.owner.crashed()
    const pause = REOPEN_DELAY_MS + this.crashPause.next()
    this.reopening = setTimeout(() => {
      this.open(takesFocus)
      this.owner.returned()
    }, pause)
  }
}

interface ScreenPage {
  readonly bounds: Rectangle
  /** in a frame of the system, and not over the whole display */
  readonly isFramed: boolean
  readonly title: string
  /** in the page's address; that of the hall's has none */
  readonly profileId?: string
  readonly alwaysOnTop: boolean
  readonly skipTaskbar: boolean
  readonly takesFocus: boolean
  /** What is on: without it the window would stay black until the next key press. */
  readPage(): ProjectionData | undefined
}

/** Opens a window on the projector page. It is seen once it is ready. */
export function openScreen({
  bounds,
  isFramed,
  profileId,
  takesFocus,
  readPage,
  ...options
}: ScreenPage): BrowserWindow {
  const window = openPageWindow(
    'projector',
    { ...bounds, ...options, backgroundColor: '#000000', show: isFramed && takesFocus, frame: isFramed },
    profileId === undefined ? undefined : { profileId },
  )
  window.once('ready-to-show', () => {
    if (!isFramed) window.setFullScreen(true)
    if (takesFocus) window.show()
    else window.showInactive()
  })
  window.webContents.on('did-finish-load', () => {
    setTimeout(() => {
      const page = readPage()
      if (page) safeSendToWindow(window, 'onShowSlide', page)
    }, REPLAY_DELAY_MS)
  })
  return window
}

/** A display may get another place or size while it is in use, for example when one beside it goes. */
export function fillDisplay(window: BrowserWindow | null | undefined, bounds: Rectangle): void {
  window?.setBounds(bounds)
  window?.setFullScreen(true)
}

/** Four fifths of the free area in each direction. */
export function centreIn(area: Rectangle): Rectangle {
  const width = Math.floor(area.width * 0.8)
  const height = Math.floor(area.height * 0.8)
  return {
    x: area.x + Math.floor((area.width - width) / 2),
    y: area.y + Math.floor((area.height - height) / 2),
    width,
    height,
  }
}
