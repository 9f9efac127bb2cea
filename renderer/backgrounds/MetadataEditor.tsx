/*
 * Shows a dialog in which a background's names, colours, text style and margins are edited beside
 * a live preview. The record is loaded into a form state when the dialog opens; the fields and the
 * preview report partial changes that are merged into it, and Save hands record and form to the
 * work hook. Style presets and the analysis write into the same form. State is brought into line
 * with the props during render, not in effects, so the conditions around those steps matter. The
 * hooks of the editor must stay above its early return.
 */
import { ScanOutlined } from '@ant-design/icons'
import { Button, ConfigProvider, Modal, Popconfirm, type PopconfirmProps, Tag, Tooltip } from 'antd'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { BackgroundResource, StylePreset } from '../../bridge/records'
import { countItemsWith } from '../program/media-uses'
import {
  getBooleanPreference,
  PreferenceKeys,
  setBooleanPreference,
} from '../settings/store/boolean-preferences'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../ui/escape-chain'
import { Notice } from '../ui/Notice'
import { usePopup } from '../ui/use-popup'
import { canEditMetadata } from './can-edit'
import styles from './MetadataEditor.module.css'
import {
  GlassFields,
  NameFields,
  OverlayFields,
  ScoreFields,
  TextColorFields,
  TextStyleFields,
} from './MetadataFields'
import { MetadataPreview } from './MetadataPreview'
import { loadForm, type MetadataForm, takeAnalysis, takePreset } from './metadata-form'
import { type MetadataTasks, useMetadataWork } from './use-metadata-work'
import { VisualMarginEditor } from './VisualMarginEditor'

interface MetadataEditorProps extends MetadataTasks {
  /**
   * Null while there is nothing to edit; the dialog then goes on showing the last one it had.
   */
  readonly resource: BackgroundResource | null
  readonly previewUrl?: string
  readonly stylePresets?: readonly StylePreset[]
  /** A preset was chosen: the style that is being edited takes it over. */
  onPresetApply?(preset: StylePreset): void
  /**
   * With 'create' no preset is passed, with 'update' the selected one is.
   */
  onSavePreset?(mode: 'create' | 'update', selected?: StylePreset): void
  onDeletePreset?(preset: StylePreset): Promise<void>
  readonly savingPreset?: boolean
}

