import type { ProjectionProfile } from '../../../bridge/records/program'
import { DEFAULT_FORM } from '../../program/output-defaults'
import { DEFAULT_TELEPROMPTER_CONFIG } from '../../program/style'
import { CANVAS_PRESETS, STYLE_TEMPLATES } from '../../program/style-templates'

/** What the dialog for an output holds while it is open. */
export interface ProfileForm {
  readonly name: string
  readonly canvasWidth: number
  readonly canvasHeight: number
  /** the display whose size was taken: the output is meant for it */
  readonly displayId?: number
  /** into `CANVAS_PRESETS`; null for a size of one's own */
  readonly presetIndex: number | null
  readonly styleTemplateId: string | null
  readonly teleprompterEnabled: boolean
  readonly teleprompterLines: number
  /** percent */
  readonly teleprompterOpacity: number
}

export const createForm = (name: string): ProfileForm => ({ ...DEFAULT_FORM, name })

export function formOf({
  name,
  canvasWidth,
  canvasHeight,
  teleprompterConfig,
}: ProjectionProfile): ProfileForm {
  const { enabled, previewLines, previewOpacity } = teleprompterConfig ?? DEFAULT_TELEPROMPTER_CONFIG
  return {
    name,
    ...canvasOf(canvasWidth, canvasHeight),
    styleTemplateId: null,
    teleprompterEnabled: enabled,
    teleprompterLines: previewLines,
    teleprompterOpacity: previewOpacity,
  }
}

/** A canvas size together with the preset that has it. */
export function canvasOf(canvasWidth: number, canvasHeight: number) {
  const index = CANVAS_PRESETS.findIndex(
    ({ width, height }) => width === canvasWidth && height === canvasHeight,
  )
  return { canvasWidth, canvasHeight, presetIndex: index < 0 ? null : index }
}

function teleprompterOf(form: ProfileForm) {
  return {
    enabled: form.teleprompterEnabled,
    previewLines: form.teleprompterLines,
    previewOpacity: form.teleprompterOpacity,
    separator: DEFAULT_TELEPROMPTER_CONFIG.separator,
  }
}

const basicsOf = ({ name, canvasWidth, canvasHeight }: ProfileForm) => ({
  name: name.trim(),
  canvasWidth,
  canvasHeight,
})

/** An output as the form describes it. What it has no need of is left out. */
export function newProfileOf(form: ProfileForm): Omit<ProjectionProfile, 'id'> {
  const template = STYLE_TEMPLATES.find(({ id }) => id === form.styleTemplateId)
  return {
    ...basicsOf(form),
    ...(template && { styleOverrides: template.style }),
    ...(form.teleprompterEnabled && { teleprompterConfig: teleprompterOf(form) }),
  }
}

/** What the form changes in an output that exists. Its styles are edited elsewhere and stay. */
export const profileChangesOf = (form: ProfileForm) => ({
  ...basicsOf(form),
  teleprompterConfig: teleprompterOf(form),
})
