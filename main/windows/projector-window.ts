import type { ProjectionData, ProjectorOptions } from '../../bridge/records'
import { type BrowserWindow, screen } from '../../shell'
import { pushToEditor } from './current-editor'
import { LastPage } from './last-page'
import { openPageWindow } from './page-window'
import { placeProjector } from './placement'
import { safeSendToWindow } from './safe-send'
import { refill, ScreenWindow } from './screen-window'

let projector: ScreenWindow | null = null

/** Kept when the window closes, so that the next one starts with the picture and not with black. */
export const projectorPage = new LastPage()

/** The single projector window; null while there is none. */
export function getProjectorWindow(): BrowserWindow | null {
  return projector?.window ?? null
}

/**
 * Also true in the moment between a crash and the window's return: the editor goes on projecting, and the new window
 * starts with the latest page.
 */
export function isProjectorOpen(): boolean {
  return projector !== null
}

/** Tells an editor page that has just started. */
export function reportProjector(): void {
  pushToEditor('onProjectorStatus', isProjectorOpen())
}

/** Opens the single projector window in place of an open one. */
export function createProjectorWindow(options: ProjectorOptions = {}): void {
  closeProjectorWindow()
  projector = new ScreenWindow({
    name: '',
    open: ({ takesFocus }) => openWindow(options, takesFocus),
    closed: closeProjectorWindow,
  })
  reportProjector()
}

export function closeProjectorWindow(): void {
  const closing = projector
  if (!closing) return
  projector = null
  reportProjector()
  closing.close()
}

export function showOnProjector(data: ProjectionData): void {
  projectorPage.show(data)
  safeSendToWindow(getProjectorWindow(), 'onShowSlide', data)
}

export function clearOnProjector(): void {
  projectorPage.clear()
  safeSendToWindow(getProjectorWindow(), 'onClearSlide')
}

function openWindow(options: ProjectorOptions, takesFocus: boolean): BrowserWindow {
  const { bounds, windowed, alwaysOnTop } = placeProjector(screen.getAllDisplays(), options)
  const window = openPageWindow('projector', {
    ...bounds,
    title: '投影显示',
    backgroundColor: '#000000',
    show: windowed && takesFocus,
    frame: windowed,
    alwaysOnTop,
  })
  window.once('ready-to-show', () => {
    if (!windowed) window.setFullScreen(true)
    if (takesFocus) window.show()
    else window.showInactive()
  })
  const fillOnceLoaded = () => {
    window.webContents.once(
      'did-finish-load',
      refill(window, () => projectorPage.read()),
    )
  }
  fillOnceLoaded()
  window.on('reopening', fillOnceLoaded)
  return window
}
