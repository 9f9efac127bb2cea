/*
 * Runs keepOutputsInPlace on the real stores, with the main process replaced by a mock that takes
 * the plan. The first test checks that a burst of programme changes is told once, as it stands at
 * the end; the others check which outputs count as seen, from windows, phones or the operator's
 * choice. Subscriptions begin before each test and are stopped after it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { DEFAULT_OUTPUT } from '../../../bridge/records/program'
import type { OutputPlan } from '../../../bridge/seats'
import { notice, openProgram, output } from '../../program/samples.fixture'
import { useProgramStore } from '../../program/store'
import { DEFAULT_TELEPROMPTER_CONFIG } from '../../program/style'
import { keepOutputsInPlace } from './keep-in-place'
import { useProjectorStore } from './projector-store'
import { openWindows } from './windows.fixture'

const takePlan = vi.fn(async (_plan: OutputPlan) => {})
vi.stubGlobal('openOutputs', { takePlan })
const onHalls = { profileId: DEFAULT_OUTPUT, isOpen: true, displayId: 2, look: 'Hall' }

let stop: () => void

beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  useProjectorStore.setState(useProjectorStore.getInitialState(), true)
  openProgram({ program: [notice('a')], profiles: [output('Hall')], displayAssignments: { Hall: 2 } })
  // Begun after the programme is opened, so that opening it sets no timer and sends no plan.
  stop = keepOutputsInPlace()
})
afterEach(() => {
  stop()
  vi.useRealTimers()
})

test('the main process knows the outputs of the programme and their displays, once it has come with all its parts', async () => {
  const teleprompterConfig = { ...DEFAULT_TELEPROMPTER_CONFIG, enabled: true }
  openProgram({ program: [notice('a')], mark: 'next' })
  // Each of the three changes restarts the zero timer, so one plan goes out with the last state of
  // all.
  useProgramStore.setState({ profiles: [output('Singers', { teleprompterConfig })] })
  useProgramStore.setState({ displayAssignments: { Singers: 3 } })
  await vi.runAllTimersAsync()
  const outputs = [
    { id: DEFAULT_OUTPUT, isForSingers: false },
    { id: 'Singers', isForSingers: true },
  ]
  expect(takePlan.mock.calls).toEqual([[{ mark: 'next', outputs, named: { Singers: 3 } }]])
  // Mark, profiles and assignments stay the same objects, so followProgram returns early.
  useProgramStore.getState().setCurrentIndex(0)
  await vi.runAllTimersAsync()
  expect(takePlan).toHaveBeenCalledOnce()
})

test.each<[string, Partial<ReturnType<typeof useProjectorStore.getState>>, string]>([
  ['a window', { statuses: { [DEFAULT_OUTPUT]: onHalls } }, 'Hall'],
  [
    'phones alone while the window’s display is unplugged',
    { statuses: { [DEFAULT_OUTPUT]: { ...onHalls, isOpen: false } }, phoneOutputs: ['Stage'] },
    'Stage',
  ],
  ['phones that go along with a window', { ...openWindows('Hall'), phoneOutputs: [DEFAULT_OUTPUT] }, 'Hall'],
  ['nobody but the operator', {}, 'Stage'],
])('the screens of a reading are those that are before people: %s', (_who, state, output) => {
  useProjectorStore.setState({ ...useProjectorStore.getInitialState(), ...state })
  // A change of the active output makes tellWhoWatches count again.
  useProgramStore.setState({ activeProfileId: 'Stage' })
  expect(useProgramStore.getState().seenOutputs).toEqual([output])
})
