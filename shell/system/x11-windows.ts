import { readFileSync } from 'node:fs'
import koffi from 'koffi'
import type { BrowserWindowOptions } from '../types'
import { connectX11, EVENT_LENGTH } from './x11'

const CLIENT_MESSAGE = 33
const TO_WINDOW_MANAGER = 0x180000
const ADD = 1
const FROM_APPLICATION = 1
const REPLACE = 0
const LONGEST_LIST = 4096

export interface NativeWindows {
  /** The browser's window that has appeared since the last call. */
  takeNew(browserId: number): number | undefined
  /** Asks the window manager for what the browser can't: no frame, always on top, not in the task bar. */
  dress(window: number, options: BrowserWindowOptions): void
}

export function findX11Windows(): NativeWindows {
  const { library, display, root, accepts } = connectX11()
  const intern = library.func('ulong XInternAtom(void *display, const char *name, int onlyIfExists)')
  const free = library.func('int XFree(void *data)')
  const getProperty = library.func(
    'int XGetWindowProperty(void *display, ulong window, ulong property, long offset, long length, int remove, ulong type, _Out_ ulong *actualType, _Out_ int *format, _Out_ ulong *count, _Out_ ulong *rest, _Out_ void **value)',
  )
  const changeProperty = library.func(
    'int XChangeProperty(void *display, ulong window, ulong property, ulong type, int format, int mode, ulong *data, int count)',
  )
  const sendEvent = library.func(
    'int XSendEvent(void *display, ulong window, int propagate, long mask, uint8_t *event)',
  )
  const setBackground = library.func('int XSetWindowBackground(void *display, ulong window, ulong pixel)')
  const atom = (name: string) => Number(intern(display, name, 0))
  const seen = new Set<number>()

  const readNumbers = (window: number, property: string): number[] => {
    const count = [0]
    const value = [null]
    accepts(() =>
      getProperty(display, window, atom(property), 0, LONGEST_LIST, 0, 0, [0], [0], count, [0], value),
    )
    if (!value[0]) return []
    const numbers = koffi.decode(value[0], koffi.array('ulong', Number(count[0]))) as (number | bigint)[]
    free(value[0])
    return [...numbers].map(Number)
  }

  const setStates = (window: number, first: string, second?: string) => {
    const event = new DataView(new ArrayBuffer(EVENT_LENGTH))
    const putLong = (offset: number, value: number) => event.setBigInt64(offset, BigInt(value), true)
    event.setInt32(0, CLIENT_MESSAGE, true)
    putLong(32, window)
    putLong(40, atom('_NET_WM_STATE'))
    event.setInt32(48, 32, true)
    const states = [ADD, atom(first), second ? atom(second) : 0, FROM_APPLICATION]
    for (const [index, value] of states.entries()) putLong(56 + index * 8, value)
    accepts(() => sendEvent(display, root, 0, TO_WINDOW_MANAGER, new Uint8Array(event.buffer)))
  }

  return {
    takeNew(browserId) {
      const fresh = readNumbers(root, '_NET_CLIENT_LIST').filter((window) => !seen.has(window))
      const own = fresh.find((window) => isOfBrowser(readNumbers(window, '_NET_WM_PID')[0], browserId))
      if (own !== undefined) for (const window of fresh) seen.add(window)
      return own
    },

    dress(window, { frame, alwaysOnTop, skipTaskbar, backgroundColor }) {
      // The window system fills new parts of a window with this until the browser has painted them.
      const color = /^#([0-9a-f]{6})$/i.exec(backgroundColor ?? '')?.[1]
      if (color) accepts(() => setBackground(display, window, Number.parseInt(`ff${color}`, 16)))
      if (frame === false) {
        const hints = atom('_MOTIF_WM_HINTS')
        // The second flag says that the third number counts: no decorations.
        accepts(() => changeProperty(display, window, hints, hints, 32, REPLACE, [2, 0, 0, 0, 0], 5))
      }
      if (alwaysOnTop) setStates(window, '_NET_WM_STATE_ABOVE')
      if (skipTaskbar) setStates(window, '_NET_WM_STATE_SKIP_TASKBAR', '_NET_WM_STATE_SKIP_PAGER')
    },
  }
}

/** A launcher script may stand between us and the browser; both belong to the process group we started. */
function isOfBrowser(processId: number | undefined, browserId: number): boolean {
  if (processId === undefined || processId === browserId) return processId !== undefined
  try {
    const [, , group] = readFileSync(`/proc/${processId}/stat`, 'utf8')
      .replace(/^.*\) /s, '')
      .split(' ')
    return Number(group) === browserId
  } catch {
    return false
  }
}
