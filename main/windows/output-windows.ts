import type { ProjectionData, ProjectorInstanceStatus } from '../../bridge/records'
import { type BrowserWindow, type KeyRow, screen } from '../../shell'
import { pushToEditor } from './current-editor'
import { LastPage } from './last-page'
import { openPageWindow } from './page-window'
import { hasExternalDisplay, placeOutput } from './placement'
import { closeProjectorWindow, createProjectorWindow, isProjectorOpen } from './projector-window'
import { safeSendToWindow } from './safe-send'
import { refill, ScreenWindow } from './screen-window'

/** An output profile that the operator has put on a display. */
interface Output {
  /** as asked for, also when that display wasn't there */
  readonly displayId: number
  readonly life: ScreenWindow
}

/** By profile id. */
const outputs = new Map<string, Output>()

/** By profile id, also for outputs that aren't open yet. */
const lastPages = new Map<string, LastPage>()

/** Opens the window of one output; nothing happens when it is open already, on whichever display. */
export function createProjectorOnDisplay(profileId: string, displayId: number): void {
  const current = outputs.get(profileId)?.life
  if (current?.window) return
  current?.close()
  const life = new ScreenWindow({
    name: ` [${profileId}]`,
    open: ({ isReturning, takesFocus }) => {
      if (isReturning) console.log(`重建投影窗口 [${profileId}] 到显示器 ${displayId}`)
      return openWindow(profileId, displayId, takesFocus)
    },
    crashed: () => pushStatus({ profileId, isOpen: false, crashed: true }),
    closed: () => closeOutput(profileId),
  })
  outputs.set(profileId, { displayId, life })
}

/** Closes an output and forgets what it showed. */
export function closeOutput(profileId: string): void {
  const output = outputs.get(profileId)
  if (!output) return
  outputs.delete(profileId)
  lastPages.delete(profileId)
  pushStatus({ profileId, isOpen: false })
  output.life.close()
}

export function closeAllOutputs(): void {
  for (const profileId of [...outputs.keys()]) closeOutput(profileId)
  lastPages.clear()
}

/** Takes the outputs off a display that has been unplugged, or their windows would jump to the operator's. */
export function closeOutputsOnDisplay(displayId: number): void {
  for (const [profileId, output] of [...outputs]) {
    if (output.displayId !== displayId) continue
    if (output.life.window) {
      console.log(`关闭投影窗口 [${profileId}]，因显示器 ${displayId} 已断开`)
      pushStatus({ profileId, isOpen: false, displayDisconnected: true, displayId })
    }
    closeOutput(profileId)
  }
}

export function showOnOutput(profileId: string, data: ProjectionData): void {
  const page = lastPages.get(profileId) ?? new LastPage()
  page.show(data)
  lastPages.set(profileId, page)
  safeSendToWindow(getOutputWindow(profileId), 'onShowSlide', data)
}

export function clearOnOutput(profileId: string): void {
  lastPages.delete(profileId)
  safeSendToWindow(getOutputWindow(profileId), 'onClearSlide')
}

/** Tells an editor page that has just started which outputs are open already. */
export function reportOutputs(): void {
  for (const [profileId, { life }] of outputs) if (life.window) pushStatus({ profileId, isOpen: true })
}

export function getOutputWindow(profileId: string): BrowserWindow | null {
  return outputs.get(profileId)?.life.window ?? null
}

export const getOutputPages = (): LastPage[] => [...lastPages.values()]

export function getOutputWindows(): BrowserWindow[] {
  return [...outputs.values()].flatMap(({ life }) => life.window ?? [])
}

export const hasOpenScreens = () => isProjectorOpen() || outputs.size > 0

/** F5: closes every projector window, or opens the single one on what the operator has before them. */
export function toggleProjector(): void {
  if (hasOpenScreens()) {
    closeProjectorWindow()
    closeAllOutputs()
  } else {
    createProjectorWindow({ fullscreenOnPrimary: !hasExternalDisplay(screen.getAllDisplays()) })
    pushToEditor('onShortcutProjectCurrent')
  }
}

function openWindow(profileId: string, displayId: number, takesFocus: boolean): BrowserWindow {
  const { bounds, alwaysOnTop } = placeOutput(screen.getAllDisplays(), displayId)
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
  window.webContents.setKeyTable(outputKeys(window))
  window.once('ready-to-show', () => {
    window.setFullScreen(true)
    // On displays of their own, outputs open while the operator goes on typing in the editor.
    if (alwaysOnTop || !takesFocus) window.showInactive()
    else window.show()
  })
  window.webContents.on(
    'did-finish-load',
    refill(window, () => lastPages.get(profileId)?.read()),
  )
  window.on('unresponsive', () => {
    console.warn(`投影窗口无响应 [${profileId}]`)
    pushStatus({ profileId, isOpen: true, unresponsive: true })
  })
  window.on('responsive', () => {
    console.warn(`投影窗口恢复响应 [${profileId}]`)
    pushStatus({ profileId, isOpen: true, unresponsive: false })
  })
  pushStatus({ profileId, isOpen: true })
  return window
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
