import type { ProjectionData } from '../../bridge/records'
import type { BrowserWindow, Rectangle } from '../../shell'
import { CrashPause } from './crash-pause'
import { openPageWindow, REPLAY_DELAY_MS } from './page-window'
import type { Placement } from './placement'
import { safeSendToWindow } from './safe-send'

/** How long a window stays away after a crash, for the browser to clear up. */
const REOPEN_DELAY_MS = 1000

/** A page without a picture, like a film that can't be played, holds up nobody for longer. */
const LONGEST_ENTRANCE_MS = 5000

/** Whoever closes a window sooner has opened it by a slip of the hand, and sees again what lies under it. */
const SLIP_MS = 1000

interface ScreenOpening {
  /** after a crash */
  readonly isReturning: boolean
  /** A screen that returns by itself mustn't take the keyboard from an operator who is typing in the editor. */
  readonly takesFocus: boolean
}

interface ScreenOwner {
  /** behind the window's kind in the log */
  describe?(): string
  /** Opens the window with its page; again after a crash. */
  open(opening: ScreenOpening): BrowserWindow
  /** The page was ended by a fault. The window is about to return. */
  crashed?(): void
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
  /** Settles when people have had the window before them for a moment, or when it is closed before that. */
  readonly settled: Promise<void>
  private settle = () => {}
  private reopening?: NodeJS.Timeout
  private readonly crashPause = new CrashPause()

  constructor(private readonly owner: ScreenOwner) {
    this.settled = new Promise((settle) => {
      this.settle = settle
    })
    this.open({ isReturning: false, takesFocus: true })
  }

  /** Projector pages have nothing to save, so nobody asks them: one that hangs must go as well. */
  close(): void {
    clearTimeout(this.reopening)
    this.leave()
    this.settle()
  }

  private leave(): void {
    const { window } = this
    this.window = null
    window?.destroy()
  }

  private open(opening: ScreenOpening): void {
    const window = this.owner.open(opening)
    this.window = window
    window.on('seen', () => {
      setTimeout(() => this.window === window && this.settle(), SLIP_MS)
    })
    window.webContents.on('render-process-gone', (_event, { reason, exitCode }) => {
      console.warn(
        `投影窗口渲染进程结束${this.owner.describe?.() ?? ''}，reason=${reason}，exitCode=${exitCode}`,
      )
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
    this.owner.crashed?.()
    const pause = REOPEN_DELAY_MS + this.crashPause.next()
    this.reopening = setTimeout(() => this.open({ isReturning: true, takesFocus }), pause)
  }
}

interface ScreenPage {
  readonly placement: Placement
  readonly title: string
  /** in the page's address; the single projector has none */
  readonly profileId?: string
  readonly skipTaskbar?: boolean
  readonly takesFocus: boolean
  /** What is on: without it the window would stay black until the next key press. */
  readPage(): ProjectionData | undefined
  /** whether it is about to cover another screen, whose picture must not give way to black */
  coversScreen?(): boolean
}

/** Opens a window on the projector page. It is seen once it is ready. */
export function openScreen({ placement, profileId, takesFocus, ...screen }: ScreenPage): BrowserWindow {
  const { bounds, windowed, alwaysOnTop } = placement
  const window = openPageWindow(
    'projector',
    {
      ...bounds,
      title: screen.title,
      backgroundColor: '#000000',
      show: windowed && takesFocus,
      frame: windowed,
      alwaysOnTop,
      skipTaskbar: screen.skipTaskbar,
    },
    profileId === undefined ? undefined : { profileId },
  )
  window.once('ready-to-show', async () => {
    // A page that ends meanwhile returns with a window of its own.
    if (screen.coversScreen?.()) await window.webContents.executeJavaScript(appearance).catch(() => {})
    if (window.isDestroyed()) return
    if (!windowed) window.setFullScreen(true)
    if (takesFocus) window.show()
    else window.showInactive()
  })
  window.webContents.on('did-finish-load', () => {
    setTimeout(() => {
      const page = screen.readPage()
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

/** Runs in the page, which fades in with its first picture. One that hangs stays out of sight until it answers. */
const appearance = `new Promise((appeared) => {
  setTimeout(appeared, ${LONGEST_ENTRANCE_MS})
  const isSeen = (part) => part && getComputedStyle(part).opacity === '1'
  const look = () => {
    const parts = ['.slide-display.visible', '.slide-content-layer.current']
    const isFilmLoading = document.querySelector('.video-layer[data-has-picture="false"]')
    if (!isFilmLoading && parts.every((part) => isSeen(document.querySelector(part)))) appeared()
    else requestAnimationFrame(look)
  }
  look()
})`
