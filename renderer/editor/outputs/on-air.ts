import type { Hall, ProgramMark, ProjectionData } from '../../../bridge/records'
import { DEFAULT_OUTPUT } from '../../../bridge/records/program'
import { isPlainWindow } from '../../../bridge/seats'
import { countPlaces } from '../../program/cursors'
import { findFilmOnAir, readFilm } from '../../program/film'
import {
  addOverlay,
  buildHallPage,
  darken,
  followChanges,
  getFilledHallIndex,
  getHallIndex,
  hallAt,
  hallAtChosen,
  isOver,
  takeFinishedEdit,
  withOrder,
  withSeenPage,
} from '../../program/hall'
import { findFilled } from '../../program/items'
import { layOut } from '../../program/payload'
import { isPlaceholder } from '../../program/records'
import type { EditingDraft, ProgramState } from '../../program/state'
import { useProgramStore } from '../../program/store'
import { lookAtFiles, useNewAddresses } from '../../system/new-addresses'
import { projectorAPI } from '../../system/projector'
import { syncClientAPI } from '../../system/sync-client'
import { addressFiles, listFiles, withNewestFiles } from './files-on-air'
import { useProjectorStore, willReturn } from './projector-store'
import { forgetSecondLook, getAwaitedItem, lookAgain, takeSecondLook } from './second-look'

/** For steps that nobody waits for: the outputs' own status tells the operator what is wrong. */
export const logFailure = (error: unknown) => console.warn('[projection]', error)

const outputs = () => useProjectorStore.getState()
const programme = () => useProgramStore.getState()

// ---- Who is watching ----

/** Open outputs, and those about to return: they start with what they were sent in the meantime. */
export function liveOutputs(): string[] {
  const live = Object.values(outputs().statuses).filter((status) => status.isOpen || willReturn(status))
  return live.map(({ profileId }) => profileId)
}

/** Some projector window is open, or about to return. */
export const hasWindows = () => liveOutputs().length > 0

export const isProjecting = () => hasWindows() || outputs().syncRunning

/** The outputs whose pages people see: on screens and phones, else the one in the preview. */
export function listSeenOutputs(): string[] {
  const { getOpenInstances, phoneOutputs } = outputs()
  const windows = getOpenInstances()
  // Phones that have chosen none see what a window shows.
  const onPhones = phoneOutputs.filter((id) => id !== DEFAULT_OUTPUT || windows.length === 0)
  const seen = new Set([...windows.map(outputOf), ...onPhones])
  return seen.size > 0 ? [...seen].toSorted() : [programme().activeProfileId ?? DEFAULT_OUTPUT]
}

// ---- What they see ----

/**
 * A programme that nobody here has opened: one that a phone has sent, until something of it is projected, or one that came
 * back with the page, which has been on the screens all the time or wasn't meant for them yet.
 */
let arrival: { readonly mark: ProgramMark; readonly isSent: boolean } | undefined
/** Where a programme stood that is brought back: its operator may have been correcting another item. */
let stoodAt: string | undefined
/** What stood in a form when its item came to the wall by a key: only what is typed from then on is seen there. */
let halfTyped: EditingDraft | null = null

/** The page on the screens; none before the first one and after they were cleared. */
function getShown(): Hall | undefined {
  const { hall } = programme()
  return hall?.phase === 'lit' || (hall?.slide && hall.phase !== 'black') ? hall : undefined
}

/** Whether people watch this item. Another version of the service may have come from a phone, with the same ids. */
export const isOnAir = (slideId: string) => {
  const shown = getShown()
  return shown?.mark === programme().mark && shown.slide?.id === slideId
}

/** Whether the programme at hand came from a phone, and nobody here has shown anything of it yet. */
export const isUnasked = () => arrival?.isSent === true && programme().mark === arrival.mark

/**
 * Whether people see another programme than the one at hand, which is prepared meanwhile: it reaches the wall when the
 * operator projects it, and by no key that turns pages.
 */
export const isForLater = () => isUnasked() || (programme().hasViewers && isOtherProgram(programme().hall))

/** Black counts, too: somebody has cleared the screens, and no key lights them up with what is only prepared. */
const isOtherProgram = (hall: Hall | null | undefined) =>
  hall?.mark !== programme().mark &&
  Boolean(hall?.slide || hall?.phase === 'black' || hall?.phase === 'begins anew')

