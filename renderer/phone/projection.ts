import type { WidgetUpdate } from '../../bridge/phones/messages'
import type { ProjectionData } from '../../bridge/records/payload'
import type { VideoPlaybackState } from '../../bridge/records/program'
import type { BackgroundConfig } from '../../bridge/records/style'
import type { WidgetStates } from '../../bridge/records/widgets'
import { sameJson } from '../program/plain-data'
import { isSameBackground } from '../slides/background'
import {
  type ChangeDisplay,
  clearDisplay,
  type Display,
  EMPTY_DISPLAY,
  showPayload,
  takeVideoState,
  takeWidgetState,
} from '../slides/live'
import { keepKnownStates } from '../slides/widgets/known-states'
import { countUnseen } from '../slides/widgets/use-remaining-time'
import { bringDrawings, withDrawings } from './drawings'
import { usePhone } from './phone-store'

/** The projector view, while there is one. */
const watchers = new Set<ChangeDisplay>()

export function watchProjection(changeDisplay: ChangeDisplay): () => void {
  watchers.add(changeDisplay)
  return () => {
    watchers.delete(changeDisplay)
  }
}

function tell(change: (display: Display) => Display): void {
  for (const changeDisplay of watchers) changeDisplay(change)
}

/** The last record of every countdown, by which its time is known. */
let countdowns: WidgetStates = {}

/** What a view that opens now starts with. */
export function startProjection(): Display {
  const { projection } = usePhone.getState()
  const empty = { ...EMPTY_DISPLAY, widgetStates: countdowns }
  return projection ? showOnPhone(empty, projection) : empty
}

/** The last page as the service has it: as it was sent, with what has become of its countdowns since. */
let lastSent: ProjectionData | null | undefined

/** A page that is only sent again is older than the state of its film here. */
export function holdProjection(page: ProjectionData | null): void {
  if (page) bringDrawings(page, showDrawings)
  if (sameJson(page, lastSent)) return
  lastSent = page
  const projection = page && withDrawings(page)
  countdowns = { ...countdowns, ...keepKnownStates(countdowns, projection?.widgetStates) }
  usePhone.setState({ projection })
  tell((display) => (projection ? showOnPhone(display, projection) : clearDisplay(display)))
}

/** One has come for the page that is shown. */
function showDrawings(): void {
  const { projection: page } = usePhone.getState()
  if (!page) return
  const projection = withDrawings(page)
  usePhone.setState({ projection })
  tell((display) => showOnPhone(display, projection))
}

/** Films and countdowns go on under the page that is shown: no new page comes of them. */
export function holdVideoState(videoState: VideoPlaybackState): void {
  const { projection } = usePhone.getState()
  if (projection?.type !== 'video') return
  usePhone.setState({ projection: { ...projection, videoState } })
  tell((display) => takeVideoState(display, videoState))
}

export function holdWidgetState({ widgetId, state, runningFor = 0 }: WidgetUpdate): void {
  // It may begin behind black screens.
  if (state.isRunning) countUnseen(state, Date.now() - runningFor)
  countdowns = { ...countdowns, [widgetId]: state }
  if (lastSent?.widgetStates) {
    lastSent = { ...lastSent, widgetStates: { ...lastSent.widgetStates, [widgetId]: state } }
  }
  const { projection } = usePhone.getState()
  if (projection) {
    const widgetStates = { ...projection.widgetStates, [widgetId]: state }
    usePhone.setState({ projection: { ...projection, widgetStates } })
  }
  tell((display) => takeWidgetState(display, widgetId, state))
}

/** A page of points stays where it is, whatever is changed on it; a new tint alone is no new background. */
export function showOnPhone(display: Display, payload: ProjectionData): Display {
  const { current } = display
  const shown = showPayload(display, payload)
  const isTinted = isOnlyTinted(display.background, shown.background)
  const next = isTinted ? { ...shown, background: display.background } : shown
  if (!current || !next.current || !isSamePointsPage(current.data, payload)) return next
  const { background, canvas, widgetStates } = next
  return { ...display, background, canvas, widgetStates, current: { ...next.current, id: current.id } }
}

function isSamePointsPage(previous: ProjectionData, next: ProjectionData): boolean {
  const isPoints = [previous, next].every(
    ({ type, sermonProjectionType }) => type === 'sermon' && sermonProjectionType === 'points',
  )
  return isPoints && (previous.slideIndex ?? 0) === (next.slideIndex ?? 0)
}

function isOnlyTinted(previous: BackgroundConfig | null, next: BackgroundConfig | null): boolean {
  return (
    Boolean(previous && next) && isSameBackground({ ...previous, overlayColor: next?.overlayColor }, next)
  )
}
