import { mkdirSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'

export const appName = 'Selvane'

/** What the environment can set. Read at each use, so that a test can change it. */
export const settings = {
  get chromium() {
    return process.env.SELVANE_CHROMIUM || undefined
  },
  get isHeadless() {
    return process.env.SELVANE_HEADLESS === '1'
  },
  get screens() {
    return process.env.SELVANE_SCREENS || undefined
  },
  get debugPort() {
    return process.env.SELVANE_DEBUG_PORT || undefined
  },
  get dialogAnswers() {
    return process.env.SELVANE_DIALOGS || undefined
  },
  get openedAddresses() {
    return process.env.SELVANE_OPENED || undefined
  },
  get secretKey() {
    return process.env.SELVANE_SECRET_KEY || undefined
  },
  get isDevelopment() {
    return process.env.NODE_ENV === 'development'
  },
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
