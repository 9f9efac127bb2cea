import { findX11Windows, type NativeWindows } from './x11-windows'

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
