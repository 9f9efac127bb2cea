// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useWindowKeys } from './use-window-keys'
import { useWindowView } from './window-view'

/**
 * Mounts the hook and draws nothing.
 */
function Window() {
  useWindowKeys()
  return null
}

let root: ReturnType<typeof createRoot>
beforeEach(async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  // Leaving focus mode chains a catch to the answer, so the stub has to return a promise.
  vi.stubGlobal('church', { setFullScreen: async () => {} })
  // Outside focus mode the handler passes over every key, so each case begins in it.
  useWindowView.setState({ focusMode: true, showAuxPanel: false })
  root = createRoot(document.body)
  await act(async () => root.render(<Window />))
})
// Unmounting removes the listener from the window; otherwise the next case would have two, and the
// panel would be toggled twice.
afterEach(() => act(async () => root.unmount()))

test.each<[name: string, event: KeyboardEventInit, isFocused: boolean, hasPanel: boolean]>([
  ['Escape leaves focus mode', { key: 'Escape' }, false, false],
  ['one that ends a word of an input method doesn’t', { key: 'Escape', isComposing: true }, true, false],
  ['the panel comes with caps lock, too', { key: 'L', ctrlKey: true }, true, true],
])('%s', (_name, event, focusMode, showAuxPanel) => {
  window.dispatchEvent(new KeyboardEvent('keydown', event))
  expect(useWindowView.getState()).toMatchObject({ focusMode, showAuxPanel })
})
