/*
 * Edits one output, or sets up a new one, in a form that stays local until it is saved. The parts
 * of the dialog keep no values of their own: each gets the form and sends back just the fields it
 * changes, which ProfileDialog merges. Saving turns the form into changes for an existing output
 * or into a new one, then closes; cancelling drops it. A click in the display list fills in the
 * canvas as well, so the size can come from a preset, from the number fields or from a display.
 */
import { Input, Modal, Select, Slider, Switch } from 'antd'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { RANGES } from '../../../bridge/checks/limits'
import type { DisplayInfo } from '../../../bridge/records'
import type { ProjectionProfile } from '../../../bridge/records/program'
import { useProgramStore } from '../../program/store'
import { CANVAS_PRESETS, STYLE_TEMPLATES } from '../../program/style-templates'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../../ui/escape-chain'
import { Field } from '../../ui/Field'
import { NumberField } from '../../ui/NumberField'
import { usePopup } from '../../ui/use-popup'
import { DisplayList } from './DisplayList'
import styles from './ProfileDialog.module.css'
import {
  canvasOf,
  createForm,
  formOf,
  newProfileOf,
  type ProfileForm,
  profileChangesOf,
} from './profile-form'
import { StyleReset } from './StyleReset'

interface ProfileDialogProps {
  /** null for a new output */
  readonly profile: ProjectionProfile | null
  readonly displays: readonly DisplayInfo[]
  readonly isOpen: boolean
  /**
   * Called after saving and on cancel alike, with nothing to tell the two apart.
   */
  onClose(): void
}

/** Name, canvas and teleprompter of one output. */
export function ProfileDialog({ profile, displays, isOpen, onClose }: ProfileDialogProps) {
  const { t } = useTranslation(['editor', 'common'])
  // Taken from the store without subscribing: the actions are needed, and the number of outputs
  // just for the first name.
  const { profiles, addProfile, updateProfile } = useProgramStore.getState()
  // Filled on mount only. A different profile passed in later doesn't reach the form, so the
  // parent has to mount the dialog afresh for another output. With two outputs there, the name
  // suggested for a new one carries the index 3.
  const [form, setForm] = useState(() =>
    profile ? formOf(profile) : createForm(t('profile.defaultName', { index: profiles.length + 1 })),
  )
  // Merges into the latest form instead of the rendered one, so two changes before the next render
  // both survive.
  const change = (fields: Partial<ProfileForm>) => setForm((before) => ({ ...before, ...fields }))

  useEscapeToClose(isOpen, onClose, ESCAPE_PRIORITY.MODAL)

  // Called by the OK button and by Enter in the name field.
  const save = () => {
    // Enter gets past the disabled OK button, so the check is repeated here. A name of spaces
    // counts as empty, and the dialog stays open.
    if (!form.name.trim()) return
    // An existing output is updated under its id. The chosen display is handed over separately for
    // a new output only.
    if (profile) updateProfile(profile.id, profileChangesOf(form))
    else addProfile(newProfileOf(form), form.displayId)
    onClose()
  }

  // A new output may pick a style template, an existing one gets the style reset in its place.
  // Choosing a display sets canvas and displayId in one change, so that the size and the mark in
  // the list never disagree for a render.
  return (
    <Modal
      centered
      open={isOpen}
      width={480}
      title={t(profile ? 'profile.editTitle' : 'profile.addTitle')}
      okText={t(profile ? 'common:save' : 'common:add')}
      cancelText={t('common:cancel')}
      okButtonProps={{ disabled: !form.name.trim() }}
      onOk={save}
      onCancel={onClose}
    >
      <div className={styles.body}>
        <Field label={t('profile.name')}>
          {(id) => (
            <Input
              id={id}
              autoFocus
              placeholder={t('profile.namePlaceholder')}
              value={form.name}
              onChange={(event) => change({ name: event.target.value })}
              onPressEnter={save}
            />
          )}
        </Field>
        <CanvasFields form={form} onChange={change} />
        {!profile && <TemplateField form={form} onChange={change} />}
        <Teleprompter form={form} onChange={change} />
        {profile && <StyleReset outputId={profile.id} />}
        <DisplayList
          displays={displays}
          width={form.canvasWidth}
          height={form.canvasHeight}
          // Of a display for an output that exists only its size is taken.
          chosenId={profile ? undefined : form.displayId}
          hint={t(profile ? 'profile.clickDisplayHint' : 'profile.chooseDisplayHint')}
          onChoose={({ id, bounds }) => change({ ...canvasOf(bounds.width, bounds.height), displayId: id })}
        />
      </div>
    </Modal>
  )
}

/**
 * What each part of the form gets. Fields left out of onChange keep their value.
 */
interface PartProps {
  readonly form: ProfileForm
  onChange(fields: Partial<ProfileForm>): void
}

/**
 * Stands in the select for a presetIndex of null. The other options are array indexes from 0 up,
 * so -1 can't meet one of them.
 */
