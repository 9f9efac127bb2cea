// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { held, notice, openProgram, song } from '../../program/samples.fixture'
import { performUndo } from '../../program/undo'
import { endOldProgram } from '../files/file-state'
import { useDesignEnd } from './use-design-end'

// React reads this global flag to know that act() is in use; without it, each act() below would
// log a warning.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

/**
 * The hook needs a mounted component to run its effect, and nothing that is drawn matters here.
 */
function Editor() {
  useDesignEnd()
  return null
}

// The number is the section that should still be open after the change; null means that the design
// has ended.
test.each<[string, () => void, number | null]>([
  ['another item is chosen', () => held().setCurrentIndex(0), null],
  ['the form of another one is opened', () => held().startEditing('a'), null],
  ['its item is deleted', () => held().removeSlide('b'), null],
  ['the adding of its section is taken back', performUndo, null],
  [
    'another programme comes, with items of the same names',
    () => {
      // The ids and the position end up as they were, so only the mark can tell the two programmes
      // apart.
      held().loadProgram(held().getProgram())
      held().setCurrentIndex(1)
      endOldProgram()
    },
    null,
  ],
  ['its words are corrected', () => held().updateSectionContent('b', 2, '3!'), 2],
  [
    'an item before it comes and goes',
    () => {
      held().moveSlide(0, 1)
      performUndo()
    },
    2,
  ],
])('a design that was left open, when %s', (_name, change, expected) => {
  const store = openProgram({ program: [notice('a'), song('b', ['1', '2'])], currentIndex: 1 })
  // The copy makes a third section, index 2. Undoing it leaves indices 0 and 1, so 2 no longer
  // exists.
  store.duplicateSection('b', 1)
  const root = createRoot(document.body)
  act(() => root.render(<Editor />))
  act(() => store.startDesigningSection(2))
  expect(held().designingSectionIndex).toBe(2)
  act(change)
  expect(held().designingSectionIndex).toBe(expected)
  act(() => root.unmount())
})
