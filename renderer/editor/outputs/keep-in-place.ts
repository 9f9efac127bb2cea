import type { ProgramState } from '../../program/state'
import { useProgramStore } from '../../program/store'
import { handOverWindows, isProjecting, liveOutputs, logFailure, showFinishedEdit } from './on-air'
import { findPlace } from './placement'
import { useProjectorStore } from './projector-store'
import { moveOutput } from './use-projector'

/** Every open window shows what belongs on its display, whatever happens to the programme and to the cables. */
export function keepOutputsInPlace(): () => void {
  const stopFollowing = [followProgram(), followEdits(), followDisplays(), tellWhetherOnAir()]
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

/** What an edit has changed is on the screens when it is finished, and nothing of one that was given up. */
function followEdits(): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const unsubscribe = useProgramStore.subscribe((now, before) => {
    if (now.program === before.program && now.editingDraft === before.editingDraft) return
    // Later, for whoever changes something and projects it himself.
    clearTimeout(timer)
    timer = setTimeout(() => showFinishedEdit().catch(logFailure), 0)
  })
  return () => {
    clearTimeout(timer)
    unsubscribe()
  }
}

function tellWhetherOnAir(): () => void {
  const tell = () =>
    useProgramStore.getState().setOnAir(isProjecting(), useProjectorStore.getState().syncEnabled)
  tell()
  return useProjectorStore.subscribe(tell)
}

/**
 * A window returns by itself with the display that it had. What remains: a cable in another socket gives the same
 * display another number, and an output whose own display comes late has to leave the one that stood in for it.
 */
function followDisplays(): () => void {
  return useProjectorStore.subscribe(({ availableDisplays }, { availableDisplays: before }) => {
    if (availableDisplays === before || before.length === 0) return
    const added = availableDisplays.filter(({ id }) => !before.some((known) => known.id === id))
    if (added.length === 0) return
    const { places, recovering } = useProjectorStore.getState()
    const programme = useProgramStore.getState()
    const live = liveOutputs()
    const inUse = new Set(live.map((id) => places[id]))
    for (const id of live) {
      const isWaiting = recovering[id] && !availableDisplays.some((display) => display.id === places[id])
      const own = added.find((display) => display.id === programme.displayAssignments[id])
      const place = own?.id ?? (isWaiting ? findPlace(id, programme, added, inUse) : undefined)
      if (place === undefined || place === places[id]) continue
      inUse.add(place)
      moveOutput(id, place).catch(logFailure)
    }
  })
}
