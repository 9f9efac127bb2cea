/*
 * Carries out what the pages ask of the screens: opening, closing, showing, clearing and keeping
 * films and widgets in step. Slides and clearings go to the phones through the hub and to the
 * output through the screens code. Requests that open, close, fill or clear a screen end with
 * keepScreensOnAir, after the change, so that it runs on the new state. Video and widget states
 * take a wider path, to the last pages, every screen window and the phones.
 */
import type { openOutputs, projection } from '../../bridge/contract'
import type { Handlers } from '../../bridge/handlers'
import { DEFAULT_OUTPUT } from '../../bridge/records/program'
import { broadcastProjectorState, broadcastVideoState, broadcastWidgetState } from '../sync/hub'
import { keepScreensOnAir } from '../unsaved/unsaved-work'
import { pushToEditor } from '../windows/current-editor'
import { keepFilms, recoverFilms } from '../windows/film-on-air'
import { noteWidgetState } from '../windows/running-countdowns'
import { safeSendToWindow } from '../windows/safe-send'
import {
  clearOnOutput,
  closeAllScreens,
  closeScreen,
  getLastPages,
  getOutputOf,
  getScreenWindow,
  getScreenWindows,
  isHallGuest,
  openAllScreens,
  openHall,
  openScreenOn,
  putOnDisplay,
  showOnOutput,
  takeOutputPlan,
} from '../windows/screens'

/** Pixels; the height follows the window. */
const SCREENSHOT_WIDTH = 320

/** Everything that reaches a screen passes through here, whichever window asked for it, and goes to the phones too. */
export const projectionHandlers: Handlers<typeof projection> = {
  // A hall screen that is already open is left as it is, so asking twice does no harm to what it
  // shows.
  openProjector: () => {
    if (!getScreenWindow(DEFAULT_OUTPUT)) openHall()
    keepScreensOnAir()
  },
  // The old screen is closed first, so the options apply to a newly opened one and not to a window
  // that is already there.
  openProjectorWithOptions: (_page, options) => {
    closeScreen(DEFAULT_OUTPUT)
    openHall(options)
    keepScreensOnAir()
  },
  closeProjector: () => {
    closeScreen(DEFAULT_OUTPUT)
    keepScreensOnAir()
  },
  projectSlide: (_page, data) => {
    broadcastProjectorState(data)
    showOnOutput(DEFAULT_OUTPUT, data)
    keepScreensOnAir()
  },
  clearProjector: () => {
    broadcastProjectorState(null)
    clearOnOutput(DEFAULT_OUTPUT)
    keepScreensOnAir()
  },
  sendNavigate: (_page, direction) => void pushToEditor('onNavigate', direction),

  openProjectorOnDisplay: (_page, profileId, displayId) => {
    openScreenOn(profileId, displayId)
    keepScreensOnAir()
  },
  // A screen that asks closes itself: its own output wins over the profileId it sends. For other
  // pages getOutputOf gives nothing, and the profileId decides.
  closeProjectorInstance: ({ sender }, profileId) => {
    closeScreen(getOutputOf(sender) ?? profileId)
    keepScreensOnAir()
  },
  projectSlideTo: (_page, profileId, data) => {
    broadcastProjectorState(data)
    showOnOutput(profileId, data)
    keepScreensOnAir()
  },
  clearProjectorInstance: (_page, profileId) => {
    broadcastProjectorState(null)
    clearOnOutput(profileId)
    keepScreensOnAir()
  },
  // Null stands for several cases: no window, one not yet visible, a guest in the hall on the
  // default output, or a picture that failed. The page can't tell them apart.
  captureProjectorScreenshot: async (_page, profileId) => {
    const window = getScreenWindow(profileId)
    // One that still opens has no picture yet.
    if (!window?.isVisible() || (profileId === DEFAULT_OUTPUT && isHallGuest())) return null
    try {
      // The window may close between the check and this call, so a failure is logged and answered
      // with null. The picture goes back as a data URL, which the page can show without a file.
      const image = await window.webContents.takeThumbnail(SCREENSHOT_WIDTH)
      return `data:image/png;base64,${image.toString('base64')}`
    } catch (error) {
      console.warn(`Failed to capture projector screenshot: ${error}`)
      return null
    }
  },

  broadcastVideoState: (_page, state) => {
    for (const page of getLastPages()) page.takeVideoState(state)
    for (const window of getScreenWindows()) safeSendToWindow(window, 'onVideoStateUpdate', state)
    broadcastVideoState(state)
  },
  // When the page gives no start, the clock is read once, here. The note and all windows then
  // share one moment, where a reading in each window could differ. The last pages and the phones
  // get the state without it.
  broadcastWidgetState: (_page, widgetId, state, startedAt = Date.now()) => {
    noteWidgetState(widgetId, state, startedAt)
    for (const page of getLastPages()) page.takeWidgetState(widgetId, state)
    for (const window of getScreenWindows()) {
      safeSendToWindow(window, 'onWidgetStateUpdate', widgetId, state, startedAt)
    }
    broadcastWidgetState(widgetId, state)
  },
}

/**
 * These requests concern all outputs together or the place of one. Taking a plan or keeping films
 * doesn't call keepScreensOnAir; opening, closing and moving do.
 */
export const openOutputHandlers: Handlers<typeof openOutputs> = {
  takePlan: (_page, plan) => takeOutputPlan(plan),
  openAll: () => {
    openAllScreens()
    keepScreensOnAir()
  },
  closeAll: () => {
    closeAllScreens()
    keepScreensOnAir()
  },
  putOnDisplay: (_page, profileId, displayId) => {
    // A null display from the page becomes undefined, so putOnDisplay is called as if none had
    // been named.
    putOnDisplay(profileId, displayId ?? undefined)
    keepScreensOnAir()
  },
  keepFilms: (_page, films) => keepFilms(films),
  recoverFilms,
}
