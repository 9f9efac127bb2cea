import type { ProjectionData, ProjectorOptions } from '../../bridge/records'
import { type BrowserWindow, screen } from '../../shell'
import { CrashLimit } from './crash-limit'
import { pushToEditor } from './current-editor'
import { hasCrashed, openPageWindow, REOPEN_DELAY_MS, REPLAY_DELAY_MS } from './page-window'
import { placeProjector } from './placement'
import { safeSendToWindow } from './safe-send'

let projectorWindow: BrowserWindow | null = null
let reopening: NodeJS.Timeout | undefined
let crashLimit = new CrashLimit()

/** Kept when the window closes, so that the next one starts with the picture and not with black. */
let lastProjectorData: ProjectionData | null = null

/** The single projector window; null while there is none. */
export function getProjectorWindow(): BrowserWindow | null {
  return projectorWindow
}

/** Also true in the moment between a crash and the window's return. */
export function isProjectorOpen(): boolean {
  return projectorWindow !== null || reopening !== undefined
}

/** Tells an editor page that has just started. */
export function reportProjector(): void {
  pushToEditor('onProjectorStatus', projectorWindow !== null)
}

/** Opens the single projector window in place of an open one. */
export function createProjectorWindow(options: ProjectorOptions = {}): void {
  closeProjectorWindow()
  crashLimit = new CrashLimit()
  openWindow(options)
}

/** Projector pages have nothing to save, so nobody asks them: one that hangs must go as well. */
export function closeProjectorWindow(): void {
  clearTimeout(reopening)
  reopening = undefined
  const window = projectorWindow
  forget(window)
  window?.destroy()
}

export function showOnProjector(data: ProjectionData): void {
  lastProjectorData = data
  safeSendToWindow(projectorWindow, 'onShowSlide', data)
}

export function clearOnProjector(): void {
  lastProjectorData = null
  safeSendToWindow(projectorWindow, 'onClearSlide')
}

function openWindow(options: ProjectorOptions): void {
  const { bounds, windowed, alwaysOnTop } = placeProjector(screen.getAllDisplays(), options)
  const window = openPageWindow('projector', {
    ...bounds,
    title: '投影显示',
    backgroundColor: '#000000',
    show: windowed,
    frame: windowed,
    alwaysOnTop,
  })
  projectorWindow = window

  window.once('ready-to-show', () => {
    if (!windowed) window.setFullScreen(true)
    window.show()
  })
  window.webContents.once('did-finish-load', () => {
    setTimeout(() => {
      if (lastProjectorData) safeSendToWindow(window, 'onShowSlide', lastProjectorData)
    }, REPLAY_DELAY_MS)
  })
  window.webContents.on('render-process-gone', (_event, details) => {
    console.warn(`投影窗口渲染进程结束，reason=${details.reason}，exitCode=${details.exitCode}`)
    if (!hasCrashed(details) || projectorWindow !== window) return
    closeProjectorWindow()
    if (!crashLimit.allowsAnotherTry()) return
    reopening = setTimeout(() => {
      reopening = undefined
      openWindow(options)
    }, REOPEN_DELAY_MS)
  })
  window.on('closed', () => forget(window))
  pushToEditor('onProjectorStatus', true)
}

function forget(window: BrowserWindow | null): void {
  if (!window || projectorWindow !== window) return
  projectorWindow = null
  pushToEditor('onProjectorStatus', false)
}
