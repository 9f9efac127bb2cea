// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { held, notice, openProgram, output } from '../../program/samples.fixture'
import { button, closeEditor, press, show } from '../../ui/form.fixture'
import { useProjectorStore } from '../outputs/projector-store'
import { ProjectionControls } from './ProjectionControls'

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
const getDisplays = vi.fn(async () => [display(1, true)])
vi.stubGlobal('church', {
  onEscape: () => {},
  getDisplays,
  openProjectorWithOptions: record('open'),
  openProjectorOnDisplay: record('open on'),
  closeProjector: record('close'),
  projectSlide: async () => {},
  projectSlideTo: async () => {},
})

beforeEach(async () => {
  sent.length = 0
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
  expect([sent, held().currentIndex]).toEqual([[['open', { fullscreenOnPrimary: true }]], 0])
})

test('a double click on the button opens the one projector, and leaves it open', async () => {
  getDisplays.mockResolvedValueOnce([display(1, true), display(2)])
  const click = (detail: number) =>
    act(async () =>
      button(detail === 1 ? 'Project' : 'Projecting')!.dispatchEvent(
        new MouseEvent('click', { bubbles: true, detail }),
      ),
    )
  await click(1)
  await click(2)
  expect(sent).toEqual([['open', { displayId: 2 }]])
  await press('Projecting')
  expect(sent.at(-1)).toEqual(['close'])
})

test('with several projectors the operator chooses, in the order of the ticks', async () => {
  getDisplays.mockResolvedValueOnce([display(1, true), display(2), display(3)])
  await press('Project')
  const ticks = [...document.querySelectorAll<HTMLInputElement>('[type="checkbox"]')]
  // The operator's own comes last.
  expect(ticks.map(({ checked }) => checked)).toEqual([true, true, false])
  await act(async () => ticks[0].click())
  await act(async () => ticks[0].click())
  await act(async () => document.querySelector<HTMLElement>('.ant-modal-footer .ant-btn-primary')!.click())
  expect(sent).toEqual([
    ['open on', '__display_3', 3],
    ['open on', '__display_2', 2],
  ])
})

test('where the programme has outputs of its own, F5’s one window is followed by an offer to open them', async () => {
  getDisplays.mockResolvedValueOnce([display(1, true), display(2), display(3)])
  openProgram({ program: [notice('a')], profiles: [output('Hall')], displayAssignments: { Hall: 3 } })
  await act(async () => useProjectorStore.getState().setProjectorOpen(true, false, 2))
  await press('Open All Projectors')
  expect(sent).toEqual([['open on', 'Hall', 3]])
})

test.each([
  ['the one projector', { isOpen: true }, 1],
  [
    'an output',
    { instanceWarnings: { Hall: { type: 'displayDisconnected', displayId: 2, timestamp: 0 } } },
    1,
  ],
  ['nobody', {}, 0],
] as const)('an unplugged display that %s has used is spoken of', async (_user, state, notices) => {
  const show = (...ids: number[]) =>
    act(async () => useProjectorStore.getState().setAvailableDisplays(ids.map((id) => display(id) as never)))
  await show(1, 2)
  await act(async () => useProjectorStore.setState(state))
  await show(1)
  await show(1, 2)
  expect(document.body.textContent?.split('Display disconnected')).toHaveLength(notices + 1)
})

test('an output without its display isn’t called seen after the attempt to open it elsewhere', async () => {
  const { updateInstanceStatus, reportNoDisplay } = useProjectorStore.getState()
  await act(async () => {
    updateInstanceStatus({ profileId: 'Hall', isOpen: false, displayDisconnected: true, displayId: 2 })
    reportNoDisplay('Hall')
  })
  expect(document.querySelector('[aria-pressed]')?.textContent).toBe('Disconnected')
})
