import type { KeyInput, KeyRow } from '../../shell'
import { pushToEditor } from './current-editor'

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

/**
 * The keys that the editor's page takes itself, handed on by a screen that has the keyboard. Its own page turns with the
 * others, as for a remote control. They all go one way, and arrive in the order in which they were pressed: Escape takes
 * back the digit before it, and closes the screen when there is none, or no editor.
 */
export function handOnKeys(readProfileId: () => string | null, close: () => void): KeyRow[] {
  const press = ({ key, code }: KeyInput) => pushToEditor('onKey', { key, code }, readProfileId())
  const leave = (input: KeyInput) => {
    if (!press(input)) close()
  }
  return [
    { key: 'Escape', press: leave },
    ...['Home', 'End', 'Enter', ...'0123456789'].map((key) => ({ key, press })),
  ]
}
