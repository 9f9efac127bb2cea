import { useMemo } from 'react'
import type { ProjectionData, ProjectorOptions } from '../../../bridge/records'
import { projectorAPI } from '../../shared/api/projector'
import { syncClientAPI } from '../../shared/api/sync-client'
import { useProgramStore } from '../../shared/program/store'
import { useProjectorStore } from '../../shared/stores/projector'

/** Windows opened on a display without a profile show what the operator works on. */
const isPlainDisplayWindow = (id: string) => id.startsWith('__display_')

/** How long a new window takes before it can show its first page. */
const FIRST_PAGE_DELAY = 300

const outputs = () => useProjectorStore.getState()
const activePayload = () => useProgramStore.getState().getCurrentProjectionData()
const payloadOf = (id: string) =>
  isPlainDisplayWindow(id) ? activePayload() : useProgramStore.getState().getProjectionDataForProfile(id)

async function openProjector(options?: ProjectorOptions) {
  if (options) await projectorAPI.openWithOptions(options)
  else await projectorAPI.open()
  outputs().setProjectorOpen(true)
}

async function closeProjector() {
  await projectorAPI.close()
  outputs().setProjectorOpen(false)
}

/** The windows take their pages one after another, each built from the programme as it is at that moment. */
async function fillWindows(ids: readonly string[]) {
  for (const id of ids) {
    const payload = payloadOf(id)
    if (payload) await projectorAPI.projectSlideTo(id, payload)
  }
}

/** Phones get what no projector window has passed on already; they never hold up the projection. */
function feedPhones(payload: ProjectionData | null, anyWindowOpen: boolean) {
  const ignoreFailure = () => {}
  if (payload && !anyWindowOpen) syncClientAPI.updateProjectorState(payload).catch(ignoreFailure)
  for (const { id } of useProgramStore.getState().profiles) {
    const own = payloadOf(id)
    if (own) syncClientAPI.updateProjectorStateForProfile(id, own).catch(ignoreFailure)
  }
}

async function fillOutputs() {
  const payload = activePayload()
  const singleIsOpen = outputs().isOpen
  if (singleIsOpen && payload) await projectorAPI.projectSlide(payload)
  const openIds = outputs().getOpenInstances()
  await fillWindows(openIds)
  if (outputs().syncRunning) feedPhones(payload, singleIsOpen || openIds.length > 0)
}

let running: Promise<void> | undefined
let waiting: Promise<void> | undefined

/**
 * Shows the current page on every open output. One run at a time, or an older page could arrive last and stay:
 * whoever asks during a run gets one more after it, with the programme as it is then.
 */
export function projectCurrent(): Promise<void> {
  if (!running) {
    running = fillOutputs().finally(() => {
      running = undefined
    })
    return running
  }
  waiting ??= running
    .catch(() => {})
    .then(() => {
      waiting = undefined
      return projectCurrent()
    })
  return waiting
}

async function projectToAll() {
  const openIds = outputs().getOpenInstances()
  const payload = activePayload()
  if (outputs().isOpen && payload) await projectorAPI.projectSlide(payload)
  await fillWindows(openIds)
}

async function openProfileProjector(profileId: string, autoProject = true) {
  const displayId = outputs().displayAssignments[profileId]
  if (displayId === undefined) return
  await projectorAPI.openOnDisplay(profileId, displayId)
  if (autoProject) setTimeout(() => fillWindows([profileId]).catch(() => {}), FIRST_PAGE_DELAY)
}

async function openAllAssigned(autoProject = true) {
  const { displayAssignments, instances } = outputs()
  const assigned = Object.keys(displayAssignments)
  for (const profileId of assigned) {
    if (!instances[profileId]) await projectorAPI.openOnDisplay(profileId, displayAssignments[profileId])
  }
  if (autoProject && assigned.length > 0) {
    setTimeout(() => fillWindows(assigned).catch(() => {}), FIRST_PAGE_DELAY)
  }
}

async function closeAll() {
  if (outputs().isOpen) await closeProjector()
  for (const id of outputs().getOpenInstances()) await projectorAPI.closeInstance(id)
}

async function clearAll() {
  await projectorAPI.clear()
  for (const id of outputs().getOpenInstances()) await projectorAPI.clearInstance(id)
}

const operations = {
  openProjector,
  closeProjector,
  projectCurrent,
  projectSlide: projectorAPI.projectSlide,
  clearProjector: projectorAPI.clear,
  openProfileProjector,
  closeProfileProjector: projectorAPI.closeInstance,
  projectToAll,
  openAllAssigned,
  closeAll,
  clearAll,
  toggleProjector: (options?: ProjectorOptions) =>
    outputs().isOpen ? closeProjector() : openProjector(options),
}

/** The operator's hand on the outputs: open, fill, clear and close them, alone or all together. */
export function useProjector() {
  const isOpen = useProjectorStore((state) => state.isOpen)
  const currentSlide = useProjectorStore((state) => state.currentSlide)
  const instances = useProjectorStore((state) => state.instances)
  const displayAssignments = useProjectorStore((state) => state.displayAssignments)
  return useMemo(() => {
    const isAnyOpen = isOpen || Object.values(instances).some(Boolean)
    return { isOpen, isAnyOpen, currentSlide, instances, displayAssignments, ...operations }
  }, [isOpen, currentSlide, instances, displayAssignments])
}

/** Something is watching: a projector window, or phones through the local network service. */
export function useIsProjecting(): boolean {
  return useProjectorStore(
    (state) => state.isOpen || state.syncRunning || Object.values(state.instances).some(Boolean),
  )
}

export const isProjecting = () => outputs().isAnyOpen() || outputs().syncRunning

/** Projects once the current event has changed everything it changes. */
export function projectSoon() {
  setTimeout(() => {
    projectCurrent().catch((error) => console.warn('[projection]', error))
  }, 0)
}
