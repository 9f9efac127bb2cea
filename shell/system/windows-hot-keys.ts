/*
 * Registers hot keys with user32 and calls a function for each press. An accelerator becomes a key
 * code, modifiers and an id; the callback is filed under that id, and a timer takes hot key
 * messages off the thread's queue and finds the callback by the id they carry. The timer runs only
 * while some key is grabbed.
 */
import type { Accelerator, HotKeys } from './global-shortcut'
import { koffi } from './koffi'

const LOOK_EVERY_MS = 20
const ALT = 1
const CONTROL = 2
const SHIFT = 4
/** A key that is held down counts once. */
const NO_REPEAT = 0x4000
const HOT_KEY_MESSAGE = 0x0312
const REMOVE = 1
const F1 = 0x70

/** Takes keys from every other program. Only the thread that registers a key hears of it. */
export function grabKeysOnWindows(): HotKeys {
  const user32 = koffi().load('user32.dll')
  koffi().struct('ShellPoint', { x: 'long', y: 'long' })
  koffi().struct('ShellMessage', {
    window: 'void *',
    message: 'uint',
    wParam: 'uintptr_t',
    lParam: 'intptr_t',
    time: 'uint32',
    point: 'ShellPoint',
  })
  const registerHotKey = user32.func(
    'int __stdcall RegisterHotKey(void *window, int id, uint modifiers, uint key)',
  )
  const unregisterHotKey = user32.func('int __stdcall UnregisterHotKey(void *window, int id)')
  const peekMessage = user32.func(
    'int __stdcall PeekMessageW(_Out_ ShellMessage *message, void *window, uint first, uint last, uint remove)',
  )

  const grabbed = new Map<number, () => void>()
  let timer: NodeJS.Timeout | undefined

  const look = () => {
    const message: { wParam?: number | bigint } = {}
    while (peekMessage(message, null, HOT_KEY_MESSAGE, HOT_KEY_MESSAGE, REMOVE)) {
      grabbed.get(Number(message.wParam))?.()
    }
  }

  const find = ({ key, mod, shift, alt }: Accelerator) => {
    const functionKey = Number(/^F(\d{1,2})$/.exec(key)?.[1] ?? 0)
    // F5 gives 0x70 + 5 - 1 = 0x74. Other names longer than one character give 0, which grab
    // refuses.
    const code = functionKey ? F1 + functionKey - 1 : key.length === 1 ? key.toUpperCase().charCodeAt(0) : 0
    const modifiers = (mod ? CONTROL : 0) | (shift ? SHIFT : 0) | (alt ? ALT : 0)
    // Control, Shift and A give code 65 and modifiers 6, so the id is 65 + 6 * 256 = 1601.
    return { code, modifiers, id: code | (modifiers << 8) }
  }

  return {
    grab(accelerator, press) {
      const { code, modifiers, id } = find(accelerator)
      if (!code || !registerHotKey(null, id, modifiers | NO_REPEAT, code)) return false
      grabbed.set(id, press)
      // Later grabs share the timer, which doesn't keep the program running.
      timer ??= setInterval(look, LOOK_EVERY_MS).unref()
      return true
    },
    release(accelerator) {
      const { id } = find(accelerator)
      if (grabbed.delete(id)) unregisterHotKey(null, id)
      if (grabbed.size > 0) return
      clearInterval(timer)
      timer = undefined
    },
  }
}
