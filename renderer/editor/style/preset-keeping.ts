/*
 * Turns the style on the panel into a preset and saves or deletes presets in the cloud. Saving
 * first builds a draft from the style and the canvas size; deleting sends only what identifies the
 * preset. Both then run through one helper, which holds the busy flag, shows the outcome as a
 * message and reloads the presets after success. What a failure says is decided by a separate
 * function for each of the two actions.
 */
import { App } from 'antd'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { messageOf } from '../../../bridge/message-of'
import { failureCodeOf } from '../../../bridge/platform/ask'
import type {
  BackgroundResource,
  SlideStyle,
  StylePreset,
  StylePresetConfig,
  StylePresetDraft,
} from '../../../bridge/records'
import { describe, say, says } from '../../../bridge/say'
import { useAuthStore } from '../../cloud/auth'
import type { CanvasSize } from '../../program/canvas'
import { without } from '../../program/plain-data'
import { cloudAPI } from '../../system/cloud'
import { putIntoWords } from '../../texts/from-main'
import { useCanvasSize } from '../preview/displayed'

/** Presets are kept for everybody, so only backgrounds that everybody has can carry them. */
const isPublished = ({ source, spaceId }: BackgroundResource) => source === 'cloud' && !spaceId

/** The panel's style as a preset: all of it but which background it lies on. */
function toPresetDraft(style: SlideStyle, canvas: CanvasSize, replaced?: StylePreset): StylePresetDraft {
  const { background, text, layout, transition } = style
  // These four fields tell which background it is; what remains is its look. Without a background,
  // or with nothing left, the draft has no background key at all.
  const look = background ? without(background, 'type', 'path', 'resourceId', 'cloudRef') : {}
  const style_config: StylePresetConfig = {
    ...(Object.keys(look).length > 0 && { background: look }),
    text,
    layout,
    transition,
  }
  // An update replaces only the look. Name, default mark and canvas size stay those of the old
  // preset, even when the panel now shows a canvas of another size.
  if (replaced) {
    return {
      name: replaced.name,
      description: replaced.description,
      is_default: replaced.isDefault,
      canvas_width: replaced.canvasWidth,
      canvas_height: replaced.canvasHeight,
      style_config,
    }
  }
  // A new preset is a default for the present canvas, and findBestPreset prefers defaults.
  return {
    name: `${canvas.width}×${canvas.height} 样式`,
    is_default: true,
    canvas_width: canvas.width,
    canvas_height: canvas.height,
    style_config,
  }
}

/** Saves the panel's style as a preset of a published background, and takes presets away again. */
export function usePresetKeeping(style: SlideStyle, reload: () => Promise<void>) {
  const { t } = useTranslation('editor')
  const { message } = App.useApp()
  const canvas = useCanvasSize()
  const isSignedIn = useAuthStore((state) => state.user !== null)
  const [savingPreset, setSaving] = useState(false)

  // Takes the request as a function, so that it starts only after the busy flag is set. Errors end
  // here as a message and aren't passed on to the caller.
  const keep = async (work: () => Promise<unknown>, success: string, explain: (error: unknown) => string) => {
    setSaving(true)
    try {
      await work()
      message.success(success)
      await reload()
    } catch (error) {
      message.error(explain(error))
    }
    // Reached after success and failure alike, because the catch above doesn't rethrow.
    setSaving(false)
  }

  const explainSave = (error: unknown) => {
    // This error already carries its own wording, so it is shown without the general "save failed"
    // around it.
    if (says(error, 'presets-need-published')) return messageOf(error)
    if (failureCodeOf(error) !== 'not-found')
      return putIntoWords(say('save-failed', { reason: describe(error) }))
    // The background no longer exists, so the list on show is out of date. The reload isn't
    // awaited, since the message has to be returned at once.
    void reload()
    return putIntoWords(say('preset-background-gone'))
  }

  const explainDelete = (error: unknown) => {
    // Somebody else may have deleted it before.
    void reload()
    return putIntoWords(say('delete-failed', { reason: describe(error) }))
  }

  return {
    savingPreset,
    canKeepPresets: (resource: BackgroundResource | undefined) =>
      isSignedIn && resource !== undefined && isPublished(resource),
    savePreset: (resourceId: string, mode: 'create' | 'update', selected?: StylePreset) => {
      // An update needs a chosen preset. Without one there is only a warning: no request is sent
      // and the busy flag stays as it is.
      if (mode === 'update' && !selected) return void message.warning(t('metadata.presetToUpdate'))
      // In create mode a selected preset is ignored, or the new one would take over its name and
      // size.
      const draft = toPresetDraft(style, canvas, mode === 'update' ? selected : undefined)
      const success = t(mode === 'update' ? 'metadata.presetUpdated' : 'metadata.presetSaved')
      return keep(() => cloudAPI.saveBgStylePreset(resourceId, draft), success, explainSave)
    },
    deletePreset: (resourceId: string, preset: StylePreset) => {
      const { id, name, canvasWidth, canvasHeight, isDefault } = preset
      const key = { id, name, canvasWidth, canvasHeight, isDefault }
      return keep(
        () => cloudAPI.deleteBgStylePreset(resourceId, key),
        t('metadata.presetDeleted'),
        explainDelete,
      )
    },
  }
}