/** The output that a window looks like: the hall's may be on the display of another. */
export function outputOf(windowId: string): string {
  const { [windowId]: status } = outputs().statuses
  return status?.look ?? (isPlainWindow(windowId) ? DEFAULT_OUTPUT : windowId)
}

function pageOf(hall: Hall, windowId: string): ProjectionData | null {
  const page = buildHallPage(hall, outputOf(windowId), programme())
  return page && addressFiles(page, hall)
}

/** Some window has shown an output with a canvas of its own, and keeps that shape until it is told another. */
let areShaped = false

/** The built-in output fills the whole display again after another one, and isn't left with black bars. */
function pageFor(windowId: string, hall: Hall): ProjectionData | null {
  const page = pageOf(hall, windowId)
  areShaped ||= page?.canvasWidth !== undefined
  if (!page || page.canvasWidth || !areShaped) return page
  const { availableDisplays, statuses } = outputs()
  const display = availableDisplays.find(({ id }) => id === statuses[windowId]?.displayId)
  return display ? layOut(page, { width: display.logicalWidth, height: display.logicalHeight }) : page
}

/**
 * All windows get their pages in one go, and pages arrive in the order in which they were sent. To wait for an answer
 * would hold up the next screen until the editor has redrawn itself.
 */
async function fillWindows(ids: readonly string[], hall: Hall | undefined): Promise<void> {
  await Promise.all(
    ids.map((id) => {
      // The main process may still have what people saw in the last service.
      if (!hall?.slide) return id === DEFAULT_OUTPUT ? projectorAPI.clear() : projectorAPI.clearInstance(id)
      const page = pageFor(id, hall)
      if (!page) return undefined
      return id === DEFAULT_OUTPUT ? projectorAPI.projectSlide(page) : projectorAPI.projectSlideTo(id, page)
    }),
  )
}

/** Phones never hold up the projection: they get the next page again. */
const ignoreFailure = () => {}

/** Phones get what no projector window has passed on already. */
function feedPhones(hall: Hall) {
  const page = hasWindows() ? null : pageOf(hall, DEFAULT_OUTPUT)
  if (page) syncClientAPI.updateProjectorState(page).catch(ignoreFailure)
  feedPhonesOfOutputs(hall)
}

function feedPhonesOfOutputs(hall: Hall) {
  for (const { id } of hall.profiles) {
    const page = pageOf(hall, id)
    if (page) syncClientAPI.updateProjectorStateForProfile(id, page).catch(ignoreFailure)
  }
}

async function show(hall: Hall): Promise<void> {
  if (arrival?.isSent) arrival = undefined
  await send(hall)
}

/** The screens come first, then this window draws itself anew. */
async function send(hall: Hall): Promise<void> {
  const filled = fillWindows(liveOutputs(), hall)
  if (outputs().syncRunning) feedPhones(hall)
  programme().setHall(hall)
  await filled
}

/** Shows the chosen page on every open output, and to the phones. */
export async function projectCurrent(): Promise<void> {
  forgetSecondLook()
  halfTyped = null
  const { program, currentIndex, hall } = programme()
  const isEmpty = currentIndex in program && isPlaceholder(program[currentIndex])
  if (isEmpty) outputs().reportEmpty()
  // Where there is nothing to show yet, the screens belong to this programme from now on all the same.
  const shown = show(findHallAtChosen() ?? { ...hallAt(programme()), slide: undefined })
  if (isEmpty && (!hall?.slide || isOver(hall))) goAlong()
  showNewFiles().catch(logFailure)
  await shown
}

/** A service that begins behind an empty place takes the operator along, who would be left there to its end. */
function goAlong(): void {
  const { program, editingSlideId, goTo } = programme()
  const currentIndex = getHallIndex(programme())
  if (currentIndex >= 0 && editingSlideId === null) goTo({ program, currentIndex })
}

const findHallAtChosen = (): Hall | undefined => {
  const hall = hallAtChosen(programme())
  return hall && withNewestFiles(hall)
}

/** By then people are in the middle of a film. */
const WATCHED_MS = 1000

