// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { held, openProgram, song } from '../../program/samples.fixture'
import { useUnfolding } from './use-unfolding'

// React expects this flag wherever act is used, and warns without it.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

/**
 * A hook needs a component to run in; this one draws nothing.
 */
function Layout() {
  useUnfolding()
  return null
}

test('an edit brings its folded panel back, and folds it away again when it ends', () => {
  const store = openProgram({ program: [song('a', ['1'])], editorCollapsed: true })
  const root = createRoot(document.body)
  act(() => root.render(<Layout />))
  // act also runs the effects, so the panel has been unfolded before the next line looks.
  act(() => store.startEditing('a'))
  expect(held().editorCollapsed).toBe(false)
  act(() => store.cancelEditing())
  expect(held().editorCollapsed).toBe(true)
  act(() => root.unmount())
})
