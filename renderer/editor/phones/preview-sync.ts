import type { ProgramState } from '../../program/state'
import { useProgramStore } from '../../program/store'
import { syncClientAPI } from '../../system/sync-client'
import { buildPreviewStateForProfile } from './preview-state'

const WATCHED = [
  'currentIndex',
  'program',
  'editingDraft',
  'defaultStyle',
  'activeProfileId',
] as const satisfies readonly (keyof ProgramState)[]

/** The next change sends everything again, so a lost one does no harm. */
const ignoreFailure = () => {}

function broadcastPreviewState(): void {
  syncClientAPI.updatePreviewState(buildPreviewStateForProfile(null)).catch(ignoreFailure)
  for (const { id } of useProgramStore.getState().profiles) {
    syncClientAPI.updatePreviewStateForProfile(id, buildPreviewStateForProfile(id)).catch(ignoreFailure)
  }
}

function broadcastProfilesList(): void {
  const profiles = useProgramStore
    .getState()
    .profiles.map(({ id, name, canvasWidth, canvasHeight }) => ({ id, name, canvasWidth, canvasHeight }))
  syncClientAPI.updateProfiles(profiles).catch(ignoreFailure)
}

/** An item that can't be described must not keep the operator from going on. */
function safely(broadcast: () => void): void {
  try {
    broadcast()
  } catch (error) {
    console.error('[SyncControl] phones keep their old page:', error)
  }
}

/**
 * Keeps the service's copy of the operator's preview current, whether phones are there or not. It follows at the end of
 * each step: describing a long sermon takes its time, and the wall comes first.
 */
export function initPreviewSync(): () => void {
  const changed = { previews: false, profiles: false }
  const follow = (what: keyof typeof changed) => {
    if (!changed.previews && !changed.profiles) queueMicrotask(send)
    changed[what] = true
  }
  const send = () => {
    const { previews, profiles } = changed
    changed.previews = changed.profiles = false
    if (previews) safely(broadcastPreviewState)
    if (profiles) safely(broadcastProfilesList)
  }
  safely(broadcastProfilesList)
  safely(broadcastPreviewState)
  return useProgramStore.subscribe((state, previous) => {
    if (WATCHED.some((field) => state[field] !== previous[field])) follow('previews')
    if (state.profiles !== previous.profiles) follow('profiles')
  })
}
