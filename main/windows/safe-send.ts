import { type PushName, type PushPayload, push } from '../../bridge/push'
import { BrowserWindow } from '../../shell'

/** Tells the page of a window; false when the window has gone or its page has crashed. */
export function safeSendToWindow<Name extends PushName>(
  window: BrowserWindow | null | undefined,
  name: Name,
  ...payload: PushPayload<Name>
): boolean {
  if (!window || window.isDestroyed() || window.webContents.isCrashed()) return false
  return push(window.webContents, name, ...payload)
}

/** Tells every window of the program, whatever it shows. */
export function broadcastToAllWindows<Name extends PushName>(
  name: Name,
  ...payload: PushPayload<Name>
): void {
  for (const window of BrowserWindow.getAllWindows()) safeSendToWindow(window, name, ...payload)
}
