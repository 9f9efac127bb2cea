import { openExternal, openPath } from './system/open'

export { app } from './app'
export { type IpcEvent, type IpcHandler, ipcMain } from './bridge/ipc-main'
export { dialog } from './dialog/dialog'
export { screen } from './screen'
export { globalShortcut } from './system/global-shortcut'
export { safeStorage } from './system/safe-storage'
export type * from './types'
export type { WebContents } from './web-contents'
export { BrowserWindow } from './window'

/** The rest of the user's desktop. */
export const shell = { openExternal, openPath }
