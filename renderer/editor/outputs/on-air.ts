import type { ProgramMark, ProjectionData } from '../../../bridge/records'
import { DEFAULT_OUTPUT, type Slide } from '../../../bridge/records/program'
import { hasSameScreens } from '../../program/frame-states'
import { hasSamePage } from '../../program/history'
import { isSlideOf } from '../../program/items'
import { buildProjectionData, getItemOnAir } from '../../program/payload'
import type { ProgramState } from '../../program/state'
import { useProgramStore } from '../../program/store'
import { projectorAPI } from '../../system/projector'
import { syncClientAPI } from '../../system/sync-client'
import { getOutputIds } from './placement'
import { useProjectorStore } from './projector-store'
import { findSuccessors, isPlainWindow } from './succession'

/** For steps that nobody waits for: the outputs' own status tells the operator what is wrong. */
export const logFailure = (error: unknown) => console.warn('[projection]', error)

const outputs = () => useProjectorStore.getState()
const programme = () => useProgramStore.getState()

const currentItem = ({ program, currentIndex }: Pick<ProgramState, 'program' | 'currentIndex'>) =>
  program[currentIndex]

// ---- Who is watching ----

/** Open outputs, and those about to return: they start with what they were sent in the meantime. */
export function liveOutputs(): string[] {
  const { instances, recovering } = outputs()
  return Object.keys(instances).filter((id) => instances[id] || recovering[id])
}

/** Some projector window is open, or about to return. */
export const hasScreens = () => outputs().isOpen || liveOutputs().length > 0

export const isProjecting = () => hasScreens() || outputs().syncRunning

// ---- What they see ----

/** The programme as it was when it was last put on the screens. */
let projected: ProgramState | undefined
let onAirSince = 0
/** A programme that nobody here has asked for, until something is projected. */
let unasked: ProgramMark | undefined

/** When the item on the screens came there, as `performance.now` counts: nobody sets that clock. */
export const getOnAirSince = () => onAirSince

/** Another version of the service may have come from a phone: its items have the same ids. */
const isOnAir = (slideId: string) =>
  projected?.mark === programme().mark && currentItem(projected)?.id === slideId

/** Whether a screen in the room shows this item. */
export const isOnScreens = (slideId: string) => hasScreens() && isOnAir(slideId)

/** Whether people watch an item that isn't this one. */
export const isAnotherOnAir = (slideId: string) => projected !== undefined && !isOnAir(slideId)

/** The page of one window. The single one, and those without an output, show what the operator works in. */
function pageOf(state: ProgramState, windowId: string | null): ProjectionData | null {
  const isActive = windowId === null || isPlainWindow(windowId)
  const id = isActive ? (state.activeProfileId ?? DEFAULT_OUTPUT) : windowId
  const profile = state.profiles.find((candidate) => candidate.id === id) ?? null
  return profile || isActive || id === DEFAULT_OUTPUT ? buildProjectionData(state, profile, id) : null
}

/** Windows that have shown an output with a canvas of its own: they keep that shape. */
const shaped = new Set<string | null>()

/** The built-in output fills the whole display again after another one, and isn't left with black bars. */
function pageFor(windowId: string | null, state: ProgramState): ProjectionData | null {
  const page = pageOf(state, windowId)
  if (page?.canvasWidth) shaped.add(windowId)
  if (!page || page.canvasWidth || !shaped.has(windowId)) return page
  const { availableDisplays, places, projectorPlace } = outputs()
  const place = windowId === null ? projectorPlace : places[windowId]
  const display = availableDisplays.find(({ id }) => id === place)
  return display ? { ...page, canvasWidth: display.logicalWidth, canvasHeight: display.logicalHeight } : page
}

/**
 * All windows get their pages in one go, and pages arrive in the order in which they were sent. To wait for an answer
 * would hold up the next screen until the editor has redrawn itself.
 */
async function fillWindows(ids: readonly string[], state: ProgramState): Promise<void> {
  await Promise.all(
    ids.map((id) => {
      const page = pageFor(id, state)
      return page && projectorAPI.projectSlideTo(id, page)
    }),
  )
}

async function fillScreens(state: ProgramState): Promise<void> {
  const page = outputs().isOpen ? pageFor(null, state) : null
  const single = page && projectorAPI.projectSlide(page)
  await Promise.all([single, fillWindows(liveOutputs(), state)])
}

/** Phones never hold up the projection: they get the next page again. */
const ignoreFailure = () => {}

/** Phones get what no projector window has passed on already. */
function feedPhones(state: ProgramState) {
  const page = hasScreens() ? null : pageOf(state, null)
  if (page) syncClientAPI.updateProjectorState(page).catch(ignoreFailure)
  feedPhonesOfOutputs(state)
}

function feedPhonesOfOutputs(state: ProgramState) {
  for (const { id } of state.profiles) {
    const page = pageOf(state, id)
    if (page) syncClientAPI.updateProjectorStateForProfile(id, page).catch(ignoreFailure)
  }
}

async function show(state: ProgramState): Promise<void> {
  const previous = projected && currentItem(projected)?.id
  projected = state
  unasked = undefined
  if (currentItem(state)?.id !== previous) onAirSince = performance.now()
  const filled = fillScreens(state)
  if (outputs().syncRunning) feedPhones(state)
  await filled
}

/** Shows the current page on every open output, and to the phones. */
export const projectCurrent = (): Promise<void> => show(programme())

