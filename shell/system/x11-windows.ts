import { readFileSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'
import { koffi } from './koffi'
import type { NativeWindows, WindowDress } from './native-windows'
import { connectX11, type X11 } from './x11'
import { windowCover } from './x11-cover'
import { windowDragging } from './x11-dragging'
import { setFocusable } from './x11-focus'

const NONE = 0
const ADD = 1
const FROM_APPLICATION = 1
const MINIMUM_SIZE_IS_SET = 1 << 4
/** A window exists for some tens of milliseconds before it appears. */
const LOOK_EVERY_MS = 4
/** By then the browser has painted a window that people see now, and what it replaces has closed. */
const PAINTED_MS = 2000
/** A slow computer takes its time to start another program. */
const DIALOG_LIMIT_MS = 30_000
/** The second flag says that the third number counts: no decorations. */
const NO_FRAME = [2, 0, 0, 0, 0]
/** As many numbers as such hints have. */
const NO_HINTS = new Array<number>(18).fill(0)
/** XSetWindowAttributes, where one of them is set: that the window manager leaves the window alone. */
const UNMANAGED = 1 << 9
const UNMANAGED_ATTRIBUTES = new Uint8Array(112).with(88, 1)

/** A window that can't be moved or kept on top is still a window. */
const giveUp = (error: Error) => console.warn(`The window manager was not reached: ${error.message}`)

export function findX11Windows(): NativeWindows {
  const x11 = connectX11()
  const { library, display, root, accepts, atom, readNumbers, writeNumbers, askWindowManager } = x11
  const setBackground = library.func('int XSetWindowBackground(void *display, ulong window, ulong pixel)')
  const setBackgroundPicture = library.func(
    'int XSetWindowBackgroundPixmap(void *display, ulong window, ulong picture)',
  )
  const setAttributes = library.func(
    'int XChangeWindowAttributes(void *display, ulong window, ulong which, uint8_t *attributes)',
  )
  const raise = library.func('int XRaiseWindow(void *display, ulong window)')
  const listTopWindows = topWindowLister(x11)
  const listManaged = () => readNumbers(root, '_NET_CLIENT_LIST')
  const cover = windowCover(x11)
  const dragging = windowDragging(x11)

  const readFrame = (window: number) => readNumbers(window, '_MOTIF_WM_HINTS')
  const setFrame = (window: number, hints: number[]) =>
    writeNumbers(window, '_MOTIF_WM_HINTS', '_MOTIF_WM_HINTS', hints)

  const paintBackground = (window: number, dress: WindowDress) => {
    // The window system fills new parts of a window with this until the browser has painted them.
    const color = /^#([0-9a-f]{6})$/i.exec(dress.backgroundColor)?.[1]
    if (color) accepts(() => setBackground(display, window, Number.parseInt(`ff${color}`, 16)))
  }

  const dresses = new Map<number, WindowDress>()
  let painting: NodeJS.Timeout | undefined
  /** While one window opens over another, people go on seeing what was there until the browser has painted either. */
  const leaveBackgrounds = () => {
    for (const window of dresses.keys()) {
      const isThere = accepts(() => setBackgroundPicture(display, window, NONE))
      if (!isThere) dresses.delete(window)
    }
    clearTimeout(painting)
    painting = setTimeout(() => {
      for (const [window, dress] of dresses) paintBackground(window, dress)
    }, PAINTED_MS).unref()
  }

  const setMinimumSize = (window: number, minimum: WindowDress['minimum']) => {
    if (!minimum) return
    const hints = Object.assign([...NO_HINTS], readNumbers(window, 'WM_NORMAL_HINTS'))
    hints[0] |= MINIMUM_SIZE_IS_SET
    hints.splice(5, 2, minimum.width, minimum.height)
    writeNumbers(window, 'WM_NORMAL_HINTS', 'WM_SIZE_HINTS', hints)
  }

  /** The window manager takes states from windows it knows, and the browser would overwrite earlier ones. */
  const setStates = async (window: number, { alwaysOnTop, skipTaskbar }: WindowDress) => {
    const wanted = [
      ...(alwaysOnTop ? ['_NET_WM_STATE_ABOVE'] : []),
      ...(skipTaskbar ? ['_NET_WM_STATE_SKIP_TASKBAR', '_NET_WM_STATE_SKIP_PAGER'] : []),
    ]
    if (wanted.length === 0) return
    for (let look = 0; look < 100 && !listManaged().includes(window); look++) await wait(10)
    for (const state of wanted) {
      askWindowManager(window, '_NET_WM_STATE', [ADD, atom(state), 0, FROM_APPLICATION])
    }
  }

  const adoptDialog = async (owner: number, processId: number) => {
    const isDialog = (window: number) => readNumbers(window, '_NET_WM_PID')[0] === processId
    for (const start = Date.now(); Date.now() - start < DIALOG_LIMIT_MS; await wait(50)) {
      const dialog = listManaged().find(isDialog)
      if (dialog !== undefined) return writeNumbers(dialog, 'WM_TRANSIENT_FOR', 'WINDOW', [owner])
    }
  }

  return {
    canCover: cover !== undefined,
    canDrag: dragging.isPossible,

    async catchNew(browserId, dress, signal) {
      const before = new Set([...listTopWindows(), ...listManaged()])
      // Hints for the window manager tell windows from the menus and helpers that the browser makes too.
      const isNew = (window: number) =>
        !before.has(window) &&
        readFrame(window).length > 0 &&
        isOfBrowser(readNumbers(window, '_NET_WM_PID')[0], browserId)
      let window: number | undefined
      while (window === undefined) {
        if (signal.aborted) return undefined
        await wait(LOOK_EVERY_MS)
        // Once it has appeared, a window may stand inside a frame of the window manager.
        window = listTopWindows().find(isNew) ?? listManaged().find(isNew)
      }
      const found = window
      const uncover = cover?.(found)
      if (uncover) {
        dresses.set(found, dress)
        leaveBackgrounds()
      } else paintBackground(found, dress)
      // The cover leaves out the frame, which would stand there empty.
      const laterFrame = uncover && dress.frame !== false ? readFrame(found) : undefined
      if (laterFrame || dress.frame === false) setFrame(found, NO_FRAME)
      if (!dress.wantsFocus) setFocusable(x11, found, false)
      // Window managers put what is only to be looked at under windows that fill a display, also when it is on top.
      const isSign = dress.focusable === false && dress.alwaysOnTop
      if (isSign) accepts(() => setAttributes(display, found, UNMANAGED, UNMANAGED_ATTRIBUTES))
      setStates(found, dress).catch(giveUp)
      let { minimum } = dress
      return {
        isCovered: uncover !== undefined,
        uncover() {
          leaveBackgrounds()
          if (laterFrame) setFrame(found, laterFrame)
          uncover?.()
          if (isSign) accepts(() => raise(display, found))
          // Not earlier: the browser writes such hints itself when it maps the window.
          setMinimumSize(found, minimum)
        },
        setMinimumSize(size) {
          minimum = size
          setMinimumSize(found, size)
        },
        setFocusable: (isFocusable) => setFocusable(x11, found, isFocusable),
        drag: (drag) => void dragging.start(found, drag).catch(giveUp),
        adoptDialog: (processId) => void adoptDialog(found, processId).catch(giveUp),
      }
    },
  }
}

/** Windows that stand directly on the desktop: those without a frame, and those that haven't appeared yet. */
function topWindowLister({ library, display, root }: X11): () => number[] {
  const queryTree = library.func(
    'int XQueryTree(void *display, ulong window, _Out_ ulong *root, _Out_ ulong *parent, _Out_ void **children, _Out_ uint *count)',
  )
  const free = library.func('int XFree(void *data)')
  return () => {
    const children = [null]
    const count = [0]
    queryTree(display, root, [0], [0], children, count)
    if (!children[0]) return []
    const windows = Array.from(
      koffi().decode(children[0], koffi().array('ulong', count[0])) as number[],
      Number,
    )
    free(children[0])
    return windows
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
