// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { held, notice, openProgram } from '../../program/samples.fixture'
import { closeEditor, press, show } from '../../ui/form.fixture'
import { useFileState } from './file-state'
import { SaveDialog } from './SaveDialog'
import { takeOver } from './take-over'

vi.stubGlobal('church', { onEscape: () => () => {} })
vi.stubGlobal('workingCopy', { setAside: () => {} })
afterEach(closeEditor)

test("a phone's programme waits until the operator has saved, or has thought better of it", async () => {
  openProgram({ program: [notice('ours')], currentFilePath: '/church/sunday.qz' })
  useFileState.setState({ saveModalOpen: true })
  await show(<SaveDialog />)
  const { program, ...others } = held()
  // Not awaited yet: it can't finish while the dialog holds the programme, and the test would hang
  // here.
  const arrived = takeOver({ program: { ...others, program: [notice('theirs')] }, filePath: null })
  // Gives pending promises a turn, so a takeover that didn't wait would show in the next check.
  await act(async () => {})
  expect(held()).toMatchObject({ program, currentFilePath: '/church/sunday.qz' })
  // Closing removes the last holder, which wakes the waiting takeover; only now can `arrived`
  // settle.
  await press('Cancel')
  await arrived
  expect(held()).toMatchObject({ program: [{ id: 'theirs' }], currentFilePath: null })
})