/**
 * For the end of every step: the screens change first, then this window redraws itself. What the current event
 * changes after the call is projected when it's over.
 */
export function projectSoon(): void {
  const project = () => projectCurrent().catch(logFailure)
  const slide = currentItem(programme())
  // A passage that goes on air may first have to be divided into screens, which happens as the window redraws.
  const mustWait = slide?.type === 'bible' && slide.id !== (projected && currentItem(projected)?.id)
  if (!mustWait) project()
  setTimeout(() => {
    if (programme() !== projected) project()
  }, 0)
}

/** An output that is about to open starts with its page, and not with black. */
export const prepareWindow = (id: string): Promise<void> =>
  fillWindows([id], (hasScreens() && projected) || programme())

/** Windows that have just opened join the others; where there are none, they say what is on air. */
export async function showOnNewWindows(ids: readonly string[]): Promise<void> {
  const areAlone = !outputs().isOpen && liveOutputs().every((id) => ids.includes(id))
  if (areAlone) await show(programme())
  else await fillWindows(ids, projected ?? programme())
}

/** The phones go dark with the screens, whichever output they follow. */
export async function clearAll(): Promise<void> {
  projected = undefined
  for (const { id } of programme().profiles) {
    syncClientAPI.updateProjectorStateForProfile(id, null).catch(ignoreFailure)
  }
  await Promise.all([projectorAPI.clear(), ...liveOutputs().map((id) => projectorAPI.clearInstance(id))])
}

/** Phones that find a service under way see its page at once, not only with the next step. */
export function showPageToNewPhones(): void {
  if (projected && hasScreens()) feedPhonesOfOutputs(projected)
}

// ---- What happens to it meanwhile ----

/** The page on air as the programme has it now, wherever the operator has gone since. */
export async function showAgain(): Promise<void> {
  const shownId = projected && currentItem(projected)?.id
  const now = programme()
  if (projected?.mark !== now.mark) return
  const currentIndex = now.program.findIndex(({ id }) => id === shownId)
  if (currentIndex < 0 || !isProjecting()) return
  await show(currentIndex === now.currentIndex ? now : { ...now, currentIndex })
}

/** A window that has moved to another display goes on with the page on air. */
export async function showOnMovedWindow(id: string): Promise<void> {
  if (projected && projected.mark !== programme().mark) await fillWindows([id], projected)
  else await showAgain()
}

/** Brings the item on air up to date when its words aren't those on the screens. */
export async function showFinishedEdit(): Promise<void> {
  const shown = projected && getItemOnAir(projected)
  const { program, isFollowed, editingSlideId } = programme()
  const now = program.find(({ id }) => id === shown?.id)
  const isTyping = isFollowed && editingSlideId === shown?.id
  if (shown && now && !isTyping && !isUpToDate(shown, now)) await showAgain()
}

/** Verses that are still to be parted into screens are shown when that has happened. */
function isUpToDate(shown: Slide, now: Slide): boolean {
  if (!isSlideOf(shown, 'bible') || !isSlideOf(now, 'bible')) return hasSamePage(shown, now)
  const isSame = hasSameScreens(shown, now, getOutputIds(programme()))
  return isSame === undefined || (isSame && hasSamePage(shown, now))
}

/** The programme at hand has come without anybody here asking for it: the hall goes on seeing what it saw. */
export function keepPageOnAir(): void {
  unasked = programme().mark
}

/** Meanwhile windows are still listed under names that they no longer have. */
let renaming: Promise<void> | undefined

function rename(names: Readonly<Record<string, string>>): Promise<void> {
  renaming = openOutputs.rename(names).finally(() => {
    renaming = undefined
  })
  return renaming
}

/**
 * Open windows go on with another programme, or without an output that has been deleted. Where nothing was on the
 * screens, they stay dark.
 */
export async function handOverWindows(isNewProgram: boolean): Promise<void> {
  // Undone step by step, outputs go faster than that: one window would be given the name of another, and close it.
  while (renaming) await renaming.catch(ignoreFailure)
  const { places, availableDisplays } = outputs()
  const windows = liveOutputs().flatMap((id) => (id in places ? { id, displayId: places[id] } : []))
  const connected = new Set(availableDisplays.map(({ id }) => id))
  const names = findSuccessors(windows, programme(), { isNewProgram, connected })
  const renamed = Object.values(names)
  for (const [before, now] of Object.entries(names)) if (shaped.has(before)) shaped.add(now)
  if (renamed.length > 0) await rename(names)
  if (!projected) return
  const now = programme()
  const { profiles, activeProfileId } = now
  if (!isNewProgram) {
    await fillWindows(renamed, { ...projected, profiles, activeProfileId })
  } else if (now.mark === unasked || now.mark === projected.mark) {
    // It came from a phone, or it is back in its place after such a visit. The windows keep what they show, also a film
    // that runs. Phones may have to follow outputs that are new to them.
    const known = new Set(projected.profiles.map(({ id }) => id))
    projected = { ...projected, profiles, activeProfileId }
    if (outputs().syncRunning)
      feedPhonesOfOutputs({ ...projected, profiles: profiles.filter(({ id }) => !known.has(id)) })
  } else if (currentItem(now)) {
    await projectCurrent()
  } else {
    await clearAll()
    // The next programme finds the screens in use.
    projected = now
  }
}
