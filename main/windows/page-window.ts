import type { StartValues } from '../../bridge/page-bridge'
import type { TitleBarOverlay } from '../../bridge/records'
import { BrowserWindow, type BrowserWindowOptions } from '../../shell'
import { getKnownAuthState } from '../cloud/auth'
import { platformApiUrl } from '../cloud/platform'
import { type PageName, pageFile, readBridgeScript } from '../page-locations'
import { getPreferredSystemLanguage } from '../system-language'
import { getRunningCountdowns } from './running-countdowns'

/** Pages subscribe to their events while they start; a push sent earlier than this would find nobody listening. */
export const REPLAY_DELAY_MS = 150

/** Logical pixels; the pages leave this much room for the window's buttons. */
export const TITLE_BAR_HEIGHT = 36

/** Opens a window on one of the program's pages, with the bridge. It stays hidden until it is shown. */
export function openPageWindow(
  page: PageName,
  options: BrowserWindowOptions,
  query?: Record<string, string>,
): BrowserWindow {
  const values: StartValues = {
    platform: process.platform,
    systemLanguage: getPreferredSystemLanguage(),
    platformApiUrl: platformApiUrl(),
    // Read anew for each page: the window may have to open again much later.
    get countdowns() {
      return getRunningCountdowns()
    },
    get signIn() {
      return (page === 'editor' && getKnownAuthState()) || ''
    },
  }
  const window = new BrowserWindow({
    show: false,
    ...options,
    preload: { script: readBridgeScript(), values },
  })
  window.loadFile(pageFile(page), { query }).catch((error) => {
    // A window may be closed while it loads.
    if (!window.isDestroyed()) console.error(`A page could not be loaded [${page}]:`, error)
  })
  return window
}

/** Gives the window's buttons the colours of its page. macOS draws its own ones. */
export function setTitleBarOverlay(
  window: BrowserWindow | null,
  { color, symbolColor }: TitleBarOverlay,
): void {
  if (process.platform === 'darwin') return
  window?.setTitleBarOverlay({ color, symbolColor, height: TITLE_BAR_HEIGHT })
}