/** What the library tells of a background, and how words stand on it. */
export function MetadataEditor(props: MetadataEditorProps) {
  const { open, onClose, onReset, previewUrl, stylePresets = [] } = props
  const { t } = useTranslation(['editor', 'common'])
  const [form, setForm] = useState<MetadataForm>()
  // Kept apart from the form: it isn't part of what is saved, and it survives a change to another
  // background. The translated default is taken once, at the first render.
  const [sampleText, setSampleText] = useState(() => t('metadata.defaultSampleText'))
  // An id, not the record, so that the choice is found again after the presets were replaced by
  // new objects.
  const [chosenPreset, setChosenPreset] = useState<string>()
  const [isNameMissing, setNameMissing] = useState(false)

  // While the dialog fades out, its caller has nothing to show any more.
  const [held, setHeld] = useState(props.resource)
  if (props.resource && props.resource !== held) setHeld(props.resource)
  const resource = props.resource ?? held

  // The list behind the dialog gives new records all the time. Only other contents replace what was typed.
  const contents = open && resource ? contentsOf(resource) : null
  // Opening lake makes the contents differ from null, so the form is filled. A reload that brings
  // an equal record gives the same string and leaves the typed values alone. Closing gives null,
  // which forgets the chosen preset but keeps the form for the fade. Opening lake again therefore
  // loads the stored values, not the abandoned ones.
  const [loaded, setLoaded] = useState<string | null>(null)
  if (contents !== loaded) {
    // Without this the condition would hold at the next render, too, and React would stop with an
    // error about too many of them.
    setLoaded(contents)
    setNameMissing(false)
    if (contents === null) setChosenPreset(undefined)
    else if (resource) setForm(loadForm(resource))
  }
  // The id tells the hook which background is shown now: a late answer to the save of an earlier
  // one must not close the dialog.
  const { working, ...work } = useMetadataWork(props, resource?.id)

  // The settings may lie under it.
  useEscapeToClose(open, onClose, ESCAPE_PRIORITY.MODAL - 1)

  if (!form || !resource) return null

  const canEdit = canEditMetadata(resource)
  // Merges one level deep: a group such as glass or textStyle replaces the former one as a whole
  // and has to come complete. Because it starts from the latest form, changes to different groups
  // within one event add up.
  const change = (changes: Partial<MetadataForm>) => {
    // Any typed character clears the mark, even a blank. As save trims the name, a blank alone
    // brings the mark back there.
    if (changes.nameZh) setNameMissing(false)
    setForm((before) => before && { ...before, ...changes })
  }
  // Goes from the chosen preset to the default to the first, and is undefined without presets.
  // While the dialog is open the outcome is pinned below: of one and two ★, two is pinned and
  // stays when a preset new becomes the default. If two is deleted, its id finds nothing, and the
  // default or the first one is pinned instead.
  const selected =
    stylePresets.find(({ id }) => id === chosenPreset) ??
    stylePresets.find(({ isDefault }) => isDefault) ??
    stylePresets[0]
  // It stays selected when others come, or another becomes the default.
  if (open && selected?.id !== chosenPreset) setChosenPreset(selected?.id)
  // Changes the form here and the caller's style through onPresetApply. Pressing the selected
  // preset again applies it again, over what was typed since.
  const choosePreset = (preset: StylePreset) => {
    setChosenPreset(preset.id)
    setForm(takePreset(form, preset))
    props.onPresetApply?.(preset)
  }

  // The findings are put into the form as it stands when they arrive, not as it was when the
  // button was pressed, so edits made meanwhile are the basis for takeAnalysis.
  const analyze = () =>
    work.analyze(resource, (found) => setForm((before) => before && takeAnalysis(before, found)))
  // A name of blanks counts as missing. Nothing is sent then, and the flag makes NameFields show
  // the error and take the focus.
  const save = () => {
    if (form.nameZh.trim()) work.save(resource, form)
    else setNameMissing(true)
  }

  // For a read-only background the footer keeps Cancel alone, and the ConfigProvider disables the
  // antd controls in the body. It doesn't wrap the title, so presets can still be pressed there
  // and applied to the style being edited.
  return (
    <Modal
      centered
      open={open}
      width={1100}
      className={styles.dialog}
      title={
        <Title resource={resource} presets={stylePresets} selected={selected} onPresetChoose={choosePreset} />
      }
      onCancel={onClose}
      footer={
        <div className={styles.footer}>
          <Button onClick={onClose}>{t('common:cancel')}</Button>
          {canEdit && (
            <>
              {resource.source === 'user' && (
                <Question
                  danger
                  title={t('metadata.deleteResource')}
                  description={<DeletionHint resource={resource} />}
                  okText={t('common:delete')}
                  onConfirm={() => work.remove(resource)}
                >
                  <Button danger loading={working === 'delete'}>
                    {t('common:delete')}
                  </Button>
                </Question>
              )}
              {resource.canResetMetadata && onReset && (
                <Question
                  title={t('metadata.resetCloudDefaultTitle')}
                  description={t('metadata.resetCloudDefaultDesc')}
                  okText={t('metadata.resetDefault')}
                  onConfirm={() => work.reset(resource)}
                >
                  <Button loading={working === 'reset'}>{t('metadata.resetDefault')}</Button>
                </Question>
              )}
              <Button icon={<ScanOutlined aria-hidden />} loading={working === 'analyze'} onClick={analyze}>
                {t('metadata.aiAnalyze')}
              </Button>
              <span className={styles.gap} />
              <PresetButtons {...props} selected={selected} />
              <Button type="primary" loading={working === 'save'} onClick={save}>
                {t('common:save')}
              </Button>
            </>
          )}
        </div>
      }
    >
      <ConfigProvider componentDisabled={canEdit ? undefined : true}>
        <div className={styles.columns}>
          <div className={styles.fields}>
            <Notices resource={resource} canEdit={canEdit} />
            <NameFields form={form} isNameMissing={isNameMissing} onChange={change} />
            <TextColorFields form={form} onChange={change} />
            <OverlayFields form={form} onChange={change} />
            <TextStyleFields form={form} onChange={change} />
            <ScoreFields form={form} onChange={change} />
          </div>
          <div className={styles.picture}>
            <p className={styles.hint}>{t('metadata.previewHint')}</p>
            <MetadataPreview
              previewUrl={previewUrl}
              resourceType={resource.type}
              form={form}
              sampleText={sampleText}
              onSafeZoneChange={(safeZone) => change({ safeZone })}
              onSampleTextChange={setSampleText}
            />
            <div className={styles.room}>
              <MarginFields form={form} disabled={!canEdit} onChange={change} />
              <GlassFields form={form} onChange={change} />
              <small className={styles.file}>{resource.filename}</small>
            </div>
          </div>
        </div>
      </ConfigProvider>
    </Modal>
  )
}

