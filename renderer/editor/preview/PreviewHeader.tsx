/*
 * Draws the bar above the preview: a title that tells the state of the item, the choice of output,
 * a count of screenshots and the zoom buttons. Both choices live in shared stores, the output in
 * the programme store and the scale in its own, so a change made here reaches the previews without
 * passing through this header. The default output has a value of its own in the list but is null
 * in the store, and the selector translates between them.
 */
import { CameraOutlined, OneToOneOutlined, ZoomInOutlined, ZoomOutOutlined } from '@ant-design/icons'
import { Select, Tag, Tooltip } from 'antd'
import { useTranslation } from 'react-i18next'
import { DEFAULT_OUTPUT } from '../../../bridge/records/program'
import { BUILT_IN_CANVAS } from '../../program/canvas'
import { useProgramStore } from '../../program/store'
import { IconButton } from '../../ui/IconButton'
import { useHallSize } from '../outputs/hall-size'
import { useOutputId } from './displayed'
import styles from './PreviewHeader.module.css'
import { usePreviewScale, zoomIn, zoomOut, zoomReset } from './preview-scale'
import { useSelectOnce } from './use-select-once'

/** What is shown, for which output, how many outputs are running, and how large the cards are. */
export function PreviewHeader({ screenshotCount }: { readonly screenshotCount: number }) {
  const { t } = useTranslation('editor')
  const isEditing = useProgramStore((state) => state.editingSlideId !== null)
  const isNew = useProgramStore((state) => state.creationDraft !== null)
  // Editing goes before a new draft, so if both are set the title speaks of editing.
  const title = isEditing ? 'preview.titleEditing' : isNew ? 'preview.titleDraft' : 'preview.title'
  // The count is compared with 0 instead of being used as the condition itself, since React would
  // print a bare 0 in the header.
  return (
    <header className={styles.header}>
      <h2>{t(title)}</h2>
      <ProfileSelector />
      {screenshotCount > 0 && (
        <Tooltip title={t('preview.screenshotStreaming')}>
          <Tag color="green" icon={<CameraOutlined aria-hidden />} className={styles.tag}>
            {screenshotCount}
          </Tag>
        </Tooltip>
      )}
      <ZoomButtons />
    </header>
  )
}

function ProfileSelector() {
  const { t } = useTranslation('editor')
  const profiles = useProgramStore((state) => state.profiles)
  const setActiveProfile = useProgramStore((state) => state.setActiveProfile)
  const outputId = useOutputId()
  const list = useSelectOnce()
  // The default output has no profile to take a size from. The size of the hall is used if there
  // is one, else the built-in canvas.
  const builtIn = useHallSize() ?? BUILT_IN_CANVAS
  // With no profiles there is nothing to choose between, so the field is left out. It has to come
  // after the hooks above.
  if (profiles.length === 0) return null

  // The default comes first, then the profiles in stored order. The size is an extra field that
  // only optionRender reads: a profile of 1280 by 720 shows "1280×720" in the open list, while the
  // closed field has the label alone.
  const options = [
    { value: DEFAULT_OUTPUT, label: t('preview.defaultProfile'), size: `${builtIn.width}×${builtIn.height}` },
    ...profiles.map(({ id, name, canvasWidth, canvasHeight }) => ({
      value: id,
      label: name,
      size: `${canvasWidth}×${canvasHeight}`,
    })),
  ]
  // The spread comes first, so the props written out below win over any of the same name in it. On
  // change, DEFAULT_OUTPUT is turned into null, which is how the store is told that no profile is
  // active.
  return (
    <Select
      {...list}
      className={styles.profile}
      size="small"
      aria-label={t('preview.projectorWindow')}
      popupMatchSelectWidth={false}
      value={outputId}
      options={options}
      optionRender={({ data }) => (
        <span className={styles.option}>
          {data.label}
          <small>{data.size}</small>
        </span>
      )}
      onChange={(value) => setActiveProfile(value === DEFAULT_OUTPUT ? null : value)}
    />
  )
}

function ZoomButtons() {
  const { t } = useTranslation('editor')
  // Rounded inside the selector, so a change too small to alter the percentage causes no redraw:
  // 1.251 and 1.254 both give 125. The hints for smaller and larger name this present value, not
  // the one a click would lead to.
  const value = usePreviewScale((state) => Math.round(state.previewScale * 100))
  return (
    <div className={styles.zoom}>
      <IconButton
        label={t('preview.zoomOutHint', { value })}
        icon={<ZoomOutOutlined aria-hidden />}
        onClick={zoomOut}
      />
      <IconButton
        label={t('preview.zoomResetHint')}
        icon={<OneToOneOutlined aria-hidden />}
        onClick={zoomReset}
      />
      <IconButton
        label={t('preview.zoomInHint', { value })}
        icon={<ZoomInOutlined aria-hidden />}
        onClick={zoomIn}
      />
    </div>
  )
}
