import type { openOutputs, projection } from '../../bridge/contract'
import type { Handlers } from '../../bridge/handlers'
import { broadcastProjectorState, broadcastVideoState, broadcastWidgetState } from '../sync/hub'
import { keepScreensOnAir } from '../unsaved/unsaved-work'
import { pushToEditor } from '../windows/current-editor'
import { keepFilms, recoverFilms } from '../windows/film-on-air'
import {
  clearOnOutput,
  closeOutput,
  createProjectorOnDisplay,
  getOutputOf,
  getOutputPages,
  getOutputWindow,
  getOutputWindows,
  renameOutputs,
  replaceProjector,
  showOnOutput,
} from '../windows/output-windows'
import {
  clearOnProjector,
  closeProjectorWindow,
  createProjectorWindow,
  getProjectorWindow,
  isProjectorOpen,
  projectorPage,
  showOnProjector,
} from '../windows/projector-window'
import { noteWidgetState } from '../windows/running-countdowns'
import { safeSendToWindow } from '../windows/safe-send'

/** Pixels; the height follows the window. */
const SCREENSHOT_WIDTH = 320

/** Everything that reaches a screen passes through here, whichever window asked for it, and goes to the phones too. */
export const projectionHandlers: Handlers<typeof projection> = {
  openProjector: () => {
    if (!isProjectorOpen()) createProjectorWindow()
    keepScreensOnAir()
  },
  openProjectorWithOptions: (_page, options) => {
    createProjectorWindow(options)
    keepScreensOnAir()
  },
  closeProjector: () => {
    closeProjectorWindow()
    keepScreensOnAir()
  },
  projectSlide: (_page, data) => {
    broadcastProjectorState(data)
    showOnProjector(data)
    keepScreensOnAir()
  },
  clearProjector: () => {
    broadcastProjectorState(null)
    clearOnProjector()
    keepScreensOnAir()
  },
  sendNavigate: (_page, direction) => void pushToEditor('onNavigate', direction),

  openProjectorOnDisplay: (_page, profileId, displayId) => {
    createProjectorOnDisplay(profileId, displayId)
    keepScreensOnAir()
  },
  closeProjectorInstance: ({ sender }, profileId) => {
    closeOutput(getOutputOf(sender) ?? profileId)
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
  captureProjectorScreenshot: async (_page, profileId) => {
    const window = getOutputWindow(profileId)
    // One that still opens has no picture yet.
    if (!window?.isVisible()) return null
    try {
      const image = await window.webContents.takeThumbnail(SCREENSHOT_WIDTH)
      return `data:image/png;base64,${image.toString('base64')}`
    } catch (error) {
      console.warn(`Failed to capture projector screenshot: ${error}`)
      return null
    }
  },

  broadcastVideoState: (_page, state) => {
    for (const page of getPages()) page.takeVideoState(state)
    for (const window of getScreens()) safeSendToWindow(window, 'onVideoStateUpdate', state)
    broadcastVideoState(state)
  },
  broadcastWidgetState: (_page, widgetId, state, startedAt = Date.now()) => {
    noteWidgetState(widgetId, state, startedAt)
    for (const page of getPages()) page.takeWidgetState(widgetId, state)
    for (const window of getScreens()) {
      safeSendToWindow(window, 'onWidgetStateUpdate', widgetId, state, startedAt)
    }
    broadcastWidgetState(widgetId, state)
  },
}

export const openOutputHandlers: Handlers<typeof openOutputs> = {
  rename: (_page, names) => renameOutputs(names),
  replaceProjector: (_page, profileIds) => replaceProjector(profileIds),
  keepFilms: (_page, films) => keepFilms(films),
  recoverFilms,
}

function getPages() {
  return [projectorPage, ...getOutputPages()]
}

function getScreens() {
  return [getProjectorWindow(), ...getOutputWindows()]
}