const CUSTOM = -1

/**
 * A presetIndex of null means a size of one's own and brings up the two number fields. Index 0 is
 * a real preset, which is why the code asks for null and not for a falsy value.
 */
function CanvasFields({ form, onChange }: PartProps) {
  const { t } = useTranslation(['editor', 'common'])
  const list = usePopup()
  const choose = (index: number) => {
    // Width and height are left alone, so the number fields start from the size that was set last.
    if (index === CUSTOM) return onChange({ presetIndex: null })
    // The size is copied into the form along with the index. Whoever needs the canvas reads width
    // and height there without looking up the preset, as the marks in the display list do.
    const { width, height } = CANVAS_PRESETS[index]
    onChange({ presetIndex: index, canvasWidth: width, canvasHeight: height })
  }
  return (
    <>
      <Field label={t('profile.canvasRatio')}>
        {(id) => (
          <Select
            {...list}
            id={id}
            value={form.presetIndex ?? CUSTOM}
            options={[
              ...CANVAS_PRESETS.map(({ label }, index) => ({ value: index, label })),
              { value: CUSTOM, label: t('profile.custom') },
            ]}
            onChange={choose}
          />
        )}
      </Field>
      {form.presetIndex === null && (
        <div className={styles.size}>
          <Field label={t('common:width')}>
            {(id) => (
              <NumberField
                id={id}
                isWhole
                size="medium"
                {...RANGES.canvasWidth}
                value={form.canvasWidth}
                onChange={(canvasWidth) => onChange({ canvasWidth })}
              />
            )}
          </Field>
          <Field label={t('common:height')}>
            {(id) => (
              <NumberField
                id={id}
                isWhole
                size="medium"
                {...RANGES.canvasHeight}
                value={form.canvasHeight}
                onChange={(canvasHeight) => onChange({ canvasHeight })}
              />
            )}
          </Field>
        </div>
      )}
    </>
  )
}

/** In the list, where "nothing chosen" has to be something that can be chosen. */
const NO_TEMPLATE = ''

/**
 * Clearing the select yields undefined, which is stored as null, while the entry for inheriting
 * stores NO_TEMPLATE. Code that reads styleTemplateId has to expect both.
 */
function TemplateField({ form, onChange }: PartProps) {
  const { t } = useTranslation('editor')
  const list = usePopup()
  return (
    <Field label={t('profile.styleTemplate')}>
      {(id) => (
        <>
          <Select
            {...list}
            id={id}
            allowClear
            placeholder={t('profile.styleTemplatePlaceholder')}
            value={form.styleTemplateId}
            options={[
              { value: NO_TEMPLATE, label: t('profile.inheritDefault') },
              ...STYLE_TEMPLATES.map((template) => ({
                value: template.id,
                label: (
                  <>
                    {template.name} <small className={styles.description}>{template.description}</small>
                  </>
                ),
              })),
            ]}
            onChange={(styleTemplateId: string | undefined) =>
              onChange({ styleTemplateId: styleTemplateId ?? null })
            }
          />
          <p className={styles.below}>{t('profile.styleTemplateHint')}</p>
        </>
      )}
    </Field>
  )
}

/**
 * Switching off changes teleprompterEnabled alone. Lines and opacity stay in the form though their
 * fields are hidden, and are back when it is switched on again.
 */
function Teleprompter({ form, onChange }: PartProps) {
  const { t } = useTranslation(['editor', 'common'])
  const { teleprompterEnabled, teleprompterLines, teleprompterOpacity } = form
  // The slider's tooltip is off, so this label is where the value can be read while dragging. It
  // is a percentage already, from 10 to 80, and needs no conversion.
  const opacityLabel = `${t('common:opacity')} ${teleprompterOpacity}%`
  return (
    <section className={styles.box} data-live={teleprompterEnabled}>
      <header>
        <strong>{t('profile.teleprompterMode')}</strong>
        <Switch
          size="small"
          aria-label={t('profile.teleprompterMode')}
          checked={teleprompterEnabled}
          onChange={(checked) => onChange({ teleprompterEnabled: checked })}
        />
      </header>
      {teleprompterEnabled && (
        <>
          <p>{t('profile.teleprompterDesc')}</p>
          <div className={styles.teleprompter}>
            <Field label={t('profile.previewLines')}>
              {(id) => (
                <NumberField
                  id={id}
                  isWhole
                  size="medium"
                  {...RANGES.previewLines}
                  value={teleprompterLines}
                  onChange={(lines) => onChange({ teleprompterLines: lines })}
                />
              )}
            </Field>
            <Field label={opacityLabel}>
              <Slider
                min={10}
                max={80}
                tooltip={{ open: false }}
                ariaLabelForHandle={t('common:opacity')}
                value={teleprompterOpacity}
                onChange={(opacity) => onChange({ teleprompterOpacity: opacity })}
              />
            </Field>
          </div>
        </>
      )}
    </section>
  )
}
