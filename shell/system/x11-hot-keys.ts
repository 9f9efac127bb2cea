/*
 * Grabs keys on the root window of the X display and calls a function for each press. The
 * connection's file descriptor is set to raise SIGIO when events arrive, and the handler then
 * reads them and finds the callback by key code and modifiers. Listening starts with the first
 * grabbed key and ends with the last release.
 */
import type { Accelerator, HotKeys } from './global-shortcut'
import { koffi } from './koffi'
import { connectX11, EVENT_LENGTH } from './x11'

const SHIFT = 1
const CAPS_LOCK = 2
const CONTROL = 4
const ALT = 8
const NUM_LOCK = 16
const KEY_PRESS = 2
const KEY_RELEASE = 3
/** Within XKeyEvent on 64-bit systems. */
const STATE_OFFSET = 80
const KEY_CODE_OFFSET = 84
// Of fcntl.
const READ_FLAGS = 3
const SET_FLAGS = 4
const SET_OWNER = 8
const SIGNAL_NEWS = 0o20000

/** Takes keys from every other program of the X display. Throws when the display can't be reached. */
export function grabKeysOnX11(): HotKeys {
  const { library, display, root, accepts } = connectX11()
  const stringToKeysym = library.func('ulong XStringToKeysym(const char *name)')
  const keysymToKeycode = library.func('uint8_t XKeysymToKeycode(void *display, ulong keysym)')
  const grabKey = library.func(
    'int XGrabKey(void *display, int keycode, uint modifiers, ulong window, int ownerEvents, int pointerMode, int keyboardMode)',
  )
  const ungrabKey = library.func('int XUngrabKey(void *display, int keycode, uint modifiers, ulong window)')
  const pending = library.func('int XPending(void *display)')
  const nextEvent = library.func('int XNextEvent(void *display, _Out_ uint8_t *event)')
  // Otherwise a held key would send a release before each repeated press, and every repeat would
  // count as a new one.
  library.func('int XkbSetDetectableAutoRepeat(void *display, int detectable, void *supported)')(
    display,
    1,
    null,
  )

  const connection = library.func('int XConnectionNumber(void *display)')(display) as number
  const control = koffi().load(null).func('int fcntl(int file, int command, ...)')
  // Read before listening changes them, so that release can put them back.
  const flags = control(connection, READ_FLAGS, 'int', 0) as number

  const held = new Set<number>()
  const grabbed = new Map<string, () => void>()

  const look = () => {
    // One signal may stand for several events, so the queue is read until it is empty.
    while (pending(display) > 0) {
      const event = new Uint8Array(EVENT_LENGTH)
      nextEvent(display, event)
      const view = new DataView(event.buffer)
      const type = view.getInt32(0, true)
      const keycode = view.getUint32(KEY_CODE_OFFSET, true)
      if (type === KEY_RELEASE) held.delete(keycode)
      // A key that is held down repeats its press.
      if (type !== KEY_PRESS || held.has(keycode)) continue
      held.add(keycode)
      // Drops the lock bits: Control with Num Lock is 4 | 16 = 20, and 20 & 13 = 4, the number the
      // callback is filed under.
      const modifiers = view.getUint32(STATE_OFFSET, true) & (SHIFT | CONTROL | ALT)
      grabbed.get(`${keycode} ${modifiers}`)?.()
    }
  }

  const find = ({ key, mod, shift, alt }: Accelerator) => ({
    keycode: keysymToKeycode(display, stringToKeysym(key.length === 1 ? key.toLowerCase() : key)) as number,
    modifiers: (mod ? CONTROL : 0) | (shift ? SHIFT : 0) | (alt ? ALT : 0),
  })
  /** To X11 a key is another one while Caps Lock or Num Lock is on. */
  const withLocks = (modifiers: number) =>
    [0, CAPS_LOCK, NUM_LOCK, CAPS_LOCK | NUM_LOCK].map((locks) => modifiers | locks)

  const release = (accelerator: Accelerator) => {
    const { keycode, modifiers } = find(accelerator)
    grabbed.delete(`${keycode} ${modifiers}`)
    accepts(() => {
      for (const each of withLocks(modifiers)) ungrabKey(display, keycode, each, root)
    })
    if (grabbed.size > 0) return
    // The signal is switched off before its handler goes, the reverse of the order in listen.
    control(connection, SET_FLAGS, 'int', flags)
    process.off('SIGIO', look)
  }
  /** The system tells when the display has said something. Asking it again and again would cost more than all else. */
  const listen = () => {
    // The handler comes first: a SIGIO that nobody handles ends the process.
    process.on('SIGIO', look)
    control(connection, SET_OWNER, 'int', process.pid)
    control(connection, SET_FLAGS, 'int', flags | SIGNAL_NEWS)
  }

  return {
    grab(accelerator, press) {
      const { keycode, modifiers } = find(accelerator)
      // To XGrabKey, key code 0 means any key.
      if (!keycode) return false
      const isGranted = accepts(() => {
        for (const each of withLocks(modifiers)) grabKey(display, keycode, each, root, 0, 1, 1)
      })
      if (!isGranted) {
        // Some of the four grabs may have been accepted, so all are taken back.
        release(accelerator)
        return false
      }
      if (grabbed.size === 0) listen()
      grabbed.set(`${keycode} ${modifiers}`, press)
      return true
    },
    release,
  }
}
