// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import type { HandedOverProgram } from '../../../bridge/records'
import { held, notice, openProgram } from '../../program/samples.fixture'
import { closeEditor, press, show } from '../../ui/form.fixture'
import { useProjectorStore } from '../outputs/projector-store'
import { openWindows } from '../outputs/windows.fixture'
import { OpenedPrograms } from './opened-programs'

/**
 * Filled with the component's own listener once it subscribes on mount, so the test can hand over
 * a programme itself.
 */
let arrive: (opened: HandedOverProgram) => void = () => {}
const tellMissingMedia = vi.fn()
vi.stubGlobal('church', {
  onFileOpened: (listener: typeof arrive) => {
    arrive = listener
    return () => {}
  },
  // Nothing waits from the start, so the programme can only come through `arrive`.
  getPendingFile: async () => null,
})
vi.stubGlobal('workingCopy', { setAside: () => {}, tellMissingMedia })
afterEach(closeEditor)

test('what is wrong with a programme that waits for the operator is told when it is opened', async () => {
  openProgram({ program: [notice('ours')] })
  // With output windows open, a programme that carries `sentAs` is held back; without them it
  // would be opened at once, and there would be no wait to check.
  useProjectorStore.setState({ ...openWindows('__default__') })
  await show(<OpenedPrograms />)
  const program = { ...held().getProgram(), program: [notice('theirs')] }
  const damage = [{ message: '第 5 项' }]
  await act(async () => arrive({ program, filePath: null, sentAs: 'sunday.qz', damage }))
  expect(document.body.textContent).toContain('sunday.qz')
  // While it waits, neither the damage nor the missing media may be told.
  expect([document.body.textContent?.includes('第 5 项'), tellMissingMedia.mock.calls]).toEqual([false, []])
  await press('Open')
  await vi.waitFor(() => expect(held().program).toMatchObject([{ id: 'theirs' }]))
  expect(document.body.textContent).toContain('第 5 项')
  // Told exactly once, and about the programme that arrived, not the one it replaced.
  expect(tellMissingMedia.mock.calls).toEqual([[program]])
})
