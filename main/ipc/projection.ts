import type { projection } from '../../bridge/contract'
import type { Handlers } from '../../bridge/handlers'
import { broadcastProjectorState, broadcastVideoState, broadcastWidgetState } from '../sync/hub'
import { pushToEditor } from '../windows/current-editor'
import {
  clearOnOutput,
  closeOutput,
  createProjectorOnDisplay,
  getOutputPages,
  getOutputWindow,
  getOutputWindows,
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
    console.log('[UI] OPEN_PROJECTOR clicked')
    if (!isProjectorOpen()) createProjectorWindow()
  },
  openProjectorWithOptions: (_page, options) => {
    console.log('[UI] OPEN_PROJECTOR_WITH_OPTIONS clicked:', options)
    createProjectorWindow(options)
  },
  closeProjector: () => {
    console.log('[UI] CLOSE_PROJECTOR clicked')
    closeProjectorWindow()
  },
  projectSlide: (_page, data) => {
    broadcastProjectorState(data)
    showOnProjector(data)
  },
  clearProjector: () => {
    broadcastProjectorState(null)
    clearOnProjector()
  },
  sendNavigate: (_page, direction) => void pushToEditor('onNavigate', direction),

  openProjectorOnDisplay: (_page, profileId, displayId) => {
    console.log('[UI] OPEN_PROJECTOR_ON_DISPLAY clicked:', profileId, displayId)
    createProjectorOnDisplay(profileId, displayId)
  },
  closeProjectorInstance: (_page, profileId) => {
    console.log('[UI] CLOSE_PROJECTOR_INSTANCE clicked:', profileId)
    closeOutput(profileId)
  },
  projectSlideTo: (_page, profileId, data) => {
    broadcastProjectorState(data)
    showOnOutput(profileId, data)
  },
  clearProjectorInstance: (_page, profileId) => {
    broadcastProjectorState(null)
    clearOnOutput(profileId)
  },
  captureProjectorScreenshot: async (_page, profileId) => {
    const window = getOutputWindow(profileId)
    // One that still opens has no picture yet.
    if (!window?.isVisible()) return null
    try {
      const image = await window.webContents.capturePage({ width: SCREENSHOT_WIDTH })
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
  broadcastWidgetState: (_page, widgetId, state) => {
    noteWidgetState(widgetId, state)
    for (const page of getPages()) page.takeWidgetState(widgetId, state)
    for (const window of getScreens()) safeSendToWindow(window, 'onWidgetStateUpdate', widgetId, state)
    broadcastWidgetState(widgetId, state)
  },
}

function getPages() {
  return [projectorPage, ...getOutputPages()]
}

function getScreens() {
  return [getProjectorWindow(), ...getOutputWindows()]
}
