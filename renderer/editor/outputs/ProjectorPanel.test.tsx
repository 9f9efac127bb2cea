// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { DEFAULT_OUTPUT } from '../../../bridge/records/program'
import { held, notice, openProgram, output } from '../../program/samples.fixture'
import { button, closeEditor, press, show } from '../../ui/form.fixture'
import { ProjectorPanel } from './ProjectorPanel'
import { useProjectorStore } from './projector-store'

const sent: unknown[][] = []
const record =
  (name: string) =>
  async (...args: unknown[]) => {
    sent.push([name, ...args])
  }
const displays = [1, 2, 3].map((id) => ({
  id,
  label: `Display ${id}`,
  bounds: { width: 1920, height: 1080 },
  isOperators: id === 1,
}))
vi.stubGlobal('church', {
  onEscape: () => {},
  getDisplays: async () => displays,
  openProjectorOnDisplay: record('open'),
  closeProjectorInstance: record('close'),
  closeProjector: record('close'),
  projectSlideTo: async () => {},
})

const onClose = vi.fn()
const report = (profileId: string, isOpen: boolean, trouble: object = {}) =>
  act(async () => useProjectorStore.getState().updateInstanceStatus({ profileId, isOpen, ...trouble }))

beforeEach(async () => {
  sent.length = 0
  useProjectorStore.setState(useProjectorStore.getInitialState(), true)
  openProgram({ program: [notice('a')], profiles: [output('Hall')] })
  await show(<ProjectorPanel onClose={onClose} />)
})
afterEach(closeEditor)

test('only outputs with a display can be opened, on the display that the programme names', async () => {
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
  await press('Hall: Close')
  await report('Hall', false)
  expect([button('Hall: Close'), button('Hall: Project')]).toEqual([undefined, undefined])
})

test('the cross closes the panel and no projection; that takes a button with words', async () => {
  await report('Hall', true, { displayId: 2 })
  await press('Close')
  expect([onClose.mock.calls.length, sent]).toEqual([1, []])
  const all = [...document.querySelectorAll('button')].find(
    (found) => found.textContent === 'Close All Projectors',
  )
  await act(async () => all?.click())
  expect(sent).toEqual([['close', 'Hall']])
})

test('a closed output remembers the display that it was on, until the operator takes it off', async () => {
  await report('Hall', true, { displayId: 3 })
  await report('Hall', false)
  await press('Hall: Project')
  await press('Open All Projectors')
  expect(sent).toEqual([
    ['open', 'Hall', 3],
    ['open', 'Hall', 3],
  ])
  // Nothing of this is the programme's: there is nothing to save.
  expect(held().displayAssignments).toEqual({})
  await act(async () => useProjectorStore.getState().forgetPlace('Hall'))
  expect([button('Hall: Project'), button('Open All Projectors')]).toEqual([undefined, undefined])
})

test('an output whose display is missing opens on a free one, or stays closed and says so', async () => {
  await act(async () => held().setDisplayAssignments({ Hall: 8 }))
  await report('other', true, { displayId: 2 })
  await press('Hall: Project')
  expect(sent).toEqual([['open', 'Hall', 3]])
  await report('other', true, { displayId: 3 })
  await act(async () => held().setDisplayAssignments({ Hall: 8, [DEFAULT_OUTPUT]: 2 }))
  await press('Hall: Project')
  expect(sent).toHaveLength(1)
  expect(document.body.textContent).toContain('No display')
})

test('every open window is listed and can be closed, also those that are no output’s', async () => {
  await report('__display_3', true, { displayId: 3 })
  await act(async () => useProjectorStore.getState().setProjectorOpen(true))
  await press('Display 3 (1920×1080): Close')
  await press('Projector window (F5): Close')
  expect(sent).toEqual([['close', '__display_3'], ['close']])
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
