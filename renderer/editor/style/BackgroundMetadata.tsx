import type { BackgroundResource, SlideStyle, StylePreset } from '../../../bridge/records'
import { MetadataEditor } from '../../backgrounds/MetadataEditor'
import { useThumbnailUrl } from '../../backgrounds/thumbnail-url'
import type { BackgroundLibrary } from '../../backgrounds/use-backgrounds'
import { resourcesAPI } from '../../system/resources'
import { usePresetKeeping } from './preset-keeping'

interface BackgroundMetadataProps {
  /** the background that was opened; none: the dialog is closed */
  readonly resource: BackgroundResource | null
  readonly library: BackgroundLibrary
  /** the style in effect, which can become a preset */
  readonly value: SlideStyle
  onPresetApply(preset: StylePreset): void
  onClose(): void
}

/** The metadata of a background of the library, opened from the style panel. */
export function BackgroundMetadata(props: BackgroundMetadataProps) {
  const { library, value, onPresetApply, onClose } = props
  const toThumbnailUrl = useThumbnailUrl()
  const { savingPreset, canKeepPresets, savePreset, deletePreset } = usePresetKeeping(value, library.reload)
  // Presets that were saved or deleted meanwhile come with the list.
  const resource = library.resources.find(({ id }) => id === props.resource?.id) ?? props.resource

  const thenReload = async (change: Promise<boolean>) => {
    const isDone = await change
    if (isDone) void library.reload()
    return isDone
  }
  return (
    <MetadataEditor
      open={props.resource !== null}
      resource={resource}
      previewUrl={resource ? toThumbnailUrl(resource) : undefined}
      stylePresets={resource?.stylePresets}
      onClose={onClose}
      onSave={(id, metadata) => thenReload(resourcesAPI.updateMetadata(id, metadata))}
      onReset={(id) => thenReload(resourcesAPI.resetMetadata(id))}
      onDelete={() => void library.reload()}
      onPresetApply={onPresetApply}
      {...(resource &&
        canKeepPresets(resource) && {
          onSavePreset: (mode: 'create' | 'update', selected?: StylePreset) =>
            void savePreset(resource.id, mode, selected),
          onDeletePreset: (preset: StylePreset) => deletePreset(resource.id, preset),
          savingPreset,
        })}
    />
  )
}
