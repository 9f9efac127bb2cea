import type { Sender } from '../../bridge/handlers'
import type { ProjectionData, ProjectorInstanceStatus, ProjectorOptions } from '../../bridge/records'
import { DEFAULT_OUTPUT } from '../../bridge/records/program'
import {
  chooseDisplay,
  closeAll,
  closeOutput,
  connect,
  type Facts,
  findHome,
  isConnected,
  isOperatorsDisplay,
  isPlainWindow,
  lightHall,
  listWaiting,
  NO_FACTS,
  type OutputPlan,
  openAll,
  openOutput,
  type Seat,
  seatAll,
  takePlan,
  type Wishes,
} from '../../bridge/seats'
import { type BrowserWindow, type Display, type KeyRow, screen } from '../../shell'
import { pushToEditor } from './current-editor'
import { readDisplayMemory, rememberDisplays } from './display-memory'
import { LastPage } from './last-page'
import { getOperatorDisplayId } from './operator-display'
import { handOnKeys, isSecondHalf, operatorKeys } from './operator-keys'
import { safeSendToWindow } from './safe-send'
import { centreIn, fillDisplay, openScreen, ScreenWindow } from './screen-window'

/** The window of one display, which shows what the plan has for that. */
interface Screen {
  seat: Seat
  readonly life: ScreenWindow
}

/** What is wanted, and what is there: the seats follow from it. */
let facts: Facts = NO_FACTS

/** By display id. */
const screens = new Map<number, Screen>()

/** By output, also for those that aren't open yet. That of the hall's page stays: the next F5 doesn't start with black. */
const lastPages = new Map<string, LastPage>()

/** What the editor knows of each output. */
const reported = new Map<string, ProjectorInstanceStatus>()

/** How the hall's page is placed where it covers the operator's own display. */
let hallOptions: ProjectorOptions = {}

// ---- The one way to open, close and move a window ----

/** Something has happened: the plan is made anew, and the windows follow it. */
function change(happen: (facts: Facts) => Facts, takesFocus = false): void {
  const { memory } = facts.memory === NO_FACTS.memory ? { memory: readDisplayMemory() } : facts
  facts = happen(connect({ ...facts, memory }, listDisplays()))
  if (facts.memory !== memory) rememberDisplays(facts.memory)
  seatWindows(seatAll(facts), takesFocus)
  reportOutputs()
}

/** Whoever moves the editor during a service makes no other display theirs: what is lit there would leave it. */
function listDisplays(): Facts['displays'] {
  const displays = screen.getAllDisplays()
  const known = facts.displays.find(({ isOperators }) => isOperators)?.id
  const isKept = screens.size > 0 && displays.some(({ id }) => id === known)
  const operatorId = isKept ? known : getOperatorDisplayId()
  return displays.map(({ id, internal }) => ({ id, isPrimary: internal, isOperators: id === operatorId }))
}

/** A display that is lit already keeps its window, which shows another page: it is never dark in between. */
function seatWindows(seats: readonly Seat[], takesFocus: boolean): void {
  const isLit = (displayId: number) => seats.some((seat) => seat.displayId === displayId)
  const leaving = new Set([...screens.values()].filter(({ seat }) => !isLit(seat.displayId)))
  for (const { seat } of leaving) screens.delete(seat.displayId)
  for (const seat of seats) {
    const current = screens.get(seat.displayId)
    // Over the editor it opens anew: one that is always on top would keep the operator out.
    const mover = [...leaving].find(
      (other) => other.seat.id === seat.id && !isOperatorsDisplay(facts, seat.displayId),
    )
    if (current) goOnAs(current, seat)
    else if (mover) moveTo(mover, seat)
    else openOn(seat, takesFocus)
    if (!current && mover) leaving.delete(mover)
  }
  for (const { life } of leaving) life.close()
}

function goOnAs(current: Screen, seat: Seat): void {
  const { id: before } = current.seat
  current.seat = seat
  if (before === seat.id) return
  const page = lastPages.get(seat.id) ?? lastPages.get(before)
  if (page) lastPages.set(seat.id, page)
  const { window } = current.life
  window?.setTitle(titleOf(seat.id))
  const data = page?.read()
  if (data) safeSendToWindow(window, 'onShowSlide', data)
}

function moveTo(mover: Screen, seat: Seat): void {
  mover.seat = seat
  screens.set(seat.displayId, mover)
  fillDisplay(mover.life.window, findDisplay(seat.displayId).bounds)
}

function openOn(seat: Seat, takesFocus: boolean): void {
  const life = new ScreenWindow({
    describe: () => ` [${opened.seat.id}]`,
    open: (takesFocus) => openWindow(opened, takesFocus),
    crashed: reportOutputs,
    returned: reportOutputs,
    closed: () => {
      screens.delete(opened.seat.displayId)
      closeScreen(opened.seat.id)
    },
  })
  const opened: Screen = { seat, life }
  screens.set(seat.displayId, opened)
  life.open(takesFocus)
}

