import type {
  DisplayInfo,
  NavigateDirection,
  ProjectionData,
  ProjectorInstanceStatus,
  ProjectorOptions,
  VideoPlaybackState,
  WidgetRuntimeState,
} from '../records'
import { lastingPush, message, push, remover, request } from './rows'

/** What the screens show: one window for each display, and what moves in them. The single projector is the built-in output. */
export const projection = {
  openProjector: request<() => void>('OPEN_PROJECTOR'),
  openProjectorWithOptions: request<(options: ProjectorOptions) => void>('OPEN_PROJECTOR_WITH_OPTIONS'),
  closeProjector: request<() => void>('CLOSE_PROJECTOR'),
  projectSlide: request<(data: ProjectionData) => void>('PROJECT_SLIDE'),
  clearProjector: request<() => void>('CLEAR_PROJECTOR'),
  /** whether people see the hall's page */
  onProjectorStatus: lastingPush<[isOpen: boolean]>('PROJECTOR_STATUS'),
  onShowSlide: lastingPush<[data: ProjectionData]>('SHOW_SLIDE'),
  onClearSlide: lastingPush('CLEAR_SLIDE'),

  /** from a projector page to the editor, which steps through the programme */
  sendNavigate: message<(direction: NavigateDirection) => void>('PROJECTOR_NAVIGATE'),
  onNavigate: push<[direction: NavigateDirection]>('PROJECTOR_NAVIGATE'),

  openProjectorOnDisplay:
    request<(profileId: string, displayId: number) => void>('OPEN_PROJECTOR_ON_DISPLAY'),
  closeProjectorInstance: request<(profileId: string) => void>('CLOSE_PROJECTOR_INSTANCE'),
  projectSlideTo: request<(profileId: string, data: ProjectionData) => void>('PROJECT_SLIDE_TO'),
  clearProjectorInstance: request<(profileId: string) => void>('CLEAR_PROJECTOR_INSTANCE'),
  onProjectorInstanceStatus: lastingPush<[status: ProjectorInstanceStatus]>('PROJECTOR_INSTANCE_STATUS'),
  /** a PNG image as a data address */
  captureProjectorScreenshot: request<(profileId: string) => string | null>('CAPTURE_PROJECTOR_SCREENSHOT'),

  broadcastVideoState: message<(state: VideoPlaybackState) => void>('BROADCAST_VIDEO_STATE'),
  onVideoStateUpdate: push<[state: VideoPlaybackState]>('BROADCAST_VIDEO_STATE'),
  /** `startedAt`: when the operator set it, in milliseconds since 1970 */
  broadcastWidgetState:
    message<(widgetId: string, state: WidgetRuntimeState, startedAt?: number) => void>(
      'BROADCAST_WIDGET_STATE',
    ),
  onWidgetStateUpdate:
    push<[widgetId: string, state: WidgetRuntimeState, startedAt?: number]>('BROADCAST_WIDGET_STATE'),
}

export const displays = {
  getDisplays: request<() => readonly DisplayInfo[]>('GET_DISPLAYS'),
  /** shows each display its number for a moment */
  identifyDisplays: request<() => void>('IDENTIFY_DISPLAYS'),
  onDisplayChanged: push<[displays: readonly DisplayInfo[]]>('DISPLAY_CHANGED'),
}

/** Keys that the main process takes before the page sees them. */
export const shortcuts = {
  /** `isSecondHalf`: of a double press, which closes no screen */
  onEscape: lastingPush<[isSecondHalf: boolean]>('SHORTCUT_ESCAPE'),
  offEscape: remover('SHORTCUT_ESCAPE'),
  onShortcutNew: push('SHORTCUT_NEW'),
  onShortcutSave: push('SHORTCUT_SAVE'),
  onShortcutSaveAs: push('SHORTCUT_SAVE_AS'),
  onShortcutOpen: push('SHORTCUT_OPEN'),
  onShortcutToggleEditor: push('SHORTCUT_TOGGLE_EDITOR'),
  onShortcutToggleStyle: push('SHORTCUT_TOGGLE_STYLE'),
  onShortcutToggleBoth: push('SHORTCUT_TOGGLE_BOTH'),
  onShortcutToggleCloud: push('SHORTCUT_TOGGLE_CLOUD'),
  onShortcutSyncPanel: push('SHORTCUT_SYNC_PANEL'),
  onShortcutProjectCurrent: push('SHORTCUT_PROJECT_CURRENT'),
  onShortcutClearProjector: push('SHORTCUT_CLEAR_PROJECTOR'),
  /** -3 to 5 */
  onZoomChanged: push<[level: number]>('ZOOM_CHANGED'),
}
