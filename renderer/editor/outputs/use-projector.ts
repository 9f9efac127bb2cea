import type { ProjectorOptions } from '../../../bridge/records'
import { DEFAULT_OUTPUT } from '../../../bridge/records/program'
import { useProgramStore } from '../../program/store'
import { projectorAPI } from '../../system/projector'
import { beginRun } from './films-on-air'
import { liveOutputs, logFailure, prepareWindow, showOnNewWindows } from './on-air'
import { useProjectorStore } from './projector-store'

/** How long a new window takes before it can show its first page. */
export const FIRST_PAGE_DELAY = 300

const outputs = () => useProjectorStore.getState()

export async function openProjector(options?: ProjectorOptions) {
  beginRun()
  if (options) await projectorAPI.openWithOptions(options)
  else await projectorAPI.open()
}

/** Their pages are there before the windows, which don't begin with black. */
async function openWindows(ids: readonly string[], open: () => Promise<void>) {
  beginRun()
  for (const id of ids) await prepareWindow(id)
  await open()
  setTimeout(() => showOnNewWindows(ids).catch(logFailure), FIRST_PAGE_DELAY)
}

/** On the display where it belongs; one without any stays closed. */
export async function openProfileProjector(outputId: string) {
  const displayId = outputs().statuses[outputId]?.displayId
  if (displayId === undefined) return
  await openWindows([outputId], () => projectorAPI.openOnDisplay(outputId, displayId))
}

/** What is open already keeps its page, whatever the operator looks at. The hall's opens with them, wherever that is. */
export async function openAllAssigned() {
  const live = liveOutputs()
  const closed = Object.values(outputs().statuses).filter(
    ({ profileId, displayId }) =>
      (displayId !== undefined || profileId === DEFAULT_OUTPUT) && !live.includes(profileId),
  )
  await openWindows(
    closed.map(({ profileId }) => profileId),
    openOutputs.openAll,
  )
}

/** For the programme, and for this computer. An open output takes its window along. */
export function chooseDisplay(outputId: string, displayId: number | null) {
  useProgramStore.getState().updateDisplayAssignment(outputId, displayId)
  openOutputs.putOnDisplay(outputId, displayId).catch(logFailure)
}

export const closeAll = () => openOutputs.closeAll()

/** `away`: the projection goes on, but nobody sees it until a display is plugged in again. */
export function useProjectionState(): 'closed' | 'live' | 'away' {
  return useProjectorStore(({ statuses }) => {
    const all = Object.values(statuses)
    if (all.some(({ isOpen, crashed }) => isOpen || crashed)) return 'live'
    return all.some(({ displayDisconnected }) => displayDisconnected) ? 'away' : 'closed'
  })
}