function openWindow(opened: Screen, wantsFocus: boolean): BrowserWindow {
  const { id, displayId } = opened.seat
  const display = findDisplay(displayId)
  const isCovering = isOperatorsDisplay(facts, displayId)
  const isHall = id === DEFAULT_OUTPUT
  const { windowed, fullscreenOnPrimary } = hallOptions
  const isFramed = isHall && (windowed || (isCovering && !fullscreenOnPrimary)) === true
  const window = openScreen({
    bounds: isFramed ? centreIn(display.workArea) : display.bounds,
    isFramed,
    title: titleOf(id),
    profileId: isHall ? undefined : id,
    // On the operator's display they must be able to bring the editor to the front.
    alwaysOnTop: !isCovering && !isFramed,
    skipTaskbar: !isCovering && !isHall,
    // On displays of their own, outputs open while the operator goes on typing in the editor.
    takesFocus: wantsFocus || isCovering,
    readPage: () => lastPages.get(opened.seat.id)?.read(),
  })
  window.webContents.setKeyTable(screenKeys(opened, window))
  const tellOfSilence = (unresponsive: boolean) => {
    const { id: profileId, displayId, look } = opened.seat
    console.warn(`投影窗口${unresponsive ? '无响应' : '恢复响应'} [${profileId}]`)
    const status = { profileId, isOpen: true, unresponsive, displayId, look }
    pushToEditor('onProjectorInstanceStatus', status)
  }
  window.on('unresponsive', () => tellOfSilence(true))
  window.on('responsive', () => tellOfSilence(false))
  window.webContents.on('redrawn', () => pushToEditor('onRedrawn', opened.seat.id))
  return window
}

const titleOf = (id: string) => (id === DEFAULT_OUTPUT ? '投影显示' : `投影 - ${id}`)

const findDisplay = (displayId: number) =>
  screen.getAllDisplays().find(({ id }) => id === displayId) ?? screen.getPrimaryDisplay()

/** The operator's keys work here too, since this window may have the focus. */
function screenKeys(opened: Screen, window: BrowserWindow): KeyRow[] {
  const developerTools: KeyRow[] = [
    { key: 'i', mod: true, shift: true, alt: 'any', press: () => window.webContents.toggleDevTools() },
  ]
  return [
    ...(process.env.NODE_ENV === 'development' ? developerTools : []),
    projectorKey,
    ...operatorKeys,
    ...handOnKeys(
      window,
      () => opened.seat.id,
      () => closeScreen(opened.seat.id),
    ),
  ]
}

// ---- What happens ----

/** F5: closes every screen, or opens the hall's on what the operator has before them. */
export function toggleProjector(): void {
  if (screens.size > 0) {
    closeAllScreens()
  } else {
    openHall({ fullscreenOnPrimary: true })
    pushToEditor('onShortcutProjectCurrent')
  }
}

export const projectorKey: KeyRow = {
  key: 'F5',
  press: (input) => isSecondHalf(input) || toggleProjector(),
}

/** Where the hall's page is best seen, or on the display that is asked for. */
export function openHall(options: ProjectorOptions = {}): void {
  hallOptions = options
  const { displayId } = options
  change((now) => {
    if (displayId === undefined) return lightHall(now)
    return openOutput(chooseDisplay(now, DEFAULT_OUTPUT, displayId), DEFAULT_OUTPUT)
  }, true)
}

/** An open output stays where it is. */
export function openScreenOn(id: string, displayId: number): void {
  // Whoever opens one that waits for its display is told so again.
  reported.delete(id)
  change((now) => {
    if (getScreen(id)) return now
    const isAtHome = isPlainWindow(id) || findHome(now, id) === displayId
    return openOutput(isAtHome ? now : chooseDisplay(now, id, displayId), id)
  })
}

export const openAllScreens = () => change(openAll)

export const closeScreen = (id: string) => change((now) => closeOutput(now, id))

export function closeAllScreens(): void {
  change(closeAll)
  for (const id of lastPages.keys()) if (id !== DEFAULT_OUTPUT) lastPages.delete(id)
}

export const putOnDisplay = (id: string, displayId?: number) =>
  change((now) => chooseDisplay(now, id, displayId))

export function takeOutputPlan(plan: OutputPlan): void {
  // Where the hall's page takes over a lit display now, people go on seeing what is there, and not that of an earlier F5.
  const isHallClosed = !facts.wishes.open.includes(DEFAULT_OUTPUT)
  if (isHallClosed && hasOpenScreens()) lastPages.delete(DEFAULT_OUTPUT)
  change((now) => takePlan(now, plan))
}

