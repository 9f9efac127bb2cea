/*
 * Checks which output ends up on which display after windows are opened, moved or made to give
 * way. A map plays the part of the main process: the stubbed bridge calls change it and report
 * back through `updateInstanceStatus`, so the store hears of it. Each case sets up displays,
 * profiles or assignments, acts, lets the fake timers run out and compares the whole map with what
 * is expected, so a window left over fails it too.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openProgram, output, song } from '../../program/samples.fixture'
import { useProgramStore } from '../../program/store'
import { DEFAULT_TELEPROMPTER_CONFIG } from '../../program/style'
import { useProjectorStore } from './projector-store'
import { closeAll, moveOutput, openAllAssigned, openAllInstead } from './use-projector'

/** The windows as the main process has them: on which display each output is. */
const windows = new Map<string, number>()
const { updateInstanceStatus, setProjectorOpen } = useProjectorStore.getState()
/**
 * Nothing is awaited inside, so the window is gone before the call returns. `displayTaken` tells a
 * window that was covered from one that was closed.
 */
const closes = async (profileId: string, displayTaken?: boolean) => {
  windows.delete(profileId)
  updateInstanceStatus({ profileId, isOpen: false, displayTaken })
}
vi.stubGlobal('church', {
  getDisplays: async () => useProjectorStore.getState().availableDisplays,
  openProjectorOnDisplay: async (profileId: string, displayId: number) => {
    // One display holds one window: whoever is there is closed first, marked as covered. Deleting
    // from a map while looping over it is allowed; the loop goes on with what is left.
    for (const [other, place] of windows) if (place === displayId) closes(other, true)
    windows.set(profileId, displayId)
    updateInstanceStatus({ profileId, isOpen: true, displayId })
  },
  closeProjectorInstance: closes,
  closeProjector: async () => {},
  projectSlide: async () => {},
  projectSlideTo: async () => {},
})
vi.stubGlobal('openOutputs', {
  // The single window goes only if all the given outputs have theirs; otherwise the answer is
  // false and the map stays as it was.
  replaceProjector: async (ids: string[]) => ids.every((id) => windows.has(id)) && windows.delete('F5'),
})

/**
 * Replaces all assignments at once, which is why `moves` spreads the old ones in.
 */
const assign = (displayAssignments: Record<string, number>) =>
  useProgramStore.setState({ displayAssignments })
/** The operator chooses another display in the list of outputs. */
const moves = async (id: string, displayId: number) => {
  assign({ ...useProgramStore.getState().displayAssignments, [id]: displayId })
  // A closed output gets only its assignment, no window.
  if (windows.has(id)) await moveOutput(id, displayId)
}

const bounds = { x: 0, y: 0, width: 1920, height: 1080 }
const setDisplays = (ids: readonly number[]) =>
  useProjectorStore.setState({
    availableDisplays: ids.map((id) => ({ id, bounds, isOperators: false }) as never),
  })
const singers = output('singers', { teleprompterConfig: { ...DEFAULT_TELEPROMPTER_CONFIG, enabled: true } })

beforeEach(() => {
  vi.useFakeTimers()
  windows.clear()
  // The reset has to come before `setDisplays`, or it would wipe the displays again. `true`
  // replaces the state and doesn't merge into it.
  useProjectorStore.setState(useProjectorStore.getInitialState(), true)
  setDisplays([1, 2])
  openProgram({ program: [song('a', ['one'])], profiles: [output('hall'), output('stage')] })
})
afterEach(async () => {
  await closeAll()
  vi.useRealTimers()
})

test.each<[string, () => Promise<void>, Record<string, number>]>([
  [
    'one whose own display isn’t there, over the single window that stands in for it',
    async () => {
      setDisplays([2])
      windows.set('F5', 2)
      setProjectorOpen(true, false, 2)
      // Display 9 isn't in the list, so the hall has to make do with 2, where the single window
      // stands.
      assign({ hall: 9 })
      await openAllAssigned()
    },
    { hall: 2 },
  ],
  [
    'the hall’s on another computer, where the last programme had the built-in one',
    async () => {
      setDisplays([2])
      updateInstanceStatus({ profileId: '__default__', isOpen: true, displayId: 2 })
      await closes('__default__')
      assign({ hall: 9 })
      await openAllAssigned()
    },
    { hall: 2 },
  ],
  [
    'the hall’s, where the singers’ stands before it in the list and there is only one',
    async () => {
      setDisplays([2])
      useProgramStore.setState({ profiles: [singers, output('hall')] })
      assign({ singers: 8, hall: 9 })
      await openAllAssigned()
    },
    { hall: 2 },
  ],
  [
    'the hall’s, where the singers’ is on the same display, also after a second press',
    async () => {
      useProgramStore.setState({ profiles: [output('hall'), singers] })
      assign({ __default__: 2, hall: 2, singers: 2 })
      await openAllAssigned()
      await openAllAssigned()
    },
    { hall: 2 },
  ],
  [
    'the single window, where only the singers’ display is missing',
    async () => {
      setDisplays([2])
      windows.set('F5', 2)
      setProjectorOpen(true, false, 2)
      useProgramStore.setState({ profiles: [singers] })
      assign({ singers: 8 })
      await openAllInstead()
    },
    { F5: 2 },
  ],
  [
    'one that had to make room, and has the display again',
    async () => {
      assign({ hall: 1, stage: 2 })
      await openAllAssigned()
      await moves('hall', 2)
      await vi.runAllTimersAsync()
      await moves('hall', 1)
    },
    { hall: 1, stage: 2 },
  ],
  [
    'one that had to make room, and is meant for another display since',
    async () => {
      assign({ hall: 1, stage: 2 })
      await openAllAssigned()
      await moves('hall', 2)
      await vi.runAllTimersAsync()
      // The stage has lost its window to the hall, so this only notes display 1 for it. When the
      // hall goes back there, display 2 is free, but the stage isn't meant for it any more and
      // stays closed.
      await moves('stage', 1)
      await moves('hall', 1)
    },
    { hall: 1 },
  ],
  [
    'one that had to make room, in a programme that has none like it',
    async () => {
      assign({ hall: 1, stage: 2 })
      await openAllAssigned()
      await moves('hall', 2)
      await vi.runAllTimersAsync()
      // The stage is no longer in the programme, so there is nobody to bring back on display 2.
      useProgramStore.setState({ profiles: [output('hall')] })
      await moves('hall', 1)
    },
    { hall: 1 },
  ],
])('who is on the displays in the end: %s', async (_name, act, expected) => {
  await act()
  await vi.runAllTimersAsync()
  expect(Object.fromEntries(windows)).toEqual(expected)
})
