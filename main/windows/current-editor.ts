import type { PushName, PushPayload } from '../../bridge/push'
import type { BrowserWindow } from '../../shell'
import { safeSendToWindow } from './safe-send'

let editorWindow: BrowserWindow | null = null

/** The editor window, or null while there is none. Ask at the moment of use: on macOS it comes and goes. */
export function getEditorWindow(): BrowserWindow | null {
  return editorWindow?.isDestroyed() ? null : editorWindow
}

export function setEditorWindow(window: BrowserWindow | null): void {
  editorWindow = window
}

export function pushToEditor<Name extends PushName>(name: Name, ...payload: PushPayload<Name>): boolean {
  return safeSendToWindow(getEditorWindow(), name, ...payload)
}
