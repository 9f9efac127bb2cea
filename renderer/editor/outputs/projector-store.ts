import { create } from 'zustand'
import type { DisplayInfo, ProjectionData, ProjectorInstanceStatus } from '../../../bridge/records'
import { without } from '../../program/plain-data'
import { projectorAPI } from '../../system/projector'
import { syncClientAPI } from '../../system/sync-client'

/** What is wrong with the window of one output. */
export interface InstanceWarning {
  /**
   * `noDisplay`: it was to be opened, but its display isn't there, and no other is free. `displayTaken`: it was closed,
   * since another output was put in its place.
   */
  readonly type: 'crashed' | 'unresponsive' | 'displayDisconnected' | 'noDisplay' | 'displayTaken'
  /** the display that went away */
  readonly displayId?: number
  /** milliseconds since 1970 */
  readonly timestamp: number
}

interface ProjectorState {
  /** the single projector window */
  readonly isOpen: boolean
  /** its display is unplugged: nobody sees it until there is another */
  readonly isAway: boolean
  /** the display that it fills; a window in a frame fills none */
  readonly projectorPlace?: number
  /** what was last shown in it */
  readonly currentSlide: ProjectionData | null
  /** whether the outputs follow every edit of the item they show */
  readonly syncEnabled: boolean
  /** whether phones can connect */
  readonly syncRunning: boolean
  /** the outputs that phones follow */
  readonly phoneOutputs: readonly string[]
  /** by profile id; a closed window stays listed with false */
  readonly instances: Readonly<Record<string, boolean>>
  /** by profile id: true while a window is away after a crash or without its display, and will return by itself */
  readonly recovering: Readonly<Record<string, boolean>>
  /** profile id to the display that its window fills, or waits for */
  readonly places: Readonly<Record<string, number>>
  readonly instanceWarnings: Readonly<Record<string, InstanceWarning | null>>
  readonly availableDisplays: readonly DisplayInfo[]
  /** how often somebody has wanted to show a place that isn't filled yet */
  readonly emptyTries: number
}

interface ProjectorActions {
  setProjectorOpen(isOpen: boolean, isAway?: boolean, displayId?: number): void
  showSlide(slide: ProjectionData): void
  clearSlide(): void
  setSyncEnabled(enabled: boolean): void
  setSyncRunning(running: boolean, phoneOutputs?: readonly string[]): void
  setAvailableDisplays(displays: readonly DisplayInfo[]): void
  setInstanceOpen(profileId: string, isOpen: boolean): void
  updateInstanceStatus(status: ProjectorInstanceStatus): void
  clearInstanceWarning(profileId: string): void
  /** The operator doesn't want the output on the display that it was on. */
  forgetPlace(profileId: string): void
  /** An output stays closed, since there is no display for it. */
  reportNoDisplay(profileId: string): void
  /** The chosen place has nothing to show yet. */
  reportEmpty(): void
  isAnyOpen(): boolean
  /** the profile ids of all open windows, in the order in which they were first opened */
  getOpenInstances(): string[]
}

/** The projector windows as the main process reports them. */
export const useProjectorStore = create<ProjectorState & ProjectorActions>()((set, get) => ({
  isOpen: false,
  isAway: false,
  currentSlide: null,
  syncEnabled: false,
  syncRunning: false,
  phoneOutputs: [],
  instances: {},
  recovering: {},
  places: {},
  instanceWarnings: {},
  availableDisplays: [],
  emptyTries: 0,

  setProjectorOpen: (isOpen, isAway = false, displayId) =>
    set({ isOpen, isAway: isOpen && isAway, projectorPlace: displayId }),
  showSlide: (slide) => {
    set({ currentSlide: slide })
    showOnPhones(slide)
  },
  clearSlide: () => {
    set({ currentSlide: null })
    showOnPhones(null)
  },
  setSyncEnabled: (syncEnabled) => set({ syncEnabled }),
  setSyncRunning: (syncRunning, phoneOutputs = []) => set({ syncRunning, phoneOutputs }),
  setAvailableDisplays: (availableDisplays) => set({ availableDisplays }),

  setInstanceOpen: (profileId, isOpen) =>
    set(({ instances }) => ({ instances: { ...instances, [profileId]: isOpen } })),
  updateInstanceStatus: (status) =>
    set(({ instances, recovering, places, instanceWarnings }) => ({
      instances: { ...instances, [status.profileId]: status.isOpen },
      recovering: { ...recovering, [status.profileId]: willReturn(status) },
      places: status.displayId === undefined ? places : { ...places, [status.profileId]: status.displayId },
      instanceWarnings: {
        ...instanceWarnings,
        [status.profileId]: warningAfter(status, instanceWarnings[status.profileId] ?? null),
      },
    })),
  clearInstanceWarning: (profileId) =>
    set(({ instanceWarnings }) => ({ instanceWarnings: { ...instanceWarnings, [profileId]: null } })),
  forgetPlace: (profileId) => set(({ places }) => ({ places: without(places, profileId) })),
  reportNoDisplay: (profileId) =>
    set(({ instanceWarnings }) => ({
      instanceWarnings: { ...instanceWarnings, [profileId]: { type: 'noDisplay', timestamp: Date.now() } },
    })),
  reportEmpty: () => set(({ emptyTries }) => ({ emptyTries: emptyTries + 1 })),

  isAnyOpen: () => get().isOpen || get().getOpenInstances().length > 0,
  getOpenInstances: () => {
    const { instances } = get()
    return Object.keys(instances).filter((profileId) => instances[profileId])
  },
}))

const willReturn = ({ isOpen, crashed, displayDisconnected }: ProjectorInstanceStatus) =>
  !isOpen && Boolean(crashed || displayDisconnected)

/**
 * A crash stays on show until the operator opens that output again, or it would pass unseen when the window comes back
 * by itself. A window that answers again, or has its display again, needs no warning.
 */
function warningAfter(
  { isOpen, crashed, unresponsive, displayDisconnected, displayTaken, displayId }: ProjectorInstanceStatus,
  current: InstanceWarning | null,
): InstanceWarning | null {
  const timestamp = Date.now()
  if (crashed) return { type: 'crashed', timestamp }
  if (unresponsive) return { type: 'unresponsive', timestamp }
  if (displayDisconnected) return { type: 'displayDisconnected', displayId, timestamp }
  if (displayTaken) return { type: 'displayTaken', timestamp }
  const isOver = isOpen ? current?.type !== 'crashed' : current?.type === 'unresponsive'
  return isOver ? null : current
}

async function showOnPhones(slide: ProjectionData | null): Promise<void> {
  try {
    await syncClientAPI.updateProjectorState(slide)
  } catch {
    // The screens matter more than the phones, which get the next page again.
  }
}

/** Follows the projector windows and the displays for as long as the page lives. */
export function initProjectorListeners(): void {
  const { setProjectorOpen, updateInstanceStatus, setAvailableDisplays } = useProjectorStore.getState()
  projectorAPI.onStatus(setProjectorOpen)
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
