import { mkdirSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'

export const appName = 'Selvane'

/** What the environment can set. Read at each use, so that a test can change it. */
export const settings = {
  /** The browser's program file, when it isn't found by itself. */
  get chromium() {
    return process.env.SELVANE_CHROMIUM || undefined
  },
  /** Windows without a screen, for tests. */
  get isHeadless() {
    return process.env.SELVANE_HEADLESS === '1'
  },
  /** Simulated displays, headless only: "{0,0 1920x1080 label=Main}{1920,0 1280x720 label=Beamer}". */
  get screens() {
    return process.env.SELVANE_SCREENS || undefined
  },
  /** Opens the debugging port, 0 for any free one; its number is written to `debug-port` in the data folder. */
  get debugPort() {
    return process.env.SELVANE_DEBUG_PORT || undefined
  },
  /** A file with the answers to dialogs; see dialog/answers.ts. */
  get dialogAnswers() {
    return process.env.SELVANE_DIALOGS || undefined
  },
  /** A file that gets the addresses that would otherwise open in other programs. */
  get openedAddresses() {
    return process.env.SELVANE_OPENED || undefined
  },
  /** 64 hexadecimal digits in place of the system's secret store, for tests and machines without one. */
  get secretKey() {
    return process.env.SELVANE_SECRET_KEY || undefined
  },
  /** With developer tools, and with the browser's hints on full-screen windows. */
  get isDevelopment() {
    return process.env.NODE_ENV === 'development'
  },
  /** Set by the launcher of an installed copy. */
  get isPackaged() {
    return process.env.SELVANE_PACKAGED === '1'
  },
}

/** Created when it doesn't exist; only this user can read it. */
export function userDataFolder(): string {
  const folder = process.env.SELVANE_USER_DATA || platformDataFolder()
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  return folder
}

function platformDataFolder(): string {
  if (process.platform === 'win32') {
    return join(process.env.APPDATA ?? join(homedir(), 'AppData', 'Roaming'), appName)
  }
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support', appName)
  return join(process.env.XDG_CONFIG_HOME || join(homedir(), '.config'), appName)
}
