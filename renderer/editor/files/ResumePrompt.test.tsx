// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { notice, openProgram } from '../../program/samples.fixture'
import { closeEditor, press, show } from '../../ui/form.fixture'
import { useFileState } from './file-state'
import { ResumePrompt } from './ResumePrompt'
import { readWorkingCopy } from './unsaved-work'

vi.stubGlobal('church', { onEscape: () => () => {} })
afterEach(closeEditor)

test('a double click takes the work back once', async () => {
  // A promise that never settles keeps the first restore under way, so the second click meets a
  // button that is still busy.
  const findSetAside = vi.fn(() => new Promise(() => {}))
  vi.stubGlobal('workingCopy', { findSetAside })
  openProgram({ program: [notice('left')], isDirty: true })
  // `isSetAside` sends `takeBack` to `bringBack`, which has to look the copy up. The calls of
  // `findSetAside` thus count the restores.
  useFileState.setState({
    unsavedWork: [{ copy: readWorkingCopy(), savedAt: 0, isLeft: true, isSetAside: true }],
  })
  await show(<ResumePrompt />)
  for (const _ of ['click', 'click']) await press('Restore')
  expect(findSetAside).toHaveBeenCalledOnce()
})
