import type { ProjectionData } from '../../../bridge/records/payload'
import type { VideoPlaybackState } from '../../../bridge/records/program'
import type { BackgroundConfig } from '../../../bridge/records/style'
import type { RunningCountdown, WidgetRuntimeState, WidgetStates } from '../../../bridge/records/widgets'
import { sameJson, without } from '../../program/plain-data'
import { isSameBackground } from '../background'
import { isSermonRevealOnlyUpdate } from '../reveal'
import { keepKnownStates } from '../widgets/known-states'
import { countUnseen, joinCountdowns } from '../widgets/use-remaining-time'
import type { Size } from './canvas-placement'

/** One page on its way over the screen. */
export interface SlideLayer {
  readonly id: number
  readonly data: ProjectionData
}

/** What the screen shows: the page, the one it replaces, and what lies behind both. Nothing without a page. */
export interface Display {
  readonly background: BackgroundConfig | null
  readonly current?: SlideLayer
  readonly exiting?: SlideLayer
  readonly hasEntered: boolean
  readonly lastLayerId: number
  /** kept when the screen is cleared */
  readonly canvas?: Size
  /** the last state of every countdown, on show or not */
  readonly widgetStates: WidgetStates
}

export const EMPTY_DISPLAY: Display = {
  background: null,
  hasEntered: false,
  lastLayerId: 0,
  widgetStates: {},
}

/** An empty screen that knows since when each countdown has been running. */
export function startDisplay(countdowns: readonly RunningCountdown[]): Display {
  return { ...EMPTY_DISPLAY, widgetStates: joinCountdowns(countdowns) }
}

export function showPayload(display: Display, payload: ProjectionData): Display {
  const { current } = display
  const data = withKnownWidgetStates(payload, display.widgetStates)
  // Quick steps project their last page twice: it must not fade into itself.
  if (current && sameJson(current.data, data)) return display
  if (current && isSermonRevealOnlyUpdate(current.data, data)) {
    return { ...display, current: { ...current, data } }
  }
  const background = data.style?.background ?? null
  const { canvasWidth: width, canvasHeight: height } = data
  return {
    ...display,
    ...changePage(display, data),
    background: isSameBackground(display.background, background) ? display.background : background,
    canvas: width && height ? { width, height } : display.canvas,
    widgetStates: { ...display.widgetStates, ...data.widgetStates },
  }
}

export function clearDisplay({ canvas, lastLayerId, widgetStates }: Display): Display {
  return { ...EMPTY_DISPLAY, canvas, lastLayerId, widgetStates }
}

/** Both steps of a hand-over name their layer: the next payload may have come in between. */
export function enterLayer(display: Display, layerId: number): Display {
  return display.current?.id === layerId ? { ...display, hasEntered: true } : display
}

export function dropExitingLayer(display: Display, layerId: number): Display {
  return display.exiting?.id === layerId ? { ...display, exiting: undefined } : display
}

export function takeVideoState(display: Display, videoState: VideoPlaybackState): Display {
  const { current } = display
  if (current?.data.type !== 'video') return display
  return { ...display, current: { ...current, data: { ...current.data, videoState } } }
}

/** `startedAt`, in milliseconds since 1970, lets a countdown show the same second on every screen. */
export function takeWidgetState(
  display: Display,
  widgetId: string,
  state: WidgetRuntimeState,
  startedAt?: number,
): Display {
  const { current } = display
  const isShown = current?.data.widgets?.some(({ id }) => id === widgetId)
  if (startedAt !== undefined || !isShown) countUnseen(state, startedAt)
  const known = { ...display, widgetStates: { ...display.widgetStates, [widgetId]: state } }
  if (!current) return known
  const widgetStates = { ...current.data.widgetStates, [widgetId]: state }
  return { ...known, current: { ...current, data: { ...current.data, widgetStates } } }
}

/** Where the file of a video item stands in its payload. */
export function videoPath(data: ProjectionData): string {
  return data.videoUrl || data.content || ''
}

type Layers = Pick<Display, 'current' | 'exiting' | 'hasEntered' | 'lastLayerId'>

function changePage(display: Display, data: ProjectionData): Partial<Layers> {
  const { current } = display
  if (current && isSameVideo(current.data, data)) return keepPlaying(current, data)
  if (current && isSamePage(current.data, data)) return { current: { ...current, data } }
  return changeLayers(display, data)
}

/** Also while others come and go beside it. Within the same pages, like words are a chorus that is sung again. */
function isSamePage(previous: ProjectionData, next: ProjectionData): boolean {
  const { slideIndex, totalSlides } = next
  const place = previous.totalSlides === totalSlides ? {} : { slideIndex, totalSlides }
  return sameJson(withoutLooks({ ...previous, ...place }), withoutLooks(next))
}

/**
 * Without its looks and what stands around it: a page that fades into itself at every step of a slider can't be read
 * until the operator lets go.
 */
const withoutLooks = (data: ProjectionData) =>
  without(data, 'style', 'widgets', 'widgetStates', 'teleprompter', 'canvasWidth', 'canvasHeight')

function changeLayers({ current, exiting, hasEntered, lastLayerId }: Display, data: ProjectionData): Layers {
  const id = lastLayerId + 1
  // A page that nobody has seen yet leaves the screen to the one before it.
  const previous = hasEntered ? current : exiting
  return { current: { id, data }, exiting: previous, hasEntered: false, lastLayerId: id }
}

/**
 * The editor projects a video again whenever its position is stored; a new player each time would start over. A state
 * that says nothing new is old by now and must not pull the player back.
 */
function keepPlaying(current: SlideLayer, data: ProjectionData): Pick<Display, 'current'> {
  const { videoState } = current.data
  const isUnchanged = sameJson(videoState, data.videoState)
  return { current: { ...current, data: isUnchanged ? { ...data, videoState } : data } }
}

/** Its title may have been corrected. For another item with the same film, the state tells where the player has to go. */
function isSameVideo(previous: ProjectionData, next: ProjectionData): boolean {
  return previous.type === 'video' && next.type === 'video' && videoPath(previous) === videoPath(next)
}

function withKnownWidgetStates(data: ProjectionData, known: WidgetStates): ProjectionData {
  return data.widgetStates ? { ...data, widgetStates: keepKnownStates(known, data.widgetStates) } : data
}
