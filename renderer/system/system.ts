import { bridgeMembers } from './members'

/** What the main process does for a window: keys, zoom, network status, title bar, full screen, links. */
export const systemAPI = {
  /** "darwin" on macOS, "win32" on Windows, else the system's own name */
  get platform() {
    return church.platform
  },
  /** the system's preferred language as a tag; empty when the system didn't say */
  get systemLanguage() {
    return church.systemLanguage
  },

  ...bridgeMembers({
    onEscape: 'onEscape',
    offEscape: 'offEscape',
    onShortcutNew: 'onShortcutNew',
    onShortcutSave: 'onShortcutSave',
    onShortcutSaveAs: 'onShortcutSaveAs',
    onShortcutOpen: 'onShortcutOpen',
    onShortcutToggleEditor: 'onShortcutToggleEditor',
    onShortcutToggleStyle: 'onShortcutToggleStyle',
    onShortcutToggleBoth: 'onShortcutToggleBoth',
    onShortcutToggleCloud: 'onShortcutToggleCloud',
    onShortcutSyncPanel: 'onShortcutSyncPanel',
    onShortcutProjectCurrent: 'onShortcutProjectCurrent',
    onShortcutClearProjector: 'onShortcutClearProjector',
    onZoomChanged: 'onZoomChanged',
    onNetworkStatusChanged: 'onNetworkStatusChanged',

    getNetworkStatus: 'getNetworkStatus',
    reportOnlineStatus: 'reportOnlineStatus',
    setTitleBarOverlay: 'setTitleBarOverlay',
    setFullScreen: 'setFullScreen',
    openExternal: 'openExternal',
  }),
}
