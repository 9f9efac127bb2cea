import type { BrowserWindowOptions } from '../types'
import { findX11Windows } from './x11-windows'

export interface WindowDress extends BrowserWindowOptions {
  readonly backgroundColor: string
  /** The window opens with the keyboard. */
  readonly wantsFocus: boolean
  /** Physical pixels. */
  readonly minimum?: Size
}

interface Size {
  readonly width: number
  readonly height: number
}

/** Edges and corners, or the whole window. */
export type DragPart = 'n' | 'ne' | 'e' | 'se' | 's' | 'sw' | 'w' | 'nw' | 'all'

export interface Drag {
  readonly part: DragPart
  /** Where the button went down, in physical pixels of the whole desktop. */
  readonly x: number
  readonly y: number
}

export interface NativeWindow {
  /** Nobody sees it before `uncover()`, though the browser paints it like any other. */
  readonly isCovered: boolean
  uncover(): void
  /** A window that isn't focusable leaves the keyboard where it is, whatever the browser asks for. */
  setFocusable(isFocusable: boolean): void
  /** In physical pixels. The window manager lets nobody make the window smaller, and no display either. */
  setMinimumSize(minimum: Size): void
  /** The window manager moves or resizes the window with the pointer, whose button is down now. */
  drag(drag: Drag): void
  /** The dialog that this process is about to open stays in front of the window. */
  adoptDialog(processId: number): void
}

export interface NativeWindows {
  readonly canCover: boolean
  /** Whether a window manager is there that moves windows without a frame. */
  canDrag(): boolean
  /**
   * Finds the window that the browser opens next, if possible before it appears, covers it, and asks for what the
   * browser can't: no frame, always on top, not in the task bar. Undefined when the signal comes first.
   */
  catchNew(browserId: number, dress: WindowDress, signal: AbortSignal): Promise<NativeWindow | undefined>
}

let found: NativeWindows | undefined
let wasTried = false

/** What the system itself can do with the browser's windows; undefined where nobody has taught us. */
export function nativeWindows(): NativeWindows | undefined {
  if (wasTried || process.platform !== 'linux' || !process.env.DISPLAY) return found
  wasTried = true
  try {
    found = findX11Windows()
  } catch (error) {
    console.warn(`Windows keep their frames: ${(error as Error).message}`)
  }
  return found
}
