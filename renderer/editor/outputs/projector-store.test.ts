/*
 * Checks the store that mirrors the projector windows and displays. Status messages are fed in one
 * after another, and the tests look at the warning that remains and the windows that count as
 * open. The last two tests stub `church` to see that reports reach the store and that a slow list
 * of displays doesn't overwrite newer news.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { ProjectorInstanceStatus } from '../../../bridge/records'
import { initProjectorListeners, lookForDisplays, useProjectorStore } from './projector-store'

/**
 * Taken before any test runs and put back whole, so warnings can't leak from one row into the
 * next.
 */
const initial = useProjectorStore.getState()
beforeEach(() => useProjectorStore.setState(initial, true))

type Status = Omit<ProjectorInstanceStatus, 'profileId'>

// The order of messages matters. After a crash, `isOpen: true` opens the window but leaves
// 'crashed' standing; after `displayTaken`, a plain `isOpen: false` ends the warning, while a lost
// display stays on show.
test.each<[string, Status[], string | undefined, boolean]>([
  [
    'an output that answers again',
    [
      { isOpen: true, unresponsive: true },
      { isOpen: true, unresponsive: false },
    ],
    undefined,
    true,
  ],
  [
    'an output that comes back after a crash',
    [{ isOpen: false, crashed: true }, { isOpen: true }],
    'crashed',
    true,
  ],
  [
    'a crash of an output that hung',
    [{ isOpen: false, crashed: true, unresponsive: true }],
    'crashed',
    false,
  ],
  [
    'an output whose display went',
    [{ isOpen: false, displayDisconnected: true, displayId: 7 }, { isOpen: false }],
    'displayDisconnected',
    false,
  ],
  [
    'an output that was covered, and is closed by now',
    [{ isOpen: false, displayTaken: true, displayId: 7 }, { isOpen: false }],
    undefined,
    false,
  ],
])('%s', (_name, statuses, warning, isOpen) => {
  for (const status of statuses)
    useProjectorStore.getState().updateInstanceStatus({ profileId: 'stage', ...status })
  const { instanceWarnings, clearInstanceWarning, getOpenInstances } = useProjectorStore.getState()
  // A warning that is over is null and one that never was is undefined; both count as none here.
  expect(instanceWarnings.stage ?? undefined).toBe(warning)
  expect(getOpenInstances()).toEqual(isOpen ? ['stage'] : [])

  clearInstanceWarning('stage')
  // Read from the store again, because `instanceWarnings` above is the object from before the
  // clearing.
  expect(useProjectorStore.getState().instanceWarnings.stage).toBeNull()
})

test('the store follows the main process', async () => {
  // Keeps the callbacks that the store registers, so that the test can play the main process and
  // call them itself.
  const listeners: Record<string, (payload: unknown) => void> = {}
  const subscribe = (name: string) => (listener: (payload: unknown) => void) => {
    listeners[name] = listener
  }
  vi.stubGlobal('church', {
    onProjectorInstanceStatus: subscribe('instance'),
    onDisplayChanged: subscribe('displays'),
    getDisplays: async () => [{ id: 1 }],
  })
  initProjectorListeners()
  // The first list comes from a promise that `initProjectorListeners` doesn't hand out, so the
  // test has to poll for it.
  await vi.waitFor(() => expect(useProjectorStore.getState().availableDisplays).toEqual([{ id: 1 }]))
  expect(useProjectorStore.getState().isAnyOpen()).toBe(false)

  listeners.displays([{ id: 1 }, { id: 2 }])
  listeners.instance({ profileId: 'stage', isOpen: true })
  expect(useProjectorStore.getState().availableDisplays).toHaveLength(2)
  expect(useProjectorStore.getState().isAnyOpen()).toBe(true)
})

test('a cable that is plugged in while the displays are listed isn’t forgotten', async () => {
  // A placeholder until `getDisplays` is called; the promise then puts its own `resolve` here, and
  // the test decides when the answer comes.
  let answer = (_displays: object[]) => {}
  vi.stubGlobal('church', { getDisplays: () => new Promise((resolve) => (answer = resolve)) })
  const look = lookForDisplays()
  const news = [{ id: 1 }, { id: 2 }] as never
  // Has to happen between the question and the answer. The store now holds another array than at
  // the start of the look, so the late list with one display is dropped.
  useProjectorStore.getState().setAvailableDisplays(news)
  answer([{ id: 1 }])
  await look
  expect(useProjectorStore.getState().availableDisplays).toBe(news)
})
