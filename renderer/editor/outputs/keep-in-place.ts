import type { ProjectorInstanceStatus } from '../../../bridge/records'
import { DEFAULT_OUTPUT } from '../../../bridge/records/program'
import type { OutputPlan } from '../../../bridge/seats'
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
  logFailure,
  showInNewLook,
} from './on-air'
import { useProjectorStore } from './projector-store'

/** Every open window shows what belongs on its display, whatever happens to the programme and to the cables. */
export function keepOutputsInPlace(): () => void {
  const stopFollowing = [followProgram(), followEdits(), followSeats(), tellWhoWatches()]
  return () => {
    for (const stop of stopFollowing) stop()
  }
}

function followProgram(): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let isNewProgram = false
  const unsubscribe = useProgramStore.subscribe((now, before) => {
    const { profiles, displayAssignments, mark } = before
    if (now.mark === mark && now.profiles === profiles && now.displayAssignments === displayAssignments)
      return
    isNewProgram ||= now.mark !== mark
    // Another programme comes in several steps: its items, its file, the item it stands at.
    clearTimeout(timer)
    timer = setTimeout(() => {
      const isHandedOver = isNewProgram
      isNewProgram = false
      const told = tellPlan()
      const done = isHandedOver ? told.then(handOverWindows) : told
      done.catch(logFailure)
    }, 0)
  })
  return () => {
    clearTimeout(timer)
    unsubscribe()
  }
}

/** The main process decides from it which display shows what. */
export const tellPlan = () => openOutputs.takePlan(getOutputPlan(useProgramStore.getState()))

export const getOutputPlan = ({
  mark,
  profiles,
  displayAssignments,
}: Pick<ProgramState, 'profiles' | 'displayAssignments'> &
  Partial<Pick<ProgramState, 'mark'>>): OutputPlan => ({
  mark,
  outputs: [
    { id: DEFAULT_OUTPUT, isForSingers: false },
    ...profiles.map(({ id, teleprompterConfig }) => ({
      id,
      isForSingers: teleprompterConfig?.enabled === true,
    })),
  ],
  named: displayAssignments,
})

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
      const { [DEFAULT_OUTPUT]: last } = before.statuses
      if (last?.isOpen && !now.statuses[DEFAULT_OUTPUT]?.isOpen) forgetOldPage().catch(logFailure)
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

/** A window may go on as another output, move to the display of one, or be seen again when what has covered it closes. */
function followSeats(): () => void {
  return useProjectorStore.subscribe(({ statuses }, { statuses: before }) => {
    // The first ones begin with a page of their own.
    if (statuses === before || !Object.values(before).some(({ isOpen }) => isOpen)) return
    const hasNewLook = ({ profileId, isOpen, look, displayId }: ProjectorInstanceStatus) => {
      const { [profileId]: last } = before
      return isOpen && !(last?.isOpen && last.look === look && last.displayId === displayId)
    }
    const changed = Object.values(statuses).filter(hasNewLook)
    if (changed.length > 0) showInNewLook(changed.map(({ profileId }) => profileId)).catch(logFailure)
  })
}