/** Displays have come or gone. */
export const followCables = () => change((now) => now)

export function followDisplay({ id, bounds }: Display): void {
  fillDisplay(screens.get(id)?.life.window, bounds)
}

// ---- What the editor knows ----

/** Tells an editor page that has just started. */
export function reportAnew(): void {
  reported.clear()
  reportOutputs()
}

function reportOutputs(): void {
  // What has been uncovered comes before the one that has closed: the editor never takes a lit display for dark.
  const ids = [
    ...[...screens.values()].map(({ seat }) => seat.id),
    ...facts.plan.outputs.map(({ id }) => id),
    ...listWaiting(facts).map(({ id }) => id),
    ...reported.keys(),
  ]
  for (const profileId of new Set(ids)) {
    const status = describeOutput(profileId)
    // When it is uncovered, there will be another one.
    if (status.displayTaken) lastPages.delete(profileId)
    const before = reported.get(profileId)
    if (JSON.stringify(status) === JSON.stringify(before)) continue
    reported.set(profileId, status)
    // The hall's page is kept for the next F5.
    const isKept = isLive(status) || profileId === DEFAULT_OUTPUT
    if (!isKept && (!before || isLive(before))) lastPages.delete(profileId)
    pushToEditor('onProjectorInstanceStatus', status)
    if (profileId === DEFAULT_OUTPUT && status.isOpen !== (before?.isOpen ?? false))
      pushToEditor('onProjectorStatus', status.isOpen)
  }
}

const isLive = ({ isOpen, crashed, displayDisconnected }: ProjectorInstanceStatus) =>
  isOpen || crashed || displayDisconnected

function describeOutput(profileId: string): ProjectorInstanceStatus {
  const seated = getScreen(profileId)
  if (seated) {
    const { displayId, look } = seated.seat
    if (!seated.life.window) return { profileId, isOpen: false, crashed: true }
    return { profileId, isOpen: true, displayId, look }
  }
  const waiting = listWaiting(facts).find(({ id }) => id === profileId)
  if (!waiting) return { profileId, isOpen: false, displayId: findHome(facts, profileId) }
  const { displayId } = waiting
  const why = isConnected(facts, displayId) ? { displayTaken: true } : { displayDisconnected: true }
  return { profileId, isOpen: false, ...why, displayId }
}

// ---- Pages ----

export function showOnOutput(id: string, data: ProjectionData): void {
  const page = new LastPage()
  page.show(data)
  lastPages.set(id, page)
  safeSendToWindow(getScreenWindow(id), 'onShowSlide', data)
}

export function clearOnOutput(id: string): void {
  lastPages.delete(id)
  safeSendToWindow(getScreenWindow(id), 'onClearSlide')
}

export const getLastPages = (): LastPage[] => [...lastPages.values()]

// ---- Who is there ----

const getScreen = (id: string) => [...screens.values()].find(({ seat }) => seat.id === id)

export const getScreenWindow = (id: string): BrowserWindow | null => getScreen(id)?.life.window ?? null

/** A page knows the name its output had when it opened; by now it may have another. */
export const getOutputOf = (page: Sender): string | undefined =>
  [...screens.values()].find(({ life }) => life.window?.webContents.id === page.id)?.seat.id

export const getScreenWindows = (): BrowserWindow[] =>
  [...screens.values()].flatMap(({ life }) => life.window ?? [])

/** Also while one only waits for its display. */
export const hasOpenScreens = () => seatAll(facts).length > 0 || listWaiting(facts).length > 0

/** The hall's page is seen, but not on a display of its own. */
export const isHallGuest = () => facts.wishes.guest !== undefined

// ---- After the program has died in the middle of a service ----

/** What the hall sees. */
export interface ScreensOnAir {
  readonly plan: OutputPlan
  readonly wishes: Wishes
  readonly pages: Readonly<Record<string, ProjectionData | undefined>>
}

/** Nothing while every screen is closed. */
export function readScreensOnAir(): ScreensOnAir | undefined {
  const { plan, wishes } = facts
  const pages = Object.fromEntries([...lastPages].map(([id, page]) => [id, page.read()]))
  return hasOpenScreens() ? { plan, wishes, pages } : undefined
}

/** Opens them where they were, each on its page. The operator may have been quicker. */
export function reopenScreens({ plan, wishes, pages }: ScreensOnAir): void {
  // An earlier version has kept no wishes.
  if (!wishes || hasOpenScreens()) return
  for (const [id, page] of Object.entries(pages)) if (page) showOnOutput(id, stopFilm(page))
  change((now) => connect({ ...now, plan, wishes }, now.displays))
}

/** The editor doesn't know any more that it ran. */
const stopFilm = (page: ProjectionData): ProjectionData =>
  page.videoState ? { ...page, videoState: { ...page.videoState, isPlaying: false } } : page
