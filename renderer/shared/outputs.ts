/** The canvas of the built-in output, and of a profile whose size is missing. */
export const DEFAULT_CANVAS_WIDTH = 1920
export const DEFAULT_CANVAS_HEIGHT = 1080

/** What the dialog for a new output profile starts with. */
export const DEFAULT_FORM = {
  /** filled with the next free default name */
  name: '',
  canvasWidth: DEFAULT_CANVAS_WIDTH,
  canvasHeight: DEFAULT_CANVAS_HEIGHT,
  /** 16:9 */
  presetIndex: 0,
  styleTemplateId: null,
  teleprompterEnabled: false,
  teleprompterLines: 2,
  /** percent */
  teleprompterOpacity: 50,
} as const
