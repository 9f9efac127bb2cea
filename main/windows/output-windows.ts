import type { ProjectionData, ProjectorInstanceStatus } from '../../bridge/records'
import { type BrowserWindow, type KeyRow, screen } from '../../shell'
import { CrashLimit } from './crash-limit'
import { pushToEditor } from './current-editor'
import { hasCrashed, openPageWindow, REOPEN_DELAY_MS, REPLAY_DELAY_MS } from './page-window'
import { hasExternalDisplay, placeOutput } from './placement'
import { closeProjectorWindow, createProjectorWindow, isProjectorOpen } from './projector-window'
import { safeSendToWindow } from './safe-send'

/** An output profile that the operator has put on a display. */
interface Output {
  /** as asked for, also when that display wasn't there */
  readonly displayId: number
  readonly crashLimit: CrashLimit
  /** null for the moment between a crash and the window's return */
  window: BrowserWindow | null
  reopening?: NodeJS.Timeout
}

/** By profile id. */
const outputs = new Map<string, Output>()

/**
 * By profile id, also for outputs that aren't open yet. A window that comes back after a crash gets its payload
 * again, or the screen would stay black until the operator's next key press.
 */
const lastInstanceData = new Map<string, ProjectionData>()

/** Opens the window of one output; nothing happens when it is open already, on whichever display. */
export function createProjectorOnDisplay(profileId: string, displayId: number): void {
  const current = outputs.get(profileId)
  if (current?.window) return
  clearTimeout(current?.reopening)
  const output: Output = { displayId, crashLimit: new CrashLimit(), window: null }
  outputs.set(profileId, output)
  openWindow(profileId, output)
}

/** Closes an output and forgets what it showed. */
export function closeOutput(profileId: string): void {
  const output = outputs.get(profileId)
  if (!output) return
  clearTimeout(output.reopening)
  outputs.delete(profileId)
  lastInstanceData.delete(profileId)
  pushStatus({ profileId, isOpen: false })
  output.window?.destroy()
}

export function closeAllOutputs(): void {
  for (const profileId of [...outputs.keys()]) closeOutput(profileId)
  lastInstanceData.clear()
}

/** Takes the outputs off a display that has been unplugged, or their windows would jump to the operator's. */
export function closeOutputsOnDisplay(displayId: number): void {
  for (const [profileId, output] of [...outputs]) {
    if (output.displayId !== displayId) continue
    if (output.window) {
      console.log(`关闭投影窗口 [${profileId}]，因显示器 ${displayId} 已断开`)
      pushStatus({ profileId, isOpen: false, displayDisconnected: true, displayId })
    }
    closeOutput(profileId)
  }
}

export function showOnOutput(profileId: string, data: ProjectionData): void {
  lastInstanceData.set(profileId, data)
  safeSendToWindow(getOutputWindow(profileId), 'onShowSlide', data)
}

export function clearOnOutput(profileId: string): void {
  lastInstanceData.delete(profileId)
  safeSendToWindow(getOutputWindow(profileId), 'onClearSlide')
}

/** Tells an editor page that has just started which outputs are open already. */
export function reportOutputs(): void {
  for (const [profileId, { window }] of outputs) if (window) pushStatus({ profileId, isOpen: true })
}

export function getOutputWindow(profileId: string): BrowserWindow | null {
  return outputs.get(profileId)?.window ?? null
}

export function getOutputWindows(): BrowserWindow[] {
  return [...outputs.values()].flatMap(({ window }) => window ?? [])
}

/** F5: closes every projector window, or opens the single one. */
export function toggleProjector(): void {
  if (isProjectorOpen() || outputs.size) {
    closeProjectorWindow()
    closeAllOutputs()
  } else {
    createProjectorWindow({ fullscreenOnPrimary: !hasExternalDisplay(screen.getAllDisplays()) })
  }
}

function openWindow(profileId: string, output: Output): void {
  const { bounds, alwaysOnTop } = placeOutput(screen.getAllDisplays(), output.displayId)
  const window = openPageWindow(
    'projector',
    {
      ...bounds,
      title: `投影 - ${profileId}`,
      backgroundColor: '#000000',
      frame: false,
      alwaysOnTop,
      skipTaskbar: alwaysOnTop,
    },
    { profileId },
  )
  output.window = window
  const isCurrent = () => outputs.get(profileId)?.window === window

  window.webContents.setKeyTable(outputKeys(window))
  window.once('ready-to-show', () => {
    window.setFullScreen(true)
    // On displays of their own, outputs open while the operator goes on typing in the editor.
    if (alwaysOnTop) window.showInactive()
    else window.show()
  })
  window.webContents.on('did-finish-load', () => {
    setTimeout(() => {
      const data = lastInstanceData.get(profileId)
      if (data) safeSendToWindow(window, 'onShowSlide', data)
    }, REPLAY_DELAY_MS)
  })
  window.webContents.on('render-process-gone', (_event, details) => {
    console.warn(
      `投影窗口渲染进程结束 [${profileId}]，reason=${details.reason}，exitCode=${details.exitCode}`,
    )
    if (hasCrashed(details) && isCurrent()) recover(profileId, output)
  })
  window.on('unresponsive', () => {
    console.warn(`投影窗口无响应 [${profileId}]`)
    if (isCurrent()) pushStatus({ profileId, isOpen: true, unresponsive: true })
  })
  window.on('responsive', () => {
    console.warn(`投影窗口恢复响应 [${profileId}]`)
    if (isCurrent()) pushStatus({ profileId, isOpen: true, unresponsive: false })
  })
  window.on('closed', () => {
    if (isCurrent()) closeOutput(profileId)
  })
  pushStatus({ profileId, isOpen: true })
}

/** A crashed page would leave a dead picture on top of the display: its window goes at once and comes back anew. */
function recover(profileId: string, output: Output): void {
  const crashedWindow = output.window
  output.window = null
  pushStatus({ profileId, isOpen: false, crashed: true })
  crashedWindow?.destroy()

  if (!output.crashLimit.allowsAnotherTry()) {
    outputs.delete(profileId)
    return
  }
  output.reopening = setTimeout(() => {
    console.log(`重建投影窗口 [${profileId}] 到显示器 ${output.displayId}`)
    openWindow(profileId, output)
  }, REOPEN_DELAY_MS)
}

/** The operator's keys work here too, since this window may have the focus. */
function outputKeys(window: BrowserWindow): KeyRow[] {
  const developerTools: KeyRow[] = [
    { key: 'i', mod: true, shift: true, alt: 'any', press: () => window.webContents.toggleDevTools() },
  ]
  return [
    ...(process.env.NODE_ENV === 'development' ? developerTools : []),
    { key: 'F5', press: toggleProjector },
    { key: 's', mod: true, press: () => pushToEditor('onShortcutSave') },
    { key: 's', mod: true, shift: true, press: () => pushToEditor('onShortcutSaveAs') },
    { key: 'o', mod: true, press: () => pushToEditor('onShortcutOpen') },
    { key: 'n', mod: true, press: () => pushToEditor('onShortcutNew') },
  ]
}

function pushStatus(status: ProjectorInstanceStatus): void {
  pushToEditor('onProjectorInstanceStatus', status)
}
