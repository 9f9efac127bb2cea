/*
 * Lets the operator import a film, set its title, sound, speed and overlay text, and put it into
 * the running order. The import and the controls all write into one set of form fields. From these
 * a memoised item is built, which is shown in the preview and, on finishing, is either added as a
 * new slide or merged into the edited one. While a file is being imported there is no item, so
 * nothing can be finished.
 */
import { PlusOutlined } from '@ant-design/icons'
import { App, Button, Input, Spin, Switch } from 'antd'
import { useMemo, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { ImportedVideo, VideoImportProgress } from '../../../bridge/records/import'
import type { CloudResourceRef, VideoOverlay, VideoSlide } from '../../../bridge/records/program'
import type { PartialSlideStyle } from '../../../bridge/records/style'
import { unlessEmpty, withoutMissing } from '../../program/plain-data'
import { DEFAULT_VIDEO_PLAYBACK_STATE } from '../../program/records'
import { useProgramStore } from '../../program/store'
import { titleFromPath } from '../../system/file-name'
import { mediaAPI } from '../../system/media'
import { Field } from '../../ui/Field'
import { DropArea } from './DropArea'
import { useEditContent, useFileItemDraft, useItemForm } from './drafts'
import { EditorCard } from './EditorCard'
import { type FileSource, useFileImport } from './use-file-import'
import styles from './VideoEditor.module.css'
import { type PlaybackSettings, VideoPlayer } from './VideoPlayer'

interface VideoEditorProps {
  readonly editingSlide: VideoSlide | null
}

/** Chooses a film and how it is played. */
export function VideoEditor({ editingSlide }: VideoEditorProps) {
  // The key gives each item a form of its own: changing to another item mounts a new one, so local
  // state such as the remembered overlay position doesn't carry over.
  return <VideoForm key={editingSlide?.id ?? 'new'} editingSlide={editingSlide} />
}

const MAX_TITLE_LENGTH = 100

/**
 * The ending serves twice: it belongs to the import's description of a file, and it is passed
 * along when the title is made from the file's name.
 */
const source: FileSource<VideoImportProgress, ImportedVideo> = {
  selectFile: mediaAPI.selectVideoFile,
  importFile: mediaAPI.importVideo,
  onProgress: mediaAPI.onVideoImportProgress,
  fileEnding: /\.(mp4|webm|mov|mkv|avi|wmv)$/i,
}

/**
 * Includes the playback settings directly, so the fields can be handed to the player whole and its
 * changes go back into the form as they are.
 */
interface VideoFields extends PlaybackSettings {
  readonly title: string
  readonly filePath: string
  readonly fileCloudRef?: CloudResourceRef
  readonly thumbnailUrl: string
  /** seconds; 0 when unknown */
  readonly duration: number
  readonly hasOverlay: boolean
  readonly overlayText: string
  readonly overlayPosition: VideoOverlay['position']
  readonly overlayStyle?: VideoOverlay['style']
  readonly style?: PartialSlideStyle
}

/**
 * Everything that belongs to one particular file. Laid down first when the file changes, it clears
 * what the new one doesn't bring. The undefined cloud reference must be written out: a missing key
 * would leave the old film's reference in the form.
 */
const NO_FILE = { title: '', filePath: '', fileCloudRef: undefined, thumbnailUrl: '', duration: 0 } as const

const EMPTY: VideoFields = {
  ...NO_FILE,
  volume: 1,
  muted: false,
  playbackRate: 1,
  hasOverlay: false,
  overlayText: '',
  overlayPosition: 'bottom',
}

function fieldsOf(slide: VideoSlide): VideoFields {
  const { title, filePath, fileCloudRef, thumbnailUrl = '', duration = 0, overlay, style } = slide
  // An item without a film has nothing to play yet, so it starts from the empty form's settings
  // and keeps only its title and look.
  if (!filePath) return { ...EMPTY, title, style }
  // An item that has no playback state gets the default sound and speed. The length comes from the
  // slide itself, not from this state.
  const { volume, muted, playbackRate } = slide.playbackState ?? DEFAULT_VIDEO_PLAYBACK_STATE
  return {
    ...{ title, filePath, fileCloudRef, thumbnailUrl, duration, volume, muted, playbackRate },
    hasOverlay: overlay?.enabled ?? false,
    overlayText: overlay?.content ?? '',
    overlayPosition: overlay?.position ?? 'bottom',
    overlayStyle: overlay?.style,
    style,
  }
}

type Video = NonNullable<ReturnType<typeof makeVideo>>

/** The film as the running order keeps it: always at its beginning, waiting. */
function makeVideo(fields: VideoFields) {
  const { filePath, thumbnailUrl, duration, volume, muted, playbackRate } = fields
  const title = fields.title.trim()
  const content = fields.overlayText.trim()
  // A title of blanks alone counts as missing, since it was trimmed above. The null then reaches
  // the preview, the finish button and the save alike.
  if (!filePath || !title) return null
  const { overlayPosition: position, overlayStyle: style } = fields
  // Needs both the switch and some text: switched on with only blanks, or switched off with a text
  // still in the field, there is no overlay.
  const overlay: VideoOverlay | undefined =
    fields.hasOverlay && content
      ? withoutMissing<VideoOverlay>({ enabled: true, content, position, style })
      : undefined
  // The defaults come first so that the form's values win; only what the form doesn't know, such
  // as the position, is left from them.
  const playbackState = { ...DEFAULT_VIDEO_PLAYBACK_STATE, duration, volume, muted, playbackRate }
  return { type: 'video', title, filePath, thumbnailUrl, duration, playbackState, overlay } as const
}

/** What changes in an item that has been there before. Its film goes on where it is: the hall may be watching it. */
function contentOf(
  { type: _type, ...content }: Video,
  { fileCloudRef, style }: VideoFields,
  { filePath, playbackState: now }: VideoSlide,
) {
  // The same film keeps its live position. If it is playing at 42 seconds and only the volume was
  // changed to 0.5, the result is playing at 42 seconds with volume 0.5. Another file, or an item
  // without a playback state, takes both values from the defaults.
  const { isPlaying, currentTime } = filePath === content.filePath && now ? now : DEFAULT_VIDEO_PLAYBACK_STATE
  const playbackState = { ...content.playbackState, isPlaying, currentTime }
  // The cloud reference and the look are no part of the built film, so they are added from the
  // fields here.
  return { ...content, playbackState, fileCloudRef, style: unlessEmpty(style) }
}

function VideoForm({ editingSlide }: VideoEditorProps) {
  const { t } = useTranslation(['editor', 'common'])
  const { message } = App.useApp()
  const isEditing = editingSlide !== null
  // Kept in state because it changes after each added film, and because the form needs the same
  // object from one render to the next.
  const [empty, setEmpty] = useState(EMPTY)
  const form = useItemForm({ kind: 'video', slide: editingSlide, empty, read: fieldsOf })
  const { fields, change } = form

  const { run, failure, choose, takeDropped } = useFileImport(form.key, source, {
    failureText: t('video.importFailed'),
    // Replaces the file's own fields, title included, while volume, speed and overlay stay as they
    // were set for the film before.
    onDone: ({ filePath, result: { thumbnailUrl, duration } }) => {
      change({
        ...NO_FILE,
        title: titleFromPath(filePath, source.fileEnding),
        filePath,
        thumbnailUrl,
        duration,
      })
      message.success(t('video.importSuccess'))
    },
    // A failed import also removes the film chosen earlier. With no path left, the form shows the
    // button for choosing a file again, with the failure below it.
    onFailed: () => change(NO_FILE),
  })

  const isImporting = run !== null
  // Memoised because the preview's draft is set again whenever this object is a different one.
  // During an import it is null, which takes the old film out of the preview.
  const video = useMemo(() => (isImporting ? null : makeVideo(fields)), [isImporting, fields])
  useFileItemDraft(video, form)
  const finishEdit = useEditContent(
    editingSlide,
    editingSlide && video && contentOf(video, fields, editingSlide),
  )

  const finish = () => {
    if (!video) return
    if (isEditing) return finishEdit()
    useProgramStore.getState().addSlide(withoutMissing(video))
    message.success(t('common:addedToProgram'))
    // Drops what was typed, so the fields fall back to the empty form that is set next. After a
    // film with its text at the top, the next form starts at the top too, but with the overlay
    // switched off.
    form.clear()
    // Whoever puts texts over films puts the next one there, too.
    setEmpty({ ...EMPTY, overlayPosition: fields.overlayPosition })
  }

  return (
    <DropArea isBusy={isImporting} onDrop={takeDropped}>
      <EditorCard
        title={t(isEditing ? 'video.editTitle' : 'video.createTitle')}
        isEditing={isEditing}
        form={form}
        onFinish={finish}
        canFinish={fields.filePath && !isImporting ? video !== null : undefined}
      >
        {run ? (
          <output className={styles.importing}>
            <Spin />
            <span>{run.progress?.message || t('video.importing')}</span>
          </output>
        ) : fields.filePath ? (
          <>
            <Field
              label={t('video.titlePlaceholder')}
              aside={
                <Button type="link" size="small" className={styles.reselect} onClick={choose}>
                  {t('video.reselect')}
                </Button>
              }
            >
              {(id) => (
                <Input
                  id={id}
                  placeholder={t('video.titlePlaceholder')}
                  maxLength={MAX_TITLE_LENGTH}
                  value={fields.title}
                  onChange={(event) => change({ title: event.target.value })}
                />
              )}
            </Field>
            <VideoPlayer
              key={fields.filePath}
              filePath={fields.filePath}
              duration={fields.duration}
              settings={fields}
              onDurationKnown={(duration) => change({ duration })}
              onSettingsChange={change}
            />
            <OverlayFields fields={fields} onChange={change} />
          </>
        ) : (
          <>
            <Button
              block
              type="dashed"
              icon={<PlusOutlined aria-hidden />}
              className={styles.choose}
              onClick={choose}
            >
              {t('video.selectFile')}
            </Button>
            {failure && <p className={styles.failure}>{failure}</p>}
          </>
        )}
      </EditorCard>
    </DropArea>
  )
}

/**
 * The order of the buttons. Each value is also the name of its label among the common
 * translations.
 */
const positions = ['top', 'center', 'bottom'] as const

interface OverlayFieldsProps {
  readonly fields: Pick<VideoFields, 'hasOverlay' | 'overlayText' | 'overlayPosition'>
  onChange(changes: Partial<VideoFields>): void
}

/** A text that lies over the film. */
function OverlayFields({ fields, onChange }: OverlayFieldsProps) {
  // The switch changes only its own field, so a text that is switched off by mistake is still
  // there when it is switched on again in the same form.
  const { t } = useTranslation(['editor', 'common'])
  return (
    <Field
      label={t('video.overlayText')}
      aside={
        <Switch
          size="small"
          aria-label={t('video.overlayText')}
          checked={fields.hasOverlay}
          onChange={(hasOverlay) => onChange({ hasOverlay })}
        />
      }
    >
      {fields.hasOverlay && (
        <>
          <Input.TextArea
            rows={2}
            aria-label={t('video.overlayText')}
            placeholder={t('video.overlayPlaceholder')}
            value={fields.overlayText}
            onChange={(event) => onChange({ overlayText: event.target.value })}
          />
          <div className={styles.positions}>
            <span>{t('video.overlayPosition')}</span>
            {positions.map((position) => {
              const isChosen = position === fields.overlayPosition
              return (
                <Button
                  key={position}
                  size="small"
                  color={isChosen ? 'primary' : 'default'}
                  variant={isChosen ? 'outlined' : 'filled'}
                  aria-pressed={isChosen}
                  onClick={() => onChange({ overlayPosition: position })}
                >
                  {t(`common:${position}`)}
                </Button>
              )
            })}
          </div>
        </>
      )}
    </Field>
  )
}
