import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { DisplayInfo } from '../../../bridge/records'
import { DEFAULT_OUTPUT } from '../../../bridge/records/program'
import { notice, openProgram, output } from '../../program/samples.fixture'
import { useProgramStore } from '../../program/store'
import { keepOutputsInPlace } from './keep-in-place'
import { prepareWindow, resumeHall } from './on-air'
import { useProjectorStore } from './projector-store'

const openOn = vi.fn(async (_output: string, _displayId: number) => {})
vi.stubGlobal('church', {
  openProjectorOnDisplay: openOn,
  closeProjectorInstance: async () => {},
  projectSlideTo: async () => {},
})

const display = (id: number) =>
  ({ id, isOperators: id === 1, bounds: { width: 1920, height: 1080 } }) as DisplayInfo
const connect = (...ids: number[]) =>
  useProjectorStore.getState().setAvailableDisplays(ids.map((id) => display(id)))

let stop: () => void

beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  useProjectorStore.setState(useProjectorStore.getInitialState(), true)
  openProgram({ program: [notice('a')], profiles: [output('Hall')], displayAssignments: { Hall: 2 } })
  connect(1, 2, 3)
  stop = keepOutputsInPlace()
  connect(1)
  const isAway = { profileId: 'Hall', isOpen: false, displayDisconnected: true, displayId: 2 }
  useProjectorStore.getState().updateInstanceStatus(isAway)
})
afterEach(() => {
  stop()
  vi.useRealTimers()
})

test('monitors of one dock wake up one after another, and an output doesn’t try them all', async () => {
  connect(1, 3)
  await vi.advanceTimersByTimeAsync(1500)
  connect(1, 2, 3)
  // The window has its own display again.
  useProjectorStore.getState().updateInstanceStatus({ profileId: 'Hall', isOpen: true, displayId: 2 })
  await vi.runAllTimersAsync()
  expect(openOn).not.toHaveBeenCalled()
})

test('where an output’s own display stays away, another that comes stands in for it until it is back', async () => {
  connect(1, 3)
  await vi.runAllTimersAsync()
  expect(openOn.mock.calls).toEqual([['Hall', 3]])
  useProjectorStore.getState().updateInstanceStatus({ profileId: 'Hall', isOpen: true, displayId: 3 })
  connect(1, 3, 4)
  await vi.runAllTimersAsync()
  expect(openOn).toHaveBeenCalledOnce()
  connect(1, 2, 3, 4)
  await vi.runAllTimersAsync()
  expect(openOn.mock.calls.at(-1)).toEqual(['Hall', 2])
})

test.each<[string, Partial<ReturnType<typeof useProjectorStore.getState>>, string]>([
  ['a window', { isOpen: true, projectorPlace: 2 }, 'Hall'],
  [
    'phones alone while the window’s display is unplugged',
    { isOpen: true, isAway: true, projectorPlace: 2, phoneOutputs: ['Stage'] },
    'Stage',
  ],
  [
    'phones that go along with a window',
    { instances: { Hall: true }, phoneOutputs: [DEFAULT_OUTPUT] },
    'Hall',
  ],
  ['nobody but the operator', {}, 'Stage'],
])('the screens of a reading are those that are before people: %s', (_who, state, output) => {
  useProjectorStore.setState({ ...useProjectorStore.getInitialState(), ...state })
  useProgramStore.setState({ activeProfileId: 'Stage' })
  expect(useProgramStore.getState().seenOutputs).toEqual([output])
})

test('one display that comes stands in for one output alone', async () => {
  const profiles = [output('Hall'), output('Stage')]
  openProgram({ program: [notice('a')], profiles, displayAssignments: { Hall: 2, Stage: 3 } })
  const isAway = { profileId: 'Stage', isOpen: false, displayDisconnected: true, displayId: 3 }
  useProjectorStore.getState().updateInstanceStatus(isAway)
  connect(1, 4)
  await vi.runAllTimersAsync()
  expect(openOn.mock.calls).toEqual([['Hall', 4]])
})

test.each([true, false])(
  'a window on the display of another output stays what it is when only the editor’s page has crashed (%s)',
  async (hasCrashed) => {
    const rename = vi.fn(async (_names: Record<string, string>) => {})
    vi.stubGlobal('openOutputs', { rename })
    useProjectorStore.getState().updateInstanceStatus({ profileId: 'Hall', isOpen: true, displayId: 3 })
    const profiles = [output('Hall'), output('Stage')]
    openProgram({ program: [notice('a')], profiles, displayAssignments: { Hall: 2, Stage: 3 } })
    if (hasCrashed) resumeHall()
    await vi.runAllTimersAsync()
    expect(rename.mock.calls).toEqual(hasCrashed ? [] : [[{ Hall: 'Stage' }]])
  },
)

test('a window that is opened anew has nothing to do with the output that one of its name has been', async () => {
  const rename = vi.fn(async (_names: Record<string, string>) => {})
  vi.stubGlobal('openOutputs', { rename })
  const { updateInstanceStatus } = useProjectorStore.getState()
  const open = (profileId: string) => updateInstanceStatus({ profileId, isOpen: true, displayId: 1 })
  open('Hall')
  openProgram({ program: [notice('a')] })
  await vi.runAllTimersAsync()
  expect(rename.mock.calls).toEqual([[{ Hall: DEFAULT_OUTPUT }]])
  updateInstanceStatus({ profileId: 'Hall', isOpen: false })
  await prepareWindow(DEFAULT_OUTPUT)
  open(DEFAULT_OUTPUT)
  openProgram({ program: [notice('a')], profiles: [output('Hall')], displayAssignments: { Hall: 9 } })
  await vi.runAllTimersAsync()
  expect(rename).toHaveBeenCalledOnce()
})

test('outputs that are undone one right after the other leave their windows open', async () => {
  const { updateInstanceStatus } = useProjectorStore.getState()
  const windows = new Map<string, number>()
  const open = (profileId: string, displayId: number) => {
    windows.set(profileId, displayId)
    updateInstanceStatus({ profileId, isOpen: true, displayId })
  }
  const close = (profileId: string) => {
    windows.delete(profileId)
    updateInstanceStatus({ profileId, isOpen: false })
  }
  vi.stubGlobal('openOutputs', {
    // Of two windows with one name, the first is closed.
    rename: async (names: Record<string, string>) => {
      await new Promise((resolve) => setTimeout(resolve, 50))
      const renamed = Object.keys(names).flatMap((id) => {
        const displayId = windows.get(id)
        if (displayId !== undefined) close(id)
        return displayId === undefined ? [] : [[names[id], displayId] as const]
      })
      for (const [id, displayId] of renamed) open(id, displayId)
    },
  })
  const profiles = ['Hall', 'Stage', 'Foyer'].map((id) => output(id))
  openProgram({ program: [notice('a')], profiles, displayAssignments: { Hall: 2, Stage: 3, Foyer: 4 } })
  await vi.runAllTimersAsync()
  open('Hall', 2)
  open('Stage', 3)
  open('Foyer', 4)
  for (const left of [2, 1, 0]) {
    useProgramStore.setState({ profiles: profiles.slice(0, left) })
    await vi.advanceTimersByTimeAsync(20)
  }
  await vi.runAllTimersAsync()
  expect([...windows.values()].toSorted()).toEqual([2, 3, 4])
})
