import type { IKoffiLib } from 'koffi'
import { koffi } from './koffi'

/** XEvent is a union of this size. */
export const EVENT_LENGTH = 192

const CLIENT_MESSAGE = 33
const TO_WINDOW_MANAGER = 0x180000
const REPLACE = 0
const LONGEST_LIST = 4096

/** One connection to the X display for all that Chromium leaves to the window manager. */
export interface X11 {
  readonly library: IKoffiLib
  readonly display: unknown
  readonly root: number
  /** Runs calls and tells whether the X server accepted them all. */
  accepts(call: () => void): boolean
  atom(name: string): number
  /** Empty when the window has no such property, or has gone. */
  readNumbers(window: number, property: string): number[]
  writeNumbers(window: number, property: string, type: string, numbers: readonly number[]): void
  /** Asks for something that only the window manager may do. */
  askWindowManager(window: number, request: string, numbers: readonly number[]): void
}

let connection: X11 | undefined

/** Throws when there is no X display. */
export function connectX11(): X11 {
  connection ??= openDisplay()
  return connection
}

function openDisplay(): X11 {
  const library = koffi().load('libX11.so.6')
  const display = library.func('void *XOpenDisplay(const char *name)')(null)
  if (!display) throw new Error('no X display answers')
  const root = Number(library.func('ulong XDefaultRootWindow(void *display)')(display))
  const sync = library.func('int XSync(void *display, int discard)')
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

  // Xlib ends the whole program at an error, such as a key that another program holds, unless somebody listens.
  let hadError = false
  const handlerType = koffi().pointer(koffi().proto('int XErrorHandler(void *display, void *error)'))
  const handler = koffi().register(() => {
    hadError = true
    return 0
  }, handlerType)
  library.func('void *XSetErrorHandler(void *handler)')(handler)

  const accepts = (call: () => void) => {
    hadError = false
    call()
    sync(display, 0)
    return !hadError
  }
  const atoms = new Map<string, number>()
  const atom = (name: string) => {
    const known = atoms.get(name) ?? Number(intern(display, name, 0))
    atoms.set(name, known)
    return known
  }

  return {
    library,
    display,
    root,
    accepts,
    atom,

    readNumbers(window, property) {
      const format = [0]
      const count = [0]
      const value = [null]
      // An answer needs no further round trip, as `accepts` would make.
      getProperty(display, window, atom(property), 0, LONGEST_LIST, 0, 0, [0], format, count, [0], value)
      if (!value[0]) return []
      const length = format[0] === 32 ? Number(count[0]) : 0
      const numbers = length > 0 ? (koffi().decode(value[0], koffi().array('ulong', length)) as number[]) : []
      free(value[0])
      // Each stands for 32 bits, however many the system's numbers have.
      return Array.from(numbers, (number) => Number(BigInt.asUintN(32, BigInt(number))))
    },

    writeNumbers(window, property, type, numbers) {
      accepts(() =>
        changeProperty(display, window, atom(property), atom(type), 32, REPLACE, numbers, numbers.length),
      )
    },

    askWindowManager(window, request, numbers) {
      const event = new DataView(new ArrayBuffer(EVENT_LENGTH))
      const putLong = (offset: number, value: number) => event.setBigInt64(offset, BigInt(value), true)
      event.setInt32(0, CLIENT_MESSAGE, true)
      putLong(32, window)
      putLong(40, atom(request))
      event.setInt32(48, 32, true)
      for (const [index, value] of numbers.entries()) putLong(56 + index * 8, value)
      accepts(() => sendEvent(display, root, 0, TO_WINDOW_MANAGER, new Uint8Array(event.buffer)))
    },
  }
}
