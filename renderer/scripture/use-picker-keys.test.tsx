// @vitest-environment happy-dom
import { act, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { pressFromScreen } from '../ui/input/key-owner'
import { usePickerKeys } from './use-picker-keys'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

function Picker({ isWaiting }: { readonly isWaiting: boolean }) {
  const [typed, setTyped] = useState('')
  // The new text is built from the `typed` of the last render, so two keys handled without a
  // render between them would lose one. The comparison makes the handler answer true for each key.
  usePickerKeys({ isOpen: true, isWaiting, handle: ({ key }) => setTyped(typed + key) === undefined })
  return typed
}

test('keys typed while a chapter is read have their turn in order, and F7 doesn’t wait for them', async () => {
  const page = document.createElement('div')
  const root = createRoot(page)
  // Each key gets its own act, so its state change is drawn before the next one comes.
  const press = (key: string, more: KeyboardEventInit = {}) =>
    act(
      async () => void window.dispatchEvent(new KeyboardEvent('keydown', { key, cancelable: true, ...more })),
    )

  await act(async () => root.render(<Picker isWaiting />))
  // Still held down from opening the picker.
  await press('b', { ctrlKey: true, repeat: true })
  for (const key of ['1', '6', 'F7', 'Enter']) await press(key)
  // F7 is not among the keys that are kept, so it is handled at once while the other three wait.
  expect(page.textContent).toBe('F7')
  await act(async () => root.render(<Picker isWaiting={false} />))
  await press('2')
  expect(page.textContent).toBe('F716Enter2')
  // The hall's window has the keyboard, and turns the page on the wall.
  await act(async () => pressFromScreen({ key: '3' }))
  expect(page.textContent).toBe('F716Enter2')
  await act(async () => root.unmount())
})
