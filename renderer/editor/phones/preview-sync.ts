import { findChanges, isEmpty } from '../../../bridge/phones/preview-changes'
import type { PreviewState } from '../../../bridge/records/sync'
import { sameJson } from '../../program/plain-data'
import type { ProgramState } from '../../program/state'
import { useProgramStore } from '../../program/store'
import { syncClientAPI } from '../../system/sync-client'
import { hasWindows } from '../outputs/on-air'
import { useProjectorStore } from '../outputs/projector-store'
import { buildPreviewStateForProfile, getOfferedOutputs } from './preview-state'

const WATCHED = [
  'hall',
  'currentIndex',
  'program',
  'editingDraft',
  'defaultStyle',
  'activeProfileId',
] as const satisfies readonly (keyof ProgramState)[]

/** What the service has got: the preview for all, and what each output has otherwise, as text. */
interface Told {
  preview?: PreviewState | null
  differences: Map<string, string>
}

/** Only what has changed, and once for all outputs: a programme may have fifty of them, and a whole book in an item. */
async function tellPreviews(told: Told): Promise<void> {
  const preview = buildPreviewStateForProfile(null)
  const changes = findChanges(told.preview, preview, sameJson)
  const parcels: Promise<void>[] = []
  if (!changes) {
    parcels.push(syncClientAPI.updatePreviewState(preview))
    // The service forgets them with the old one.
    for (const id of told.differences.keys()) told.differences.set(id, '{}')
  } else if (!isEmpty(changes)) {
    parcels.push(syncClientAPI.updatePreviewState({ changes }))
  }
  told.preview = preview
  for (const { id } of getOfferedOutputs(useProgramStore.getState())) {
    const changes = findChanges(preview, buildPreviewStateForProfile(id), sameJson) ?? {}
    const differences = JSON.stringify(changes)
    if (told.differences.get(id) === differences) continue
    told.differences.set(id, differences)
    parcels.push(syncClientAPI.updatePreviewStateForProfile(id, { changes }))
  }
  await Promise.all(parcels)
}

async function tellProfiles(told: Told): Promise<void> {
  const profiles = getOfferedOutputs(useProgramStore.getState())
  // The service forgets outputs that are gone, and they may return.
  for (const id of told.differences.keys()) {
    if (!profiles.some((profile) => profile.id === id)) told.differences.delete(id)
  }
  await syncClientAPI.updateProfiles(
    profiles.map(({ id, name, canvasWidth, canvasHeight }) => ({ id, name, canvasWidth, canvasHeight })),
  )
}

/**
 * Keeps the service's copy of the preview current, whether phones are there or not. It follows at the end of each step:
 * describing a long sermon takes its time, and the wall comes first. What changes while the last state is still being
 * taken waits for that, and then only the newest one is sent.
 */
export function initPreviewSync(): () => void {
  let told: Told = { differences: new Map() }
  const changed = { previews: false, profiles: false }
  let isUnderWay = false
  /** An item that can't be described must not keep the operator from going on. */
  const begin = (tell: (told: Told) => Promise<void>) =>
    tell(told).catch((error) => {
      console.error('[SyncControl] phones keep their old page:', error)
      // With the next change everything is sent again.
      told = { differences: new Map() }
    })
  const follow = (what: keyof typeof changed) => {
    if (!changed.previews && !changed.profiles && !isUnderWay) queueMicrotask(send)
    changed[what] = true
  }
  const send = async () => {
    const { previews, profiles } = changed
    changed.previews = changed.profiles = false
    isUnderWay = true
    await Promise.all([previews && begin(tellPreviews), profiles && begin(tellProfiles)])
    isUnderWay = false
    if (changed.previews || changed.profiles) await send()
  }
  // A page that only just starts has nothing yet: phones go on with what the one before it has told.
  if (useProgramStore.getState().program.length > 0) {
    void begin(tellProfiles)
    follow('previews')
  }
  const stops = [
    followScreens(() => follow('previews')),
    useProgramStore.subscribe((state, previous) => {
      if (WATCHED.some((field) => state[field] !== previous[field])) follow('previews')
      if (getOfferedOutputs(state) !== getOfferedOutputs(previous)) follow('profiles')
    }),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}

/** A screen that has just opened gets its page a moment later, and one that moves to another display is away for as long. */
const SETTLED_MS = 1000

/** With the first screen that opens and the last one that closes, phones have another item before them. */
function followScreens(tell: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let hadWindows = hasWindows()
  const unsubscribe = useProjectorStore.subscribe(() => {
    if (hasWindows() === hadWindows) return
    hadWindows = !hadWindows
    clearTimeout(timer)
    timer = setTimeout(tell, SETTLED_MS)
  })
  return () => {
    clearTimeout(timer)
    unsubscribe()
  }
}
