import { useMemo } from 'react'
import type { ProjectorOptions } from '../../../bridge/records'
import { useProgramStore } from '../../program/store'
import { projectorAPI } from '../../system/projector'
import { beginRun } from '../preview/films-on-air'
import {
  clearAll,
  liveOutputs,
  logFailure,
  outputOf,
  prepareWindow,
  projectCurrent,
  showOnMovedWindow,
  showOnNewWindows,
} from './on-air'
import { findPlace, getOutputIds, isTeleprompter, recallDisplay } from './placement'
import { useProjectorStore } from './projector-store'
import { isPlainWindow } from './succession'

/** How long a new window takes before it can show its first page. */
export const FIRST_PAGE_DELAY = 300

const outputs = () => useProjectorStore.getState()

async function openProjector(options?: ProjectorOptions) {
  beginRun()
  if (options) await projectorAPI.openWithOptions(options)
  else await projectorAPI.open()
  const { isAway, projectorPlace, setProjectorOpen } = outputs()
  setProjectorOpen(true, isAway, projectorPlace)
}

async function closeProjector() {
  await projectorAPI.close()
  outputs().setProjectorOpen(false)
}

/** In place of the single window, which F5 opens, the programme's own outputs. It stays where one of them can't open. */
export async function openAllInstead() {
  const assigned = getAssignedOutputs()
  for (const id of assigned) await openWindow(id)
  fillNewWindows(assigned)
  await openOutputs.replaceProjector(assigned)
}

const fillNewWindows = (ids: readonly string[]) =>
  setTimeout(() => showOnNewWindows(ids).catch(logFailure), FIRST_PAGE_DELAY)

/** Where an output's display isn't there, another may stand in; one without any stays closed and says so. */
async function openWindow(outputId: string) {
  const displays = await projectorAPI.getDisplays()
  const others = liveOutputs().filter((id) => id !== outputId)
  const inUse = new Set(others.map((id) => outputs().places[id]))
  // The single window makes room for the output that it shows already.
  const { projectorPlace } = outputs()
  if (projectorPlace !== undefined && outputOf(null) !== outputId) inUse.add(projectorPlace)
  const programme = useProgramStore.getState()
  const own = recallDisplay(outputId, programme, outputs())
  const plan =
    own === undefined
      ? programme
      : { ...programme, displayAssignments: { ...programme.displayAssignments, [outputId]: own } }
  const displayId = findPlace(outputId, plan, displays, inUse)
  if (displayId === undefined) {
    outputs().reportNoDisplay(outputId)
    return
  }
  beginRun()
  await prepareWindow(outputId)
  await projectorAPI.openOnDisplay(outputId, displayId)
}

async function openProfileProjector(profileId: string, autoProject = true) {
  if (recallDisplay(profileId, useProgramStore.getState(), outputs()) === undefined) return
  await openWindow(profileId)
  if (autoProject) fillNewWindows([profileId])
}

/**
 * The outputs that the programme has put on a display, or those that remember one, where it names none: of several on the
 * same one the last, but singers' lines take nobody's place. They also come last where there are too few displays.
 */
export function getAssignedOutputs(): string[] {
  const programme = useProgramStore.getState()
  const { displayAssignments } = programme
  const ids = getOutputIds(programme)
  // On another computer their displays aren't there, and what the last programme had would take the free ones.
  const isAnyNamed = ids.some((id) => displayAssignments[id] !== undefined)
  const displayOf = (id: string) =>
    isAnyNamed ? displayAssignments[id] : recallDisplay(id, programme, outputs())
  const isForSingers = (id: string) => Number(isTeleprompter(id, programme))
  const assigned = ids
    .filter((id) => displayOf(id) !== undefined)
    .toSorted((one, other) => isForSingers(other) - isForSingers(one))
  const owners = new Map(assigned.map((id) => [displayOf(id), id]))
  return [...owners.values()].toSorted((one, other) => isForSingers(one) - isForSingers(other))
}

export async function openAllAssigned(autoProject = true) {
  // What is open already keeps its page, whatever the operator looks at.
  const closed = getAssignedOutputs().filter((id) => !outputs().instances[id])
  for (const id of closed) await openWindow(id)
  if (autoProject && closed.length > 0) fillNewWindows(closed)
}

/** An open output goes to another display, with its page. */
export async function moveOutput(outputId: string, displayId: number) {
  const { places, instanceWarnings } = outputs()
  const left = places[outputId]
  const isWaiting = (id: string) => instanceWarnings[id]?.type === 'displayTaken' && places[id] === left
  await projectorAPI.closeInstance(outputId)
  await projectorAPI.openOnDisplay(outputId, displayId)
  await showOnMovedWindow(outputId)
  const plan = useProgramStore.getState()
  // It may be one of another programme, or be meant for another display by now.
  const isStillMeant = (id: string) =>
    (isPlainWindow(id) || getOutputIds(plan).includes(id)) && recallDisplay(id, plan, outputs()) === left
  const returning = Object.keys(instanceWarnings)
    .filter((id) => isWaiting(id) && isStillMeant(id))
    .slice(0, 1)
  // Whoever had to make room for it has the display again.
  for (const id of returning) await openWindow(id)
  if (returning.length > 0) fillNewWindows(returning)
}

export async function closeAll() {
  if (outputs().isOpen) await closeProjector()
  for (const id of liveOutputs()) await projectorAPI.closeInstance(id)
}

const operations = {
  openProjector,
  closeProjector,
  projectCurrent,
  projectSlide: projectorAPI.projectSlide,
  clearProjector: projectorAPI.clear,
  openProfileProjector,
  closeProfileProjector: projectorAPI.closeInstance,
  projectToAll: projectCurrent,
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
  const displayAssignments = useProgramStore((state) => state.displayAssignments)
  return useMemo(() => {
    const isAnyOpen = isOpen || Object.values(instances).some(Boolean)
    return { isOpen, isAnyOpen, currentSlide, instances, displayAssignments, ...operations }
  }, [isOpen, currentSlide, instances, displayAssignments])
}

/** `away`: the projection goes on, but nobody sees it until a display is plugged in again. */
export function useProjectionState(): 'closed' | 'live' | 'away' {
  return useProjectorStore(({ isOpen, isAway, instances, recovering, instanceWarnings }) => {
    const returning = Object.keys(recovering).filter((id) => recovering[id])
    // It waits for its display also after the attempt to open it on another.
    const lacksDisplay = (id: string) =>
      ['displayDisconnected', 'noDisplay'].includes(instanceWarnings[id]?.type ?? '')
    const isSeen = isOpen && !isAway
    const isOnWall = isSeen || Object.values(instances).some(Boolean)
    if (isOnWall || !returning.every(lacksDisplay)) return 'live'
    return isOpen || returning.length > 0 ? 'away' : 'closed'
  })
}
