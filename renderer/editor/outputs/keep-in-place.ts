import type { DisplayInfo } from '../../../bridge/records'
import { sameJson } from '../../program/plain-data'
import type { ProgramState } from '../../program/state'
import { useProgramStore } from '../../program/store'
import {
  bringUpToDate,
  forgetOldPage,
  handOverWindows,
  hasWindows,
  isProjecting,
  listSeenOutputs,
  liveOutputs,
  logFailure,
  showOnMovedProjector,
} from './on-air'
import { findPlace } from './placement'
import { useProjectorStore } from './projector-store'
import { moveOutput } from './use-projector'

/** Every open window shows what belongs on its display, whatever happens to the programme and to the cables. */
export function keepOutputsInPlace(): () => void {
  const stopFollowing = [followProgram(), followEdits(), followDisplays(), tellWhoWatches()]
  return () => {
    for (const stop of stopFollowing) stop()
  }
}

function followProgram(): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let isNewProgram = false
  const unsubscribe = useProgramStore.subscribe((now, before) => {
    const hasNewOutputs = now.profiles !== before.profiles && listOutputs(now) !== listOutputs(before)
    if (now.mark === before.mark && !hasNewOutputs) return
    isNewProgram ||= now.mark !== before.mark
    // Another programme comes in several steps: its items, its file, the item it stands at.
    clearTimeout(timer)
    timer = setTimeout(() => {
      handOverWindows(isNewProgram).catch(logFailure)
      isNewProgram = false
    }, 0)
  })
  return () => {
    clearTimeout(timer)
    unsubscribe()
  }
}

const listOutputs = ({ profiles }: ProgramState) =>
  profiles
    .map(({ id }) => id)
    .toSorted()
    .join()

const EDITED = [
  'program',
  'editingDraft',
  'defaultStyle',
  'profiles',
  'globalWidgets',
] as const satisfies readonly (keyof ProgramState)[]

/** What an edit has changed is on the screens when it is finished, and nothing of one that was given up. */
function followEdits(): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const unsubscribe = useProgramStore.subscribe((now, before) => {
    if (EDITED.every((field) => now[field] === before[field])) return
    // Later, for whoever changes something and projects it himself.
    clearTimeout(timer)
    timer = setTimeout(() => bringUpToDate().catch(logFailure), 0)
  })
  return () => {
    clearTimeout(timer)
    unsubscribe()
  }
}

function tellWhoWatches(): () => void {
  const tell = () => {
    const { setWatchers, seenOutputs } = useProgramStore.getState()
    const seen = listSeenOutputs()
    const { syncEnabled, phoneOutputs } = useProjectorStore.getState()
    setWatchers({
      isProjecting: isProjecting(),
      isFollowed: syncEnabled,
      // A small group may follow on phones alone.
      hasViewers: hasWindows() || phoneOutputs.length > 0,
      seenOutputs: sameJson(seen, seenOutputs) ? seenOutputs : seen,
    })
  }
  tell()
  const stops = [
    useProjectorStore.subscribe((now, before) => {
      tell()
      if (before.isOpen && !now.isOpen) forgetOldPage().catch(logFailure)
      const hasMoved = before.isOpen && now.isOpen && before.projectorPlace !== now.projectorPlace
      if (hasMoved) showOnMovedProjector().catch(logFailure)
    }),
    useProgramStore.subscribe((now, before) => {
      const isSame = now.activeProfileId === before.activeProfileId && now.profiles === before.profiles
      if (!isSame || now.displayAssignments !== before.displayAssignments) tell()
    }),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}

/** Monitors that are plugged in together, as with a dock, wake up one after another. */
const STAND_IN_AFTER_MS = 3000

/**
 * A window returns by itself with the display that it had. What remains: a cable in another socket gives the same
 * display another number, and an output whose own display comes late has to leave the one that stood in for it.
 */
function followDisplays(): () => void {
  const newcomers = new Set<number>()
  let timer: ReturnType<typeof setTimeout> | undefined
  const unsubscribe = useProjectorStore.subscribe(({ availableDisplays }, { availableDisplays: before }) => {
    if (availableDisplays === before || before.length === 0) return
    const added = availableDisplays.filter(({ id }) => !before.some((known) => known.id === id))
    if (added.length === 0) return
    for (const { id } of added) newcomers.add(id)
    returnHome(added)
    clearTimeout(timer)
    timer = setTimeout(() => {
      findStandIns(newcomers)
      newcomers.clear()
    }, STAND_IN_AFTER_MS)
  })
  return () => {
    clearTimeout(timer)
    unsubscribe()
  }
}

function returnHome(added: readonly DisplayInfo[]): void {
  const { places } = useProjectorStore.getState()
  const { displayAssignments } = useProgramStore.getState()
  for (const id of liveOutputs()) {
    const own = displayAssignments[id]
    if (own !== places[id] && added.some((display) => display.id === own)) {
      moveOutput(id, own).catch(logFailure)
    }
  }
}

/** For outputs that still wait. A display that was free all the time isn't meant for them. */
function findStandIns(newcomers: ReadonlySet<number>): void {
  const { availableDisplays, places, recovering } = useProjectorStore.getState()
  const live = liveOutputs()
  const inUse = new Set(live.map((id) => places[id]))
  const candidates = availableDisplays.filter(({ id }) => newcomers.has(id))
  for (const id of live) {
    if (!recovering[id] || availableDisplays.some((display) => display.id === places[id])) continue
    const place = findPlace(id, useProgramStore.getState(), candidates, inUse)
    if (place === undefined) continue
    inUse.add(place)
    moveOutput(id, place).catch(logFailure)
  }
}
