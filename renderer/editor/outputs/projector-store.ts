import { create } from 'zustand'
import type { DisplayInfo, ProjectorInstanceStatus } from '../../../bridge/records'
import { projectorAPI } from '../../system/projector'

/** What is wrong with the window of one output. `displayTaken`: another one covers it. */
export type InstanceWarning = 'crashed' | 'unresponsive' | 'displayDisconnected' | 'displayTaken'

interface ProjectorState {
  /** whether the outputs follow every edit of the item they show */
  readonly syncEnabled: boolean
  /** whether phones can connect */
  readonly syncRunning: boolean
  /** the outputs that phones follow */
  readonly phoneOutputs: readonly string[]
  /** by profile id: what the main process has last told of it, with its display */
  readonly statuses: Readonly<Record<string, ProjectorInstanceStatus>>
  readonly instanceWarnings: Readonly<Record<string, InstanceWarning | null>>
  readonly availableDisplays: readonly DisplayInfo[]
  /** how often somebody has wanted to show a place that isn't filled yet */
  readonly emptyTries: number
}

interface ProjectorActions {
  setSyncEnabled(enabled: boolean): void
  setSyncRunning(running: boolean, phoneOutputs?: readonly string[]): void
  setAvailableDisplays(displays: readonly DisplayInfo[]): void
  updateInstanceStatus(status: ProjectorInstanceStatus): void
  clearInstanceWarning(outputId: string): void
  /** The chosen place has nothing to show yet. */
  reportEmpty(): void
  isAnyOpen(): boolean
  /** the profile ids of all open windows */
  getOpenInstances(): string[]
}

/** The projector windows as the main process reports them. */
export const useProjectorStore = create<ProjectorState & ProjectorActions>()((set, get) => ({
  syncEnabled: false,
  syncRunning: false,
  phoneOutputs: [],
  statuses: {},
  instanceWarnings: {},
  availableDisplays: [],
  emptyTries: 0,

  setSyncEnabled: (syncEnabled) => set({ syncEnabled }),
  setSyncRunning: (syncRunning, phoneOutputs = []) => set({ syncRunning, phoneOutputs }),
  setAvailableDisplays: (availableDisplays) => set({ availableDisplays }),

  updateInstanceStatus: (status) =>
    set(({ statuses, instanceWarnings }) => ({
      statuses: { ...statuses, [status.profileId]: status },
      instanceWarnings: {
        ...instanceWarnings,
        [status.profileId]: warningAfter(status, instanceWarnings[status.profileId] ?? null),
      },
    })),
  clearInstanceWarning: (outputId) =>
    set(({ instanceWarnings }) => ({ instanceWarnings: { ...instanceWarnings, [outputId]: null } })),
  reportEmpty: () => set(({ emptyTries }) => ({ emptyTries: emptyTries + 1 })),

  isAnyOpen: () => get().getOpenInstances().length > 0,
  getOpenInstances: () =>
    Object.values(get().statuses).flatMap(({ profileId, isOpen }) => (isOpen ? profileId : [])),
}))

/** It is away after a crash or without its display, and comes back by itself. */
export const willReturn = ({ isOpen, crashed, displayDisconnected }: ProjectorInstanceStatus) =>
  !isOpen && Boolean(crashed || displayDisconnected)

/**
 * A crash stays on show until the operator opens that output again, or it would pass unseen when the window comes back
 * by itself. A window that answers again, or has its display again, needs no warning.
 */
function warningAfter(
  { isOpen, crashed, unresponsive, displayDisconnected, displayTaken }: ProjectorInstanceStatus,
  current: InstanceWarning | null,
): InstanceWarning | null {
  if (crashed) return 'crashed'
  if (unresponsive) return 'unresponsive'
  if (displayDisconnected) return 'displayDisconnected'
  if (displayTaken) return 'displayTaken'
  // One that is closed covers nothing, and nothing covers it.
  const isOver = isOpen ? current !== 'crashed' : current === 'unresponsive' || current === 'displayTaken'
  return isOver ? null : current
}

/** Follows the projector windows and the displays for as long as the page lives. */
export function initProjectorListeners(): void {
  const { updateInstanceStatus, setAvailableDisplays } = useProjectorStore.getState()
  projectorAPI.onInstanceStatus(updateInstanceStatus)
  projectorAPI.onDisplayChanged(setAvailableDisplays)
  void lookForDisplays()
}

/** What the system tells of itself meanwhile is newer than the answer. */
export async function lookForDisplays(): Promise<void> {
  const { availableDisplays, setAvailableDisplays } = useProjectorStore.getState()
  try {
    const found = await projectorAPI.getDisplays()
    if (useProjectorStore.getState().availableDisplays === availableDisplays) setAvailableDisplays(found)
  } catch (error) {
    console.error('The displays could not be listed', error)
  }
}
