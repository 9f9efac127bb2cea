import { setTimeout as wait } from 'node:timers/promises'
import type { Drag, DragPart } from './native-windows'
import { EVENT_LENGTH, type X11 } from './x11'

/** In the order of the window managers' convention. */
const parts: readonly DragPart[] = ['nw', 'n', 'ne', 'e', 'se', 's', 'sw', 'w', 'all']
const CANCEL = 11
const FROM_APPLICATION = 1
const LEFT_BUTTON = 1
const LEFT_BUTTON_IS_DOWN = 1 << 8
const BUTTON_RELEASE = 5
const POINTER_EVENTS = 4 | 8
const ASYNCHRONOUS = 1
const GRANTED = 0
/** The browser lets go within a few. */
const RELEASE_LIMIT_MS = 300
const LATE_RELEASE_MS = 150

interface WindowDragging {
  isPossible(): boolean
  start(window: number, drag: Drag): Promise<void>
}

/** Hands a press in the page over to the window manager, as if it had been on the frame the window hasn't got. */
export function windowDragging(x11: X11): WindowDragging {
  const { library, display, root, accepts, atom, readNumbers, askWindowManager } = x11
  const sendEvent = library.func(
    'int XSendEvent(void *display, ulong window, int propagate, long mask, uint8_t *event)',
  )
  const queryPointer = library.func(
    'int XQueryPointer(void *display, ulong window, _Out_ ulong *root, _Out_ ulong *child, _Out_ int *rootX, _Out_ int *rootY, _Out_ int *x, _Out_ int *y, _Out_ uint *state)',
  )
  const grabPointer = library.func(
    'int XGrabPointer(void *display, ulong window, int ownerEvents, uint mask, int pointerMode, int keyboardMode, ulong confineTo, ulong cursor, ulong time)',
  )
  const ungrabPointer = library.func('int XUngrabPointer(void *display, ulong time)')

  const readPointer = (window: number) => {
    const [rootX, rootY, x, y, state] = [[0], [0], [0], [0], [0]]
    queryPointer(display, window, [0], [0], rootX, rootY, x, y, state)
    return {
      rootX: rootX[0],
      rootY: rootY[0],
      x: x[0],
      y: y[0],
      state: state[0],
      isDown: (state[0] & LEFT_BUTTON_IS_DOWN) !== 0,
    }
  }

  /**
   * From a press to its release the pointer belongs to the browser, and the window manager could not have it. So the
   * browser hears of a release that only comes later.
   */
  const pretendRelease = (window: number) => {
    const { rootX, rootY, x, y, state } = readPointer(window)
    const event = new DataView(new ArrayBuffer(EVENT_LENGTH))
    event.setInt32(0, BUTTON_RELEASE, true)
    event.setBigInt64(32, BigInt(window), true)
    event.setBigInt64(40, BigInt(root), true)
    for (const [index, place] of [x, y, rootX, rootY].entries()) event.setInt32(64 + index * 4, place, true)
    event.setUint32(80, state, true)
    event.setUint32(84, LEFT_BUTTON, true)
    event.setInt32(88, 1, true)
    accepts(() => sendEvent(display, window, 0, 0, new Uint8Array(event.buffer)))
  }

  const isPointerFree = () => {
    const answer = grabPointer(display, root, 0, POINTER_EVENTS, ASYNCHRONOUS, ASYNCHRONOUS, 0, 0, 0)
    if (answer === GRANTED) accepts(() => ungrabPointer(display, 0))
    return answer === GRANTED
  }

  const ask = (window: number, { x, y }: Drag, direction: number) =>
    askWindowManager(window, '_NET_WM_MOVERESIZE', [x, y, direction, LEFT_BUTTON, FROM_APPLICATION])

  return {
    isPossible() {
      const [manager] = readNumbers(root, '_NET_SUPPORTING_WM_CHECK')
      // The number of a window manager that has ended may still stand there.
      if (!manager || readNumbers(manager, '_NET_SUPPORTING_WM_CHECK')[0] !== manager) return false
      return readNumbers(root, '_NET_SUPPORTED').includes(atom('_NET_WM_MOVERESIZE'))
    },

    async start(window, drag) {
      pretendRelease(window)
      for (const start = Date.now(); !isPointerFree(); await wait(2)) {
        if (Date.now() - start > RELEASE_LIMIT_MS) return
      }
      if (!readPointer(window).isDown) return
      ask(window, drag, parts.indexOf(drag.part))
      // A release that came in between would leave the window hanging on the pointer.
      await wait(LATE_RELEASE_MS)
      if (!readPointer(window).isDown) ask(window, drag, CANCEL)
    },
  }
}