/** What goes, and what stays: nobody finds an empty wall after tidying up. */
function DeletionHint({ resource }: { readonly resource: BackgroundResource }) {
  const { t } = useTranslation('editor')
  // Counted where the question is drawn, not by the editor itself. Items with their own copy of
  // the picture count as well. At 0 the second sentence is left out.
  const count = countItemsWith(resource)
  return (
    <>
      {t('metadata.deleteResourceConfirm')}
      {count > 0 && <p>{t('metadata.deletedStaysInProgram', { count })}</p>}
    </>
  )
}

/**
 * A record with nothing but its id gives ["lake",null,null,null], so the id keeps two such
 * backgrounds apart. The favourite mark and the download status are left out, and a change to them
 * doesn't wipe what was typed. Any further part of the record that should reload the form has to
 * be added here.
 */
const contentsOf = ({ id, metadata, season, purpose }: BackgroundResource) =>
  JSON.stringify([id, metadata, season, purpose])

/**
 * Title looks up the source without a fallback, so a new kind of source needs an entry here. The
 * const assertion keeps the translation keys and tones as literal types.
 */
const SOURCES = {
  user: { text: 'metadata.userResource', tone: 'blue' },
  cloud: { text: 'metadata.cloudResource', tone: 'green' },
  builtin: { text: 'metadata.builtinResource', tone: 'gold' },
} as const

interface TitleProps {
  readonly resource: BackgroundResource
  readonly presets: readonly StylePreset[]
  readonly selected: StylePreset | undefined
  onPresetChoose(preset: StylePreset): void
}

/**
 * The selected preset must be an element of presets itself: the pressed state compares objects,
 * not ids.
 */
function Title({ resource, presets, selected, onPresetChoose }: TitleProps) {
  const { t } = useTranslation('editor')
  const { text, tone } = SOURCES[resource.source]
  return (
    <div className={styles.title}>
      {t('metadata.editMetadata')}
      <Tag color={tone}>{t(text)}</Tag>
      {presets.length > 0 && (
        <fieldset className={styles.presets} aria-label={t('metadata.stylePresets')}>
          {presets.map((preset) => (
            // The one that is selected can be pressed, too: it isn't applied until somebody asks for it.
            <button
              key={preset.id}
              type="button"
              aria-pressed={preset === selected}
              onClick={() => onPresetChoose(preset)}
            >
              {preset.isDefault ? `${preset.name} ★` : preset.name}
            </button>
          ))}
        </fieldset>
      )}
    </div>
  )
}

function Notices({
  resource,
  canEdit,
}: {
  readonly resource: BackgroundResource
  readonly canEdit: boolean
}) {
  const { t } = useTranslation('editor')
  const preference = PreferenceKeys.cloudResourceEditNoticeDismissed
  // Read once, when the component mounts. The state isn't tied to a background, so dismissing the
  // notice on one hides it on the next cloud background, too.
  const [isNew, setNew] = useState(() => !getBooleanPreference(preference))
  if (!canEdit) {
    return (
      <Notice tone="info" title={t('metadata.builtinReadOnly')}>
        {t('metadata.builtinReadOnlyDesc')}
      </Notice>
    )
  }
  // Asked before the source, so that a background of a space gets this notice even if its source
  // is the cloud.
  if (resource.spaceId) {
    return (
      <Notice tone="info" title={t('metadata.spaceNoticeTitle')}>
        {t('metadata.spaceNoticeDesc')}
      </Notice>
    )
  }
  if (resource.source !== 'cloud' || !isNew) return null
  // The state hides the notice at once; the preference is what the next mount reads.
  const dismiss = () => {
    setNew(false)
    setBooleanPreference(preference)
  }
  return (
    <Notice tone="success" title={t('metadata.cloudEditableNoticeTitle')} onClose={dismiss}>
      {t('metadata.cloudEditableNoticeDesc')}
    </Notice>
  )
}

