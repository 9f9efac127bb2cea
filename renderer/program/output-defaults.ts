import { BUILT_IN_CANVAS } from './canvas'
import { DEFAULT_TELEPROMPTER_CONFIG } from './style'

/** The canvas of the built-in output, and of a profile whose size is missing. */
export const { width: DEFAULT_CANVAS_WIDTH, height: DEFAULT_CANVAS_HEIGHT } = BUILT_IN_CANVAS

/** What the dialog for a new output profile starts with. */
export const DEFAULT_FORM = {
  /** filled with the next free default name */
  name: '',
  canvasWidth: DEFAULT_CANVAS_WIDTH,
  canvasHeight: DEFAULT_CANVAS_HEIGHT,
  /** 16:9 */
  presetIndex: 0,
  styleTemplateId: null,
  teleprompterEnabled: DEFAULT_TELEPROMPTER_CONFIG.enabled,
  teleprompterLines: DEFAULT_TELEPROMPTER_CONFIG.previewLines,
  teleprompterOpacity: DEFAULT_TELEPROMPTER_CONFIG.previewOpacity,
} as const