/**
 * Somebody may have replaced a film or a picture while this window had the keyboard all the time. Nobody waits for the
 * disk: what has changed is shown as soon as that is known. Of a film that has run meanwhile, the next time.
 */
export async function showNewFiles(): Promise<void> {
  const hall = getShown()
  if (!hall) return
  const askedAt = performance.now()
  const pages = [DEFAULT_OUTPUT, ...liveOutputs()].map((id) => buildHallPage(hall, outputOf(id), programme()))
  await lookAtFiles(pages.flatMap(listFiles))
  const shown = getShown()
  if (!shown || shown.newAddresses === useNewAddresses.getState()) return
  const now = performance.now()
  const film = findFilmOnAir(programme().films, shown)
  if (now - askedAt > WATCHED_MS && film && readFilm(film, now).isPlaying) return
  await send(withNewestFiles(shown))
}

/** For the end of a click or a choice: whoever is watching sees what is chosen now. */
export function projectSoon(): void {
  const { program, currentIndex } = programme()
  const chosen = program[currentIndex]
  if (chosen && !isPlaceholder(chosen)) showSoon(chosen.id)
}

/** A press that follows at once turns from the page that the last one has asked for, also when that had to wait. */
export function finishTurn(): void {
  const { program, seenOutputs } = programme()
  const slide = program.find(({ id }) => id === getAwaitedItem())
  // A passage that isn't divided into screens yet has none to turn.
  if (slide?.type !== 'bible' || countPlaces(slide, seenOutputs) > 0) takeSecondLook()
}

/**
 * The screens change first, then this window redraws itself. What the current event changes after the call is projected
 * when it's over.
 */
export function showSoon(slideId: string): void {
  const project = () => showItem(slideId).catch(logFailure)
  const isShown = () => getShown()?.slide?.id === slideId
  // A passage that goes on air may first have to be divided into screens, which happens as the window redraws.
  const slide = programme().program.find(({ id }) => id === slideId)
  const mustWait = slide?.type === 'bible' && !isShown()
  if (!mustWait) project()
  const now = programme()
  const take = () => {
    if (programme() !== now || !isShown()) project()
  }
  lookAgain({ slideId, take })
}

async function showItem(slideId: string): Promise<void> {
  const state = programme()
  const currentIndex = state.program.findIndex(({ id }) => id === slideId)
  // Phones may still have the words of one that was emptied.
  if (currentIndex < 0 || isPlaceholder(state.program[currentIndex])) return
  // With the live switch on, the wall follows the words of what it shows; a key brings none that are half typed.
  const isAnother = !isOnAir(slideId)
  if (isAnother && state.editingSlideId === slideId) halfTyped = state.editingDraft
  const shown = show(withNewestFiles(hallAt({ ...state, currentIndex, isFollowed: isFollowed(state) })))
  if (isAnother) showNewFiles().catch(logFailure)
  await shown
}

const isFollowed = (state: ProgramState) =>
  state.isFollowed && (halfTyped === null || state.editingDraft !== halfTyped)

/** What a screen shows that joins the others: their page, or black with them. Where there are none, what is chosen. */
function findPageToJoin(): Hall | undefined {
  const { hall } = programme()
  if (!hall || hall.phase === 'ended') return findHallAtChosen()
  return hall.phase === 'black' ? undefined : hall
}

/** The first screens are open, and their page is still on its way: what people saw before has nothing to do with them. */
const areNew = () => hasWindows() && programme().hall?.phase === 'ended'

/** An output that is about to open starts with its page, and not with black. */
export async function prepareWindow(id: string): Promise<void> {
  await fillWindows([id], findPageToJoin())
}

/** Windows that have just opened join the others; where there are none, they say what is on air. */
export async function showOnNewWindows(ids: readonly string[]): Promise<void> {
  if (areNew() || !hasWindows()) return projectCurrent()
  await fillWindows(ids, findPageToJoin())
}

/** The phones go dark with the screens, whichever output they follow. */
export async function clearAll(): Promise<void> {
  forgetSecondLook()
  const { hall, setHall } = programme()
  if (hall) setHall(darken(hall))
  for (const { id } of programme().profiles) {
    syncClientAPI.updateProjectorStateForProfile(id, null).catch(ignoreFailure)
  }
  // The hall's page is kept while its window is closed, too.
  await fillWindows([...new Set([DEFAULT_OUTPUT, ...liveOutputs()])], undefined)
}