interface MarginFieldsProps {
  readonly form: MetadataForm
  readonly disabled: boolean
  onChange(changes: Partial<MetadataForm>): void
}

function MarginFields({ form, disabled, onChange }: MarginFieldsProps) {
  const { t } = useTranslation('editor')
  const { glass, safeZone } = form
  // The four safe zone margins, in percent, replace the old ones as a whole. The glass margins are
  // in px and lie among the other glass values under longer names: a top of 24 becomes marginTop
  // 24 beside the unchanged colour and blur. They are locked while the glass is off, as their
  // values then have no use.
  return (
    <div className={styles.margins}>
      <h4>{t('metadata.safeZoneMargins')}</h4>
      <VisualMarginEditor
        {...safeZone}
        unit="%"
        label={t('metadata.safeZone')}
        disabled={disabled}
        onChange={(margins) => onChange({ safeZone: margins })}
      />
      <h4>{t('metadata.glassMargins')}</h4>
      <VisualMarginEditor
        top={glass.marginTop}
        right={glass.marginRight}
        bottom={glass.marginBottom}
        left={glass.marginLeft}
        max={200}
        unit="px"
        label={t('metadata.panel')}
        color="rgba(120, 170, 200, 0.25)"
        disabled={disabled || !glass.recommended}
        onChange={({ top, right, bottom, left }) =>
          onChange({
            glass: { ...glass, marginTop: top, marginRight: right, marginBottom: bottom, marginLeft: left },
          })
        }
      />
    </div>
  )
}

type PresetButtonsProps = Pick<MetadataEditorProps, 'onSavePreset' | 'onDeletePreset' | 'savingPreset'> & {
  readonly selected: StylePreset | undefined
}

/**
 * The callbacks that are given decide which buttons appear. Without a selected preset, updating
 * and deleting are disabled. There is one savingPreset flag for both ways of saving, so both
 * buttons show it.
 */
function PresetButtons({ selected, onSavePreset, onDeletePreset, savingPreset }: PresetButtonsProps) {
  const { t } = useTranslation(['editor', 'common'])
  return (
    <>
      {onSavePreset && (
        <>
          <Tooltip title={t('metadata.saveAsPresetTip')}>
            <Button loading={savingPreset} onClick={() => onSavePreset('create')}>
              {t('metadata.saveAsPreset')}
            </Button>
          </Tooltip>
          <Tooltip title={t(selected ? 'metadata.updateSelectedPresetTip' : 'metadata.selectPresetFirst')}>
            <Button
              disabled={!selected}
              loading={savingPreset}
              onClick={() => onSavePreset('update', selected)}
            >
              {t('metadata.updateSelectedPreset')}
            </Button>
          </Tooltip>
        </>
      )}
      {onDeletePreset && (
        <Question
          danger
          title={t('metadata.deleteSelectedPreset')}
          description={
            selected
              ? t('metadata.deleteSelectedPresetConfirm', { name: selected.name })
              : t('metadata.selectPresetFirst')
          }
          okText={t('common:delete')}
          onConfirm={() => selected && onDeletePreset(selected)}
        >
          <Button danger disabled={!selected}>
            {t('metadata.deleteSelectedPreset')}
          </Button>
        </Question>
      )}
    </>
  )
}

/**
 * The order of the props counts: what the caller passes overrides the values from usePopup, while
 * the cancel text and the look of the confirming button are set last and can't be overridden. Here
 * danger colours the button inside the question; the one that opens it is coloured by the caller.
 */
function Question({ danger, children, ...question }: PopconfirmProps & { readonly danger?: boolean }) {
  const { t } = useTranslation('common')
  const popup = usePopup()
  return (
    <Popconfirm {...popup} {...question} okButtonProps={{ danger }} cancelText={t('cancel')}>
      {children}
    </Popconfirm>
  )
}
