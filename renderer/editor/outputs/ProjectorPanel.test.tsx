// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { DEFAULT_OUTPUT } from '../../../bridge/records/program'
import { notice, openProgram, output } from '../../program/samples.fixture'
import { button, closeEditor, press, show } from '../../ui/form.fixture'
import { ProjectorPanel } from './ProjectorPanel'
import { useProjectorStore } from './projector-store'

/**
 * Each call as one flat row, the name first and then its arguments, in the order the calls were
 * made. An expected value therefore checks order and arguments together.
 */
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
  // These two answer without being recorded, so they never show up in the lists the tests compare.
  projectSlide: async () => {},
  projectSlideTo: async () => {},
})
vi.stubGlobal('openOutputs', {
  openAll: record('open all'),
  closeAll: record('close all'),
  putOnDisplay: record('put on'),
})

const onClose = vi.fn()
/**
 * Puts a status into the store by hand. The stubs only record what was asked for, so a window
 * counts as open or closed only once a test reports it.
 */
const report = (profileId: string, isOpen: boolean, trouble: object = {}) =>
  act(async () => useProjectorStore.getState().updateInstanceStatus({ profileId, isOpen, ...trouble }))

beforeEach(async () => {
  // Emptied in place, because record keeps writing to this same array.
  sent.length = 0
  // The store outlives a test. With true the state is replaced rather than merged, so statuses and
  // crash warnings of the test before are gone.
  useProjectorStore.setState(useProjectorStore.getInitialState(), true)
  openProgram({ program: [notice('a')], profiles: [output('Hall')] })
  await show(<ProjectorPanel onClose={onClose} />)
})
afterEach(closeEditor)

test('only outputs with a display can be opened, on the one where they belong', async () => {
  // Without a status there is no display, so there is nothing to open, neither singly nor
  // together.
  expect([button('Hall: Project'), button('Open All Projectors')]).toEqual([undefined, undefined])

  await report('Hall', false, { displayId: 2 })
  await report(DEFAULT_OUTPUT, false, { displayId: 3 })
  await press('Hall: Project')
  await press('Default: Project')
  await press('Open All Projectors')
  expect(sent).toEqual([['open', 'Hall', 2], ['open', DEFAULT_OUTPUT, 3], ['open all']])

  await report('Hall', true, { displayId: 2 })
  // Display 2 is taken by Hall, so the default output does not count as waiting to be opened and
  // the button for all disappears.
  await report(DEFAULT_OUTPUT, false, { displayId: 2, displayTaken: true })
  expect([button('Close All Projectors'), button('Open All Projectors')]).toEqual([
    expect.anything(),
    undefined,
  ])
  await press('Hall: Close')
  // This status names no display, and the earlier display 2 is not kept: with neither a window nor
  // a display the row has no button.
  await report('Hall', false)
  expect([button('Hall: Close'), button('Hall: Project')]).toEqual([undefined, undefined])
})

test('the cross closes the panel and no projection; that takes a button with words', async () => {
  await report('Hall', true, { displayId: 2 })
  await press('Close')
  expect([onClose.mock.calls.length, sent]).toEqual([1, []])
  // Searched by its visible text and not by its label, since the button has to carry the words
  // themselves.
  const all = [...document.querySelectorAll('button')].find(
    (found) => found.textContent === 'Close All Projectors',
  )
  await act(async () => all?.click())
  expect(sent).toEqual([['close all']])
})

test('every open window is listed and can be closed, also one that is no output’s', async () => {
  // This id is among neither the profiles nor the default, yet it gets a row, named after the
  // display it is on.
  await report('__display_3', true, { displayId: 3 })
  await report(DEFAULT_OUTPUT, true, { displayId: 2 })
  await press('Display 3 (1920×1080): Close')
  await press('Default: Close')
  expect(sent).toEqual([
    ['close', '__display_3'],
    ['close', DEFAULT_OUTPUT],
  ])
})

test('a crash stays on show until the output is opened again', async () => {
  await report('Hall', true, { crashed: true })
  // A later status without trouble does not take the warning away, and neither does closing. Only
  // the press on Project further down clears it.
  await report('Hall', true, { displayId: 2 })
  expect(document.body.textContent).toContain('Crashed')
  await press('Hall: Close')
  await report('Hall', false, { displayId: 2 })
  expect(document.body.textContent).toContain('Crashed')
  await press('Hall: Project')
  expect(document.body.textContent).not.toContain('Crashed')
})
