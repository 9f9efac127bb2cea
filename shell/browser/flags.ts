import { appName } from '../settings'

interface LaunchOptions {
  readonly profileFolder: string
  readonly isHeadless: boolean
  /** As Chromium's `--screen-info`; headless only. */
  readonly screens?: string
  readonly debugPort?: string
  readonly platform: NodeJS.Platform
  readonly isRoot: boolean
  readonly hasX11: boolean
  readonly hasLittleSharedMemory: boolean
  readonly wantsDevTools: boolean
}

const always = [
  '--remote-debugging-pipe',
  // Opens windows through an extension of our own (worker.js); allowed only to whoever holds the pipe.
  '--enable-unsafe-extension-debugging',
  '--no-startup-window',
  // Pages are files, and show pictures and videos of the whole disk. In return no window ever opens a foreign page.
  '--disable-web-security',
  '--allow-file-access-from-files',
  '--autoplay-policy=no-user-gesture-required',
  // A projector behind another window, or minimised, goes on playing.
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
  '--disable-background-timer-throttling',
  // All windows share the graphics card. What one page can't finish there holds up the hall; its own process may take as
  // long as it likes. The card still puts the pages together and plays films.
  '--disable-gpu-rasterization',
  // A pinch would zoom the whole page, and there is no button to undo it.
  '--disable-pinch',
  '--disable-hang-monitor',
  '--no-first-run',
  '--no-default-browser-check',
  '--hide-crash-restore-bubble',
  '--noerrdialogs',
  '--disable-breakpad',
  '--disable-sync',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-features=Translate,MediaRouter,BackForwardCache,GlobalMediaControls',
  '--password-store=basic',
  '--use-mock-keychain',
]

export function chromiumFlags(options: LaunchOptions): string[] {
  const { platform, isHeadless } = options
  const flags = [...always, `--user-data-dir=${options.profileFolder}`]
  // Full-screen windows would otherwise tell the congregation which key leaves full screen. There are no developer
  // tools then.
  if (!options.wantsDevTools) flags.push('--kiosk')
  if (isHeadless) flags.push('--headless', `--screen-info=${options.screens ?? '{1920x1080}'}`)
  // Under Wayland a program can't place its windows; its X11 layer lets it.
  else if (platform === 'linux' && options.hasX11) flags.push('--ozone-platform=x11')
  if (platform === 'linux') flags.push(`--class=${appName}`)
  if (options.debugPort !== undefined) flags.push(`--remote-debugging-port=${options.debugPort}`)
  if (platform === 'linux' && options.isRoot) flags.push('--no-sandbox')
  // Pages draw by way of it, and crash when it is full. Temporary files serve as well.
  if (options.hasLittleSharedMemory) flags.push('--disable-dev-shm-usage')
  return flags
}
