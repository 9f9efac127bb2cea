import koffi from 'koffi'

/** XEvent is a union of this size. */
export const EVENT_LENGTH = 192

/** One connection to the X display for all that Chromium leaves to the window manager. */
export interface X11 {
  readonly library: koffi.IKoffiLib
  readonly display: unknown
  readonly root: number
  /** Runs calls and tells whether the X server accepted them all. */
  accepts(call: () => void): boolean
}

let connection: X11 | undefined

/** Throws when there is no X display. */
export function connectX11(): X11 {
  connection ??= openDisplay()
  return connection
}

function openDisplay(): X11 {
  const library = koffi.load('libX11.so.6')
  const display = library.func('void *XOpenDisplay(const char *name)')(null)
  if (!display) throw new Error('no X display answers')
  const root = library.func('ulong XDefaultRootWindow(void *display)')(display)
  const sync = library.func('int XSync(void *display, int discard)')

  // Xlib ends the whole program at an error, such as a key that another program holds, unless somebody listens.
  let hadError = false
  const handlerType = koffi.pointer(koffi.proto('int XErrorHandler(void *display, void *error)'))
  const handler = koffi.register(() => {
    hadError = true
    return 0
  }, handlerType)
  library.func('void *XSetErrorHandler(void *handler)')(handler)

  return {
    library,
    display,
    root: Number(root),
    accepts(call) {
      hadError = false
      call()
      sync(display, 0)
      return !hadError
    },
  }
}
