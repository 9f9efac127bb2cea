import { setTimeout as wait } from 'node:timers/promises'
import { type BrowserWindow, type KeyInput, type KeyRow, screen } from '../../shell'
import { getEditorWindow, pushToEditor } from './current-editor'
import { getOperatorDisplayId } from './operator-display'

/** The keys that the editor is told of, whichever window has the keyboard. */
export const operatorKeys: readonly KeyRow[] = [
  { key: 's', mod: true, press: () => pushToEditor('onShortcutSave') },
  { key: 's', mod: true, shift: true, press: () => pushToEditor('onShortcutSaveAs') },
  { key: 'o', mod: true, press: () => pushToEditor('onShortcutOpen') },
  { key: 'n', mod: true, press: () => pushToEditor('onShortcutNew') },
  { key: '1', alt: true, press: () => pushToEditor('onShortcutToggleEditor') },
  { key: '2', alt: true, press: () => pushToEditor('onShortcutToggleStyle') },
  { key: 'Enter', alt: true, press: () => pushToEditor('onShortcutToggleBoth') },
  { key: '3', alt: true, press: () => pushToEditor('onShortcutToggleCloud') },
  { key: 'q', mod: true, shift: true, press: () => pushToEditor('onShortcutSyncPanel') },
]

/** As for a double click. */
const DOUBLE_PRESS_MS = 500
const lastPresses = new Map<string, number>()

/**
 * Asked once for each press of a key that closes screens. A quick hand presses it twice and means it once: the second half
 * closes none, whichever window has the keyboard by then.
 */
export function isSecondHalf({ key, age }: KeyInput): boolean {
  const pressedAt = performance.now() - age
  const lastAt = lastPresses.get(key) ?? Number.NEGATIVE_INFINITY
  lastPresses.set(key, pressedAt)
  return pressedAt - lastAt < DOUBLE_PRESS_MS
}

/** Longer than any work that an editor does while nobody could press a key there. */
const LONGEST_SILENCE_MS = 3000

const coversEditor = (window: BrowserWindow) =>
  screen.getDisplayMatching(window.getBounds()).id === getOperatorDisplayId()

/** One that hangs would keep the screen open for good. */
async function doesEditorAnswer(): Promise<boolean> {
  const answer = getEditorWindow()?.webContents.executeJavaScript('true')
  return Boolean(await Promise.race([answer, wait(LONGEST_SILENCE_MS, false)]).catch(() => false))
}

const EDITOR_KEYS = [
  ...['ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight', ' ', 'Home', 'End', 'Enter'],
  ...'0123456789',
]

/**
 * The keys that the editor's page takes itself, handed on by a screen that has the keyboard. Those of a remote control go
 * through the screen's own page, like a tap there. They all go one way, and arrive in the order in which they were
 * pressed: Escape takes back the digit before it, and closes the screen when there is none.
 */
export function handOnKeys(window: BrowserWindow, readProfileId: () => string, close: () => void): KeyRow[] {
  const press = ({ key, code }: KeyInput, closing: string | null = null) =>
    pushToEditor('onKey', { key, code }, closing, coversEditor(window))
  const leave = async (input: KeyInput) => {
    if (isSecondHalf(input)) press(input)
    else if (!press(input, readProfileId()) || !(await doesEditorAnswer())) close()
  }
  return [{ key: 'Escape', press: leave }, ...EDITOR_KEYS.map((key) => ({ key, press }))]
}
