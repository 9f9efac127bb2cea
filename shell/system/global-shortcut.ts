import { sharedKeys } from '../key-table'
import type { KeyRow } from '../types'
import { BrowserWindow } from '../window'
import { grabKeysOnWindows } from './windows-hot-keys'
import { grabKeysOnX11 } from './x11-hot-keys'

export interface HotKeys {
  /** False when another program holds the key. */
  grab(accelerator: Accelerator, press: () => void): boolean
  release(accelerator: Accelerator): void
}

export interface Accelerator {
  /** As in `KeyboardEvent.key`. */
  readonly key: string
  readonly mod: boolean
  readonly shift: boolean
  readonly alt: boolean
}

const registered = new Map<string, () => void>()
let hotKeys: HotKeys | undefined
let wasTried = false

/** Keys that work while another program has the focus. */
export const globalShortcut = {
  /**
   * `accelerator` is a key with its modifiers, such as "F6" or "Mod+Shift+P". False when the key can't be had in
   * other programs; it then works in this program's windows only.
   */
  register(accelerator: string, callback: () => void): boolean {
    globalShortcut.unregister(accelerator)
    registered.set(accelerator, callback)
    updateWindows()
    if (!wasTried) {
      wasTried = true
      hotKeys = findHotKeys()
      if (!hotKeys) console.warn('Global keys work only in the windows of this program here.')
    }
    return hotKeys?.grab(parseAccelerator(accelerator), callback) ?? false
  },

  isRegistered: (accelerator: string): boolean => registered.has(accelerator),

  unregister(accelerator: string): void {
    if (!registered.delete(accelerator)) return
    hotKeys?.release(parseAccelerator(accelerator))
    updateWindows()
  },

  unregisterAll(): void {
    for (const accelerator of [...registered.keys()]) globalShortcut.unregister(accelerator)
  },
}

function findHotKeys(): HotKeys | undefined {
  try {
    if (process.platform === 'win32') return grabKeysOnWindows()
    if (process.platform === 'linux' && process.env.DISPLAY) return grabKeysOnX11()
  } catch (error) {
    console.warn(`The system's keys can't be reached: ${(error as Error).message}`)
  }
  return undefined
}

/** A grabbed key never reaches the windows, so that no press counts twice. */
function updateWindows(): void {
  const rows: KeyRow[] = [...registered].map(([accelerator, press]) => ({
    ...parseAccelerator(accelerator),
    press,
  }))
  sharedKeys.set(rows)
  for (const window of BrowserWindow.getAllWindows()) window.webContents.refreshKeys()
}

function parseAccelerator(accelerator: string): Accelerator {
  const parts = accelerator.split('+')
  const key = parts.pop() || '+'
  const modifiers = parts.map((part) => part.toLowerCase())
  return {
    key,
    mod: modifiers.includes('mod'),
    shift: modifiers.includes('shift'),
    alt: modifiers.includes('alt'),
  }
}
