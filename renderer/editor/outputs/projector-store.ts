import { create } from 'zustand'
import type { DisplayInfo, ProjectionData, ProjectorInstanceStatus } from '../../../bridge/records'
import { projectorAPI } from '../../system/projector'
import { syncClientAPI } from '../../system/sync-client'

/** What is wrong with the window of one output. */
export interface InstanceWarning {
  readonly type: 'crashed' | 'unresponsive' | 'displayDisconnected'
  /** the display that went away */
  readonly displayId?: number
  /** milliseconds since 1970 */
  readonly timestamp: number
}

interface ProjectorState {
  /** the single projector window */
  readonly isOpen: boolean
  /** what was last shown in it */
  readonly currentSlide: ProjectionData | null
  /** whether the outputs follow every edit of the item they show */
  readonly syncEnabled: boolean
  /** whether phones can connect */
  readonly syncRunning: boolean
  /** by profile id; a closed window stays listed with false */
  readonly instances: Readonly<Record<string, boolean>>
  /** by profile id: true from the crash of a window until it is there again or has been given up */
  readonly recovering: Readonly<Record<string, boolean>>
  readonly instanceWarnings: Readonly<Record<string, InstanceWarning | null>>
  /** profile id to display id, as the programme has them */
  readonly displayAssignments: Readonly<Record<string, number>>
  readonly availableDisplays: readonly DisplayInfo[]
  /** the one output that plays sound; "main" is the editor */
  readonly audioOutputTarget: string
}

interface ProjectorActions {
  setProjectorOpen(isOpen: boolean): void
  showSlide(slide: ProjectionData): void
  clearSlide(): void
  setSyncEnabled(enabled: boolean): void
  setSyncRunning(running: boolean): void
  setAvailableDisplays(displays: readonly DisplayInfo[]): void
  setAudioOutputTarget(target: string): void
  setInstanceOpen(profileId: string, isOpen: boolean): void
  updateInstanceStatus(status: ProjectorInstanceStatus): void
  clearInstanceWarning(profileId: string): void
  assignDisplay(profileId: string, displayId: number): void
  unassignDisplay(profileId: string): void
  isAnyOpen(): boolean
  /** the profile ids of all open windows, in the order in which they were first opened */
  getOpenInstances(): string[]
  shouldPlayAudio(source: string): boolean
}

/** The projector windows as the main process reports them. */
export const useProjectorStore = create<ProjectorState & ProjectorActions>()((set, get) => ({
  isOpen: false,
  currentSlide: null,
  syncEnabled: false,
  syncRunning: false,
  instances: {},
  recovering: {},
  instanceWarnings: {},
  displayAssignments: {},
  availableDisplays: [],
  audioOutputTarget: 'main',

  setProjectorOpen: (isOpen) => set({ isOpen }),
  showSlide: (slide) => {
    set({ currentSlide: slide })
    showOnPhones(slide)
  },
  clearSlide: () => {
    set({ currentSlide: null })
    showOnPhones(null)
  },
  setSyncEnabled: (syncEnabled) => set({ syncEnabled }),
  setSyncRunning: (syncRunning) => set({ syncRunning }),
  setAvailableDisplays: (availableDisplays) => set({ availableDisplays }),
  setAudioOutputTarget: (audioOutputTarget) => set({ audioOutputTarget }),

  setInstanceOpen: (profileId, isOpen) =>
    set(({ instances }) => ({ instances: { ...instances, [profileId]: isOpen } })),
  updateInstanceStatus: (status) =>
    set(({ instances, recovering, instanceWarnings }) => ({
      instances: { ...instances, [status.profileId]: status.isOpen },
      recovering: { ...recovering, [status.profileId]: !status.isOpen && Boolean(status.crashed) },
      instanceWarnings: {
        ...instanceWarnings,
        [status.profileId]: warningAfter(status, instanceWarnings[status.profileId] ?? null),
      },
    })),
  clearInstanceWarning: (profileId) =>
    set(({ instanceWarnings }) => ({ instanceWarnings: { ...instanceWarnings, [profileId]: null } })),

  assignDisplay: (profileId, displayId) =>
    set(({ displayAssignments }) => ({
      displayAssignments: { ...displayAssignments, [profileId]: displayId },
    })),
  unassignDisplay: (profileId) =>
    set(({ displayAssignments: { [profileId]: _unassigned, ...displayAssignments } }) => ({
      displayAssignments,
    })),

  isAnyOpen: () => get().isOpen || get().getOpenInstances().length > 0,
  getOpenInstances: () => {
    const { instances } = get()
    return Object.keys(instances).filter((profileId) => instances[profileId])
  },
  shouldPlayAudio: (source) => source === get().audioOutputTarget,
}))

/**
 * A crash or a lost display stays on show until the operator opens that output again, or it would pass
 * unseen when the window comes back by itself. A window that answers again needs no warning.
 */
function warningAfter(
  { crashed, unresponsive, displayDisconnected, displayId }: ProjectorInstanceStatus,
  current: InstanceWarning | null,
): InstanceWarning | null {
  const timestamp = Date.now()
  if (crashed) return { type: 'crashed', timestamp }
  if (unresponsive) return { type: 'unresponsive', timestamp }
  if (displayDisconnected) return { type: 'displayDisconnected', displayId, timestamp }
  return current?.type === 'unresponsive' ? null : current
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
  projectorAPI.getDisplays().then(setAvailableDisplays, (error) => {
    console.error('The displays could not be listed', error)
  })
}
