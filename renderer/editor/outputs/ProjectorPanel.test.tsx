// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { DEFAULT_OUTPUT } from '../../../bridge/records/program'
import { held, notice, openProgram, output } from '../../program/samples'
import { button, closeEditor, press, show } from '../items/form.fixture'
import { ProjectorPanel } from './ProjectorPanel'
import { useProjectorStore } from './projector-store'

const sent: unknown[][] = []
const record =
  (name: string) =>
  async (...args: unknown[]) => {
    sent.push([name, ...args])
  }
vi.stubGlobal('church', {
  onEscape: () => {},
  getDisplays: async () => [],
  openProjectorOnDisplay: record('open'),
  closeProjectorInstance: record('close'),
})

const report = (profileId: string, isOpen: boolean, trouble: object = {}) =>
  act(async () => useProjectorStore.getState().updateInstanceStatus({ profileId, isOpen, ...trouble }))

beforeEach(async () => {
  sent.length = 0
  useProjectorStore.setState(useProjectorStore.getInitialState(), true)
  useProjectorStore.getState().assignDisplay('gone', 9)
  openProgram({ program: [notice('a')], profiles: [output('Hall')] })
  await show(<ProjectorPanel />)
})
afterEach(closeEditor)

test('only outputs with a display can be opened, on the display that the programme names', async () => {
  expect(useProjectorStore.getState().displayAssignments).toEqual({})
  expect([button('Hall: Project'), button('Open All Projectors')]).toEqual([undefined, undefined])

  await act(async () => held().updateDisplayAssignment('Hall', 2))
  await act(async () => held().updateDisplayAssignment(DEFAULT_OUTPUT, 3))
  await press('Hall: Project')
  await press('Default: Project')
  expect(sent).toEqual([
    ['open', 'Hall', 2],
    ['open', DEFAULT_OUTPUT, 3],
  ])

  await report('Hall', true)
  expect(button('Close All Projectors')).toBeDefined()
  await act(async () => held().updateDisplayAssignment('Hall', null))
  expect(button('Hall: Close')).toBeUndefined()
})

test('opening all outputs leaves a deleted one closed, whose black window would cover another', async () => {
  await act(async () => held().setDisplayAssignments({ Hall: 2, deleted: 2 }))
  await press('Open All Projectors')
  expect(sent).toEqual([['open', 'Hall', 2]])
})

test('a crash stays on show until the output is opened again', async () => {
  await act(async () => held().updateDisplayAssignment('Hall', 2))
  await report('Hall', true, { crashed: true })
  await report('Hall', true)
  expect(document.body.textContent).toContain('Crashed')
  await press('Hall: Close')
  await report('Hall', false)
  expect(document.body.textContent).toContain('Crashed')
  await press('Hall: Project')
  expect(document.body.textContent).not.toContain('Crashed')
})
