// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ProjectorInstanceStatus } from '../../../bridge/records'
import { DEFAULT_OUTPUT } from '../../../bridge/records/program'
import { held, notice, openProgram, output } from '../../program/samples.fixture'
import { button, closeEditor, press, show } from '../../ui/form.fixture'
import { useProjectorStore } from '../outputs/projector-store'
import { ProjectionControls } from './ProjectionControls'

/**
 * Calls in the order in which they came, each as its name followed by its arguments.
 */
const sent: unknown[][] = []
const record =
  (name: string) =>
  async (...args: unknown[]) => {
    sent.push([name, ...args])
  }
const display = (id: number, isOperators = false) => ({
  id,
  isOperators,
  label: `Display ${id}`,
  bounds: { width: 1920, height: 1080 },
})
/**
 * By default there is only the operator's own display. A test that needs more queues an answer for
 * one call, after which this one applies again.
 */
const getDisplays = vi.fn(async () => [display(1, true)])
vi.stubGlobal('church', {
  onEscape: () => {},
  getDisplays,
  openProjectorWithOptions: record('open'),
  openProjectorOnDisplay: record('open on'),
  // Pages that are sent to the screen are not recorded, so the delayed first page can't disturb
  // the expected calls.
  projectSlide: async () => {},
  projectSlideTo: async () => {},
})
vi.stubGlobal('openOutputs', {
  openAll: record('open all'),
  closeAll: record('close all'),
  putOnDisplay: record('put on'),
})

/** The main process tells of an output. */
const report = (profileId: string, status: Omit<ProjectorInstanceStatus, 'profileId'>) =>
  act(async () => useProjectorStore.getState().updateInstanceStatus({ profileId, ...status }))

beforeEach(async () => {
  // Emptied in place, because the recorders hold on to this very array.
  sent.length = 0
  // "true" replaces the whole state instead of merging, so no output reported in one test is left
  // for the next.
  useProjectorStore.setState(useProjectorStore.getInitialState(), true)
  openProgram({ program: [notice('a')] })
  await show(<ProjectionControls />)
})
afterEach(closeEditor)

test('alone, the computer shows the first item on its own screen, once there is one', async () => {
  openProgram({ program: [] })
  await press('Project')
  expect(document.body.textContent).toContain('Program is empty')
  openProgram({ program: [notice('a')], currentIndex: -1 })
  await press('Project')
  // The single entry also proves that the first press, with an empty programme, opened nothing.
  // The index has gone from -1 to 0, so there is an item to show.
  expect([sent, held().currentIndex]).toEqual([[['open', { fullscreenOnPrimary: true }]], 0])
})

// The detail of a click event counts the clicks in a row, so the second half of a double click
// arrives with 2.
test('a double click on the button opens the one projector, and leaves it open', async () => {
  getDisplays.mockResolvedValueOnce([display(1, true), display(2)])
  const click = (detail: number) =>
    act(async () =>
      button(detail === 1 ? 'Project' : 'Projecting')!.dispatchEvent(
        new MouseEvent('click', { bubbles: true, detail }),
      ),
    )
  await click(1)
  await act(async () =>
    button('Project')?.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 2 })),
  )
  expect(sent).toEqual([['open', { fullscreenOnPrimary: true }]])
  await report(DEFAULT_OUTPUT, { isOpen: true, displayId: 2 })
  await press('Projecting')
  // A later single press does close, so only the second half of a double click is ignored.
  expect(sent.at(-1)).toEqual(['close all'])
})

test('with several projectors the operator chooses, in the order of the ticks', async () => {
  getDisplays.mockResolvedValueOnce([display(1, true), display(2), display(3)])
  await press('Project')
  const ticks = [...document.querySelectorAll<HTMLInputElement>('[type="checkbox"]')]
  // The operator's own comes last.
  expect(ticks.map(({ checked }) => checked)).toEqual([true, true, false])
  // The ticks stand for displays 2, 3 and 1. Unticking 2 leaves [3], and ticking it again gives
  // [3, 2], so display 3 is opened first.
  await act(async () => ticks[0].click())
  await act(async () => ticks[0].click())
  await act(async () => document.querySelector<HTMLElement>('.ant-modal-footer .ant-btn-primary')!.click())
  expect(sent).toEqual([
    ['open on', '__display_3', 3],
    ['open on', '__display_2', 2],
  ])
})

test('a single one that is chosen is the hall’s, also for the next F5', async () => {
  getDisplays.mockResolvedValueOnce([display(1, true), display(2), display(3)])
  await press('Project')
  await act(async () => document.querySelector<HTMLInputElement>('[type="checkbox"]')!.click())
  await act(async () => document.querySelector<HTMLElement>('.ant-modal-footer .ant-btn-primary')!.click())
  // One remaining display goes through the ordinary opening with its id, not through the call for
  // separately named windows that several displays use.
  expect(sent).toEqual([['open', { displayId: 3 }]])
})

// The default output is open while Hall, which belongs to the programme, is not; that is the
// situation in which the offer appears.
test('where the programme has outputs of its own, F5’s one window is followed by an offer to open them', async () => {
  openProgram({ program: [notice('a')], profiles: [output('Hall')] })
  await report('Hall', { isOpen: false, displayId: 3 })
  await report(DEFAULT_OUTPUT, { isOpen: true, displayId: 2 })
  await press('Open All Projectors')
  expect(sent).toEqual([['open all']])
})

// Of the three displays, 1 is the operator's and 2 is taken by Stage, so only 3 may be offered for
// Hall.
test('an output whose display isn’t connected is spoken of, and goes to a free one with a click', async () => {
  openProgram({ program: [notice('a')], profiles: [output('Hall'), output('Stage')] })
  const there = [display(1, true), display(2), display(3)] as never
  await act(async () => useProjectorStore.getState().setAvailableDisplays(there))
  await report('Stage', { isOpen: true, displayId: 2 })
  await report('Hall', { isOpen: false, displayDisconnected: true, displayId: 9 })
  expect(document.body.textContent).toContain('The display of "Hall" is not connected')
  expect([button('Display 1 (1920×1080)'), button('Display 2 (1920×1080)')]).toEqual([undefined, undefined])
  await press('Display 3 (1920×1080)')
  // The click both moves the window and records the assignment in the programme.
  expect([sent, held().displayAssignments]).toEqual([[['put on', 'Hall', 3]], { Hall: 3 }])
})

// Neither window is open, yet the button counts as pressed in both cases: a missing display
// changes the caption, while a crashed window keeps that of a running projection.
test.each([
  [{ displayDisconnected: true, displayId: 2 }, 'Disconnected'],
  [{ crashed: true }, 'Projecting'],
])('whoever waits for a window that returns reads what it lacks: %o', async (trouble, caption) => {
  await report('Hall', { isOpen: false, ...trouble })
  expect(document.querySelector('[aria-pressed]')?.textContent).toBe(caption)
})
