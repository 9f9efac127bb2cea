import { koffi } from './koffi'
import type { X11 } from './x11'

/** The shape of the whole window. Where its content alone is cut, the place is painted black. */
const WINDOW = 0
const SET = 0
/** Some window managers take an empty shape for none. */
const PIXEL_OUTSIDE = [-1, -1, 1, 1]
const OPAQUE = 0xffffffff
const LOOK_EVERY_MS = 3
/** Metacity ends with an error when a window gets back its shape and its colours between two of its pictures. */
const COMPOSED_MS = 100

/**
 * Makes windows invisible that the browser goes on painting, which it wouldn't do for hidden ones. Covering a window
 * answers with the way to uncover it. Undefined where the X server can't.
 */
export function windowCover({
  display,
  accepts,
  writeNumbers,
}: X11): ((window: number) => () => void) | undefined {
  try {
    const extensions = koffi().load('libXext.so.6')
    const cutToRectangles = extensions.func(
      'void XShapeCombineRectangles(void *display, ulong window, int kind, int x, int y, int16_t *rectangles, int count, int operation, int order)',
    )
    const uncut = extensions.func(
      'void XShapeCombineMask(void *display, ulong window, int kind, int x, int y, ulong mask, int operation)',
    )
    const queryShape = extensions.func(
      'int XShapeQueryExtents(void *display, ulong window, _Out_ int *isCut, _Out_ int *x, _Out_ int *y, _Out_ uint *width, _Out_ uint *height, _Out_ int *isClipped, _Out_ int *clipX, _Out_ int *clipY, _Out_ uint *clipWidth, _Out_ uint *clipHeight)',
    )
    /** Undefined when the window has gone. */
    const isCut = (window: number): boolean | undefined => {
      const answer = [0]
      const isThere = queryShape(display, window, answer, [0], [0], [0], [0], [0], [0], [0], [0], [0])
      return isThere ? answer[0] !== 0 : undefined
    }

    return (window) => {
      const cut = () =>
        accepts(() => cutToRectangles(display, window, WINDOW, 0, 0, PIXEL_OUTSIDE, 1, SET, 0))
      // Desktops that compose their picture of windows leave out what is transparent; the others cut it to shape.
      writeNumbers(window, '_NET_WM_WINDOW_OPACITY', 'CARDINAL', [0])
      cut()
      // The browser gives a window its full shape back with every new size.
      const timer = setInterval(() => {
        const isStillCut = isCut(window)
        if (isStillCut === undefined) clearInterval(timer)
        else if (!isStillCut) cut()
      }, LOOK_EVERY_MS).unref()

      return () => {
        clearInterval(timer)
        accepts(() => uncut(display, window, WINDOW, 0, 0, 0, SET))
        const makeOpaque = () => writeNumbers(window, '_NET_WM_WINDOW_OPACITY', 'CARDINAL', [OPAQUE])
        setTimeout(makeOpaque, COMPOSED_MS).unref()
      }
    }
  } catch {
    return undefined
  }
}
