import { useMemo } from 'react'
import type { ProjectionData, ProjectorOptions } from '../../../bridge/records'
import { DEFAULT_OUTPUT } from '../../../bridge/records/program'
import { buildProjectionData } from '../../program/payload'
import type { ProgramState } from '../../program/state'
import { useProgramStore } from '../../program/store'
import { projectorAPI } from '../../system/projector'
import { syncClientAPI } from '../../system/sync-client'
import { useProjectorStore } from './projector-store'

/** Windows opened on a display without a profile show what the operator works on. */
const isPlainDisplayWindow = (id: string) => id.startsWith('__display_')

/** How long a new window takes before it can show its first page. */
export const FIRST_PAGE_DELAY = 300

/** For steps that nobody waits for: the outputs' own status tells the operator what is wrong. */
export const logFailure = (error: unknown) => console.warn('[projection]', error)

const outputs = () => useProjectorStore.getState()
const activePayload = () => useProgramStore.getState().getCurrentProjectionData()
const payloadOf = (id: string) =>
  isPlainDisplayWindow(id) ? activePayload() : useProgramStore.getState().getProjectionDataForProfile(id)

/** Open outputs, and those about to return from a crash: they start with what they were sent in the meantime. */
function liveOutputs(): string[] {
  const { instances, recovering } = outputs()
  return Object.keys(instances).filter((id) => instances[id] || recovering[id])
}

/** Some projector window is open, or about to return. */
export const hasScreens = () => outputs().isOpen || liveOutputs().length > 0

async function openProjector(options?: ProjectorOptions) {
  if (options) await projectorAPI.openWithOptions(options)
  else await projectorAPI.open()
  outputs().setProjectorOpen(true)
}

async function closeProjector() {
  await projectorAPI.close()
  outputs().setProjectorOpen(false)
}

/**
 * All windows get their pages in one go, and pages arrive in the order in which they were sent. To wait for an answer
 * would hold up the next screen until the editor has redrawn itself.
 */
async function fillWindows(ids: readonly string[]) {
  await Promise.all(
    ids.map((id) => {
      const payload = payloadOf(id)
      return payload && projectorAPI.projectSlideTo(id, payload)
    }),
  )
}

async function fillScreens(payload: ProjectionData | null) {
  const single = outputs().isOpen && payload ? projectorAPI.projectSlide(payload) : undefined
  await Promise.all([single, fillWindows(liveOutputs())])
}

/** Phones never hold up the projection: they get the next page again. */
const ignoreFailure = () => {}

/** Phones get what no projector window has passed on already. */
function feedPhones(payload: ProjectionData | null, anyWindowOpen: boolean) {
  if (payload && !anyWindowOpen) syncClientAPI.updateProjectorState(payload).catch(ignoreFailure)
  for (const { id } of useProgramStore.getState().profiles) {
    const own = payloadOf(id)
    if (own) syncClientAPI.updateProjectorStateForProfile(id, own).catch(ignoreFailure)
  }
}

/** The programme as it was when it was last put on the screens. */
let projected: ProgramState | undefined
let onAirSince = 0

/** When the item on the screens came there, in milliseconds as `Date.now` counts them. */
export const getOnAirSince = () => onAirSince

/** Whether a screen in the room shows this item. */
export const isOnScreens = (slideId: string) =>
  hasScreens() && projected !== undefined && currentItem(projected)?.id === slideId

/** Shows the current page on every open output, and to the phones. */
export async function projectCurrent(): Promise<void> {
  const previous = projected && currentItem(projected)?.id
  projected = useProgramStore.getState()
  if (currentItem(projected)?.id !== previous) onAirSince = Date.now()
  const payload = activePayload()
  const filled = fillScreens(payload)
  if (outputs().syncRunning) feedPhones(payload, hasScreens())
  await filled
}

/** Phones that find a service under way see its page at once, not only with the next step. */
export function showPageToNewPhones(): void {
  if (!projected || !hasScreens()) return
  for (const profile of projected.profiles) {
    const page = buildProjectionData(projected, profile, profile.id)
    if (page) syncClientAPI.updateProjectorStateForProfile(profile.id, page).catch(ignoreFailure)
  }
}

const projectToAll = () => fillScreens(activePayload())

/** Where nothing was on before, the first windows say what is on the screens. */
function fillNewWindows(ids: readonly string[]) {
  setTimeout(() => {
    const areAlone = !outputs().isOpen && liveOutputs().every((id) => ids.includes(id))
    if (areAlone) projected = useProgramStore.getState()
    fillWindows(ids).catch(() => {})
  }, FIRST_PAGE_DELAY)
}

async function openProfileProjector(profileId: string, autoProject = true) {
  const displayId = outputs().displayAssignments[profileId]
  if (displayId === undefined) return
  await projectorAPI.openOnDisplay(profileId, displayId)
  if (autoProject) fillNewWindows([profileId])
}

/** A deleted output keeps its display, in case it is brought back. Until then its window would only stay black. */
const exists = (id: string) =>
  id === DEFAULT_OUTPUT || useProgramStore.getState().profiles.some((profile) => profile.id === id)

async function openAllAssigned(autoProject = true) {
  const { displayAssignments, instances } = outputs()
  const assigned = Object.keys(displayAssignments).filter(exists)
  for (const profileId of assigned) {
    if (!instances[profileId]) await projectorAPI.openOnDisplay(profileId, displayAssignments[profileId])
  }
  if (autoProject && assigned.length > 0) fillNewWindows(assigned)
}

export async function closeAll() {
  if (outputs().isOpen) await closeProjector()
  for (const id of liveOutputs()) await projectorAPI.closeInstance(id)
}

/** The phones go dark with the screens, whichever output they follow. */
export async function clearAll() {
  projected = undefined
  for (const { id } of useProgramStore.getState().profiles) {
    syncClientAPI.updateProjectorStateForProfile(id, null).catch(ignoreFailure)
  }
  await Promise.all([projectorAPI.clear(), ...liveOutputs().map((id) => projectorAPI.clearInstance(id))])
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

export const isProjecting = () => hasScreens() || outputs().syncRunning

/**
 * For the end of every step: the screens change first, then this window redraws itself. What the current event
 * changes after the call is projected when it's over.
 */
export function projectSoon() {
  const project = () => projectCurrent().catch(logFailure)
  const slide = currentItem(useProgramStore.getState())
  // A passage that goes on air may first have to be divided into screens, which happens as the window redraws.
  const mustWait = slide?.type === 'bible' && slide.id !== (projected && currentItem(projected)?.id)
  if (!mustWait) project()
  setTimeout(() => {
    if (useProgramStore.getState() !== projected) project()
  }, 0)
}

const currentItem = ({ program, currentIndex }: Pick<ProgramState, 'program' | 'currentIndex'>) =>
  program[currentIndex]
