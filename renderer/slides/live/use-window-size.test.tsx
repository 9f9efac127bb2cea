// @vitest-environment happy-dom
import { act, useLayoutEffect } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test } from 'vitest'
import { useWindowSize } from './use-window-size'

function GrowingPage() {
  const { width } = useWindowSize()
  // Layout effects run before passive ones, so the window grows from 160 to 1920 after the first
  // render and before the hook listens. No resize event follows: only its own reading afterwards
  // finds 1920.
  useLayoutEffect(() => void Object.assign(window, { innerWidth: 1920 }), [])
  return width
}

test('a window that grows before the page listens is seen in its new size', async () => {
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true })
  Object.assign(window, { innerWidth: 160 })
  const box = document.createElement('div')
  await act(async () => createRoot(box).render(<GrowingPage />))
  expect(box.textContent).toBe('1920')
})