/** Phones that find a service under way see its page at once, not only with the next step. */
export function showPageToNewPhones(): void {
  const shown = getShown()
  if (shown && hasWindows()) feedPhonesOfOutputs(shown)
}

// ---- What happens to it meanwhile ----

/** The next screen would begin with the page of a programme that has gone, and that nobody sees any more. */
export async function forgetOldPage(): Promise<void> {
  if (!isProjecting() && isOtherProgram(getShown())) await clearAll()
}

/** Who has lost the page on air gets it again. */
export async function showAgain(): Promise<void> {
  const shown = getShown()
  if (shown) await show(shown)
}

/** Windows that look like another output now go on with the page on air. That of a programme that has gone stays. */
export async function showInNewLook(ids: readonly string[]): Promise<void> {
  const shown = getShown()
  if (shown && !areNew() && !isOtherProgram(shown)) await fillWindows(ids, shown)
}

/**
 * An edit has changed the programme. The hall sees corrected words when the edit is finished; with the live switch on,
 * it sees every change of its page at once.
 */
export async function bringUpToDate(): Promise<void> {
  const hall = withOrder(programme())
  if (hall !== programme().hall) programme().setHall(hall)
  const shown = getShown()
  // New screens don't begin with what the last ones ended with.
  if (!shown || areNew()) return
  const now = withSeenPage(programme())
  if (!isProjecting()) {
    // What is left out while nobody watches doesn't come back with the next screen.
    if (shown.mark === now.mark && getFilledHallIndex(now) < 0) now.setHall(darken(shown))
    return
  }
  const next = isFollowed(now) ? followChanges(shown, now) : takeFinishedEdit(shown, now)
  // An edit brings no other film.
  const { phase, newAddresses } = shown
  if (next !== shown) await show({ ...next, phase, newAddresses })
}

/** A countdown that has just been started is seen, also when it was made since the last step. */
export async function showStarted(widgetId: string): Promise<void> {
  const shown = getShown()
  const next = shown && isProjecting() && addOverlay(shown, programme(), widgetId)
  if (next && next !== shown) await show(next)
}

/** The programme at hand has come without anybody here asking for it: the hall goes on seeing what it saw. */
export function keepPageOnAir(): void {
  arrival = { mark: programme().mark, isSent: true }
}

/** The page has started anew with a programme that it had before: the hall is where it was, whatever that shows. */
export function resumeHall(hall: Hall | null = null): void {
  const { mark, widgetStates, setHall } = programme()
  arrival = { mark, isSent: false }
  // Countdowns have run on meanwhile, and some have run out.
  setHall(hall?.mark === mark ? { ...hall, widgetStates } : hall)
}

/** For a programme that is about to come back: the screens go on with this item of it. */
export function goOnAt(slideId: string | undefined): void {
  stoodAt = slideId
}

/**
 * Open windows go on with another programme. They keep what they show until there is something to show of the new one.
 * Where nothing was on the screens, they stay dark.
 */
export async function handOverWindows(): Promise<void> {
  const { mark, program, currentIndex, hall, setHall } = programme()
  const shown = getShown()
  const chosen = program.find(({ id }) => id === stoodAt) ?? program[currentIndex]
  const item = chosen && isPlaceholder(chosen) ? program[findFilled(program, currentIndex, 1)] : chosen
  const isKnown = mark === arrival?.mark || mark === hall?.mark
  const isOpened = !isKnown && item !== undefined
  if (!arrival?.isSent) arrival = undefined
  stoodAt = undefined
  if (!shown) {
    // Black stays black, and the first key shows the first page.
    if (hall && isOpened) setHall({ ...hallAt(programme()), slide: undefined, phase: 'black' })
  } else if (isOpened) {
    const sent = showItem(item.id)
    if (item !== chosen) goAlong()
    await sent
  } else {
    // It came from a phone, or is back in its place after such a visit, or somebody begins to write the next one. Whoever
    // watches keeps what they see, also a film that runs.
    await forgetOldPage()
  }
}
