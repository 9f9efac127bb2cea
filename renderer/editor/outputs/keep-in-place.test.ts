import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { DisplayInfo } from '../../../bridge/records'
import { notice, openProgram, output } from '../../program/samples.fixture'
import { keepOutputsInPlace } from './keep-in-place'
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
  connect(1, 2, 3)
  await vi.runAllTimersAsync()
  expect(openOn.mock.calls.at(-1)).toEqual(['Hall', 2])
})
