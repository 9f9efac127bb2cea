/*
 * Draws the dialog that saves the programme to the cloud and gathers what the save needs: mode,
 * space, file name and comment. The open cloud file is read once at the start and decides the
 * first mode and the suggested name. The list of spaces may arrive later, so the space field is
 * filled by an effect as soon as a likely one is known. On OK the validated fields go to `save` of
 * `useCloudSave`, whose `progress` then locks the form until it is null again.
 */
import { CloudUploadOutlined } from '@ant-design/icons'
import { App, Form, Input, Modal, Progress, Radio } from 'antd'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { LONGEST_TEXT } from '../../../bridge/platform/fields'
import { useAuthStore } from '../../cloud/auth'
import { useCloudFileStore } from '../../cloud/cloud-file'
import { useProgramStore } from '../../program/store'
import { fileNameOf } from '../../system/file-name'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../../ui/escape-chain'
import { formatBytes } from '../../ui/format-bytes'
import { Notice } from '../../ui/Notice'
import { Select } from '../../ui/popups'
import { useHeldProgram } from '../files/hold-program'
import { nameLeftBehind } from '../files/originals'
import { withoutQz } from './files/records'
import styles from './SaveToCloudModal.module.css'
import type { SaveTargetMode } from './save-to-cloud'
import { spaceLabel } from './space-label'
import { useCloudSave } from './use-cloud-save'

/**
 * `spaceId` is optional because the field stays empty until a space is known. `submit` checks it
 * again before it saves.
 */
interface SaveForm {
  readonly spaceId?: string
  readonly fileName: string
  readonly comment?: string
}

/**
 * Text keys for each mode. `hint` and `description` make up the notice at the top, `mode` labels
 * the radio button and `ok` the confirming button.
 */
const texts = {
  'update-current': {
    mode: 'saveToCloud.modeUpdateCurrent',
    hint: 'saveToCloud.updateCurrentHint',
    description: 'saveToCloud.writeNextVersion',
    ok: 'saveToCloud.saveNewVersion',
  },
  'rename-current': {
    mode: 'saveToCloud.modeRenameCurrent',
    hint: 'saveToCloud.renameCurrentHint',
    description: 'saveToCloud.renameFileIdDesc',
    ok: 'saveToCloud.renameAndSave',
  },
  'save-as-new': {
    mode: 'saveToCloud.modeSaveAsNew',
    hint: 'saveToCloud.saveAsNewHint',
    description: 'saveToCloud.saveAsNewDesc',
    ok: 'upload',
  },
} as const

/**
 * Object keys keep the order they are written in, so the radio buttons follow `texts`.
 */
const MODES = Object.keys(texts) as SaveTargetMode[]

/** Saves the programme into a space of the user: over the open cloud file, under another name, or as a new file. */
export function SaveToCloudModal({ onClose }: { readonly onClose: () => void }) {
  useHeldProgram()
  const { t } = useTranslation('common')
  const { message } = App.useApp()
  const [form] = Form.useForm<SaveForm>()
  const { personal, team } = useAuthStore((state) => state.spaces)
  const currentSpaceId = useAuthStore((state) => state.currentSpaceId)
  // What was open when the dialog opened; a save changes its version.
  const [file] = useState(() => useCloudFileStore.getState().currentCloudFile)
  // Read once and not subscribed to, so the notice doesn't come or go if the path changes while
  // the dialog is open.
  const [isOnComputer] = useState(() => useProgramStore.getState().currentFilePath !== null)
  // Without an open cloud file there is nothing to update or rename. The choice of modes is then
  // not drawn, and the mode stays `save-as-new`.
  const [mode, setMode] = useState<SaveTargetMode>(file ? 'update-current' : 'save-as-new')
  const { progress, save, tellThatItGoesOn } = useCloudSave(onClose)
  // Compared with null because 0 percent already counts as saving.
  const isSaving = progress !== null
  // Worked out once, from the programme as it was when the dialog opened. The note near the end is
  // drawn only if there are names.
  const [names] = useState(() => nameLeftBehind(useProgramStore.getState().getProgram()))
  const spaces = [...personal, ...team]
  // Watching the field draws the dialog again at each change, which keeps `chosen` and the usage
  // line in step. `chosen` is undefined while the id isn't in the list.
  const chosenId = Form.useWatch('spaceId', form)
  const chosen = spaces.find(({ id }) => id === chosenId)

  // The spaces are known only once somebody has looked at them, and others fill them meanwhile.
  const [needsSpaces] = useState(spaces.length === 0)
  // The OK button waits for the list only if there was none at the start. Otherwise the known
  // spaces are refreshed quietly, and a failure isn't told because the old list still serves.
  const [isLooking, setLooking] = useState(needsSpaces)
  useEffect(() => {
    useAuthStore
      .getState()
      .loadSpaces()
      .catch((error) => needsSpaces && message.error((error as Error).message))
      .finally(() => setLooking(false))
  }, [message, needsSpaces])
  // The one that was looked at last may belong to a team that the user has left, and so may the open file's.
  const likelySpaceId = (spaces.find(({ id }) => id === currentSpaceId) ?? spaces[0])?.id
  // The open file's space goes first even if it isn't in the list. The select then has no label
  // for it and shows the `unknown` text.
  const firstSpaceId = file?.spaceId ?? likelySpaceId
  useEffect(() => {
    // Fills an empty field only, so a space that was picked already survives the arrival of the
    // list.
    if (firstSpaceId && !form.getFieldValue('spaceId')) form.setFieldsValue({ spaceId: firstSpaceId })
  }, [firstSpaceId, form])

  // Keeps the fields in line with the mode, since some of them are locked in it.
  const changeMode = (next: SaveTargetMode) => {
    setMode(next)
    // Updating and renaming stay in the file's own space, where the select is disabled. A new file
    // keeps the chosen space if it is in the list, else it gets the likely one.
    if (file && next !== 'save-as-new') form.setFieldsValue({ spaceId: file.spaceId })
    else if (!chosen) form.setFieldsValue({ spaceId: likelySpaceId })
    // The name is locked when updating, so one typed in another mode has to be put back. Renaming
    // keeps what was typed.
    if (file && next === 'update-current') form.setFieldsValue({ fileName: withoutQz(file.fileName) })
  }

  // Closing doesn't cancel a running save. The person is told that it goes on, and the cancel
  // button has its other label meanwhile.
  const close = () => {
    if (isSaving) tellThatItGoesOn()
    onClose()
  }
  useEscapeToClose(true, close, ESCAPE_PRIORITY.MODAL)

  const submit = async () => {
    if (isSaving) return
    // A failed validation becomes null, as the form shows the messages at its fields. Without a
    // `spaceId` nothing is sent and the dialog stays open.
    const fields = await form.validateFields().catch(() => null)
    const spaceId = fields?.spaceId
    if (spaceId) await save({ ...fields, mode, spaceId, space: chosen })
  }

  return (
    <Modal
      open
      centered
      width={488}
      className={styles.dialog}
      title={
        <>
          <CloudUploadOutlined aria-hidden /> {t('saveToCloud.title')}
        </>
      }
      okText={t(texts[mode].ok)}
      okButtonProps={{ loading: isSaving, disabled: isLooking }}
      cancelText={t(isSaving ? 'saveToCloud.goOnBehind' : 'cancel')}
      onOk={submit}
      onCancel={close}
    >
      {(file || isOnComputer) && (
        <Notice tone={mode === 'rename-current' ? 'warning' : 'info'} title={t(texts[mode].hint)}>
          {t(texts[mode].description, { fileName: file?.fileName })}
        </Notice>
      )}
      {file && (
        <fieldset className={styles.modes}>
          <legend>{t('saveToCloud.saveMode')}</legend>
          <Radio.Group
            vertical
            value={mode}
            disabled={isSaving}
            options={MODES.map((value) => ({ value, label: t(texts[value].mode) }))}
            onChange={(event) => changeMode(event.target.value)}
          />
        </fieldset>
      )}
      <Form
        form={form}
        layout="vertical"
        requiredMark={false}
        disabled={isSaving}
        className={styles.form}
        initialValues={{ fileName: suggestName(file?.fileName) || t('untitled') }}
      >
        <Form.Item
          name="spaceId"
          label={t('saveToCloud.targetSpace')}
          rules={[{ required: true, message: t('saveToCloud.selectSpaceRequired') }]}
        >
          <Select
            disabled={isSaving || mode !== 'save-as-new'}
            labelRender={({ label }) => label ?? t('unknown')}
            options={spaces.map((space) => ({ value: space.id, label: spaceLabel(space) }))}
          />
        </Form.Item>
        <Form.Item
          name="fileName"
          label={t('saveToCloud.fileName')}
          rules={[{ required: true, whitespace: true, message: t('saveToCloud.fileNameRequired') }]}
        >
          <Input maxLength={120} suffix=".qz" disabled={isSaving || mode === 'update-current'} />
        </Form.Item>
        <Form.Item name="comment" label={t('saveToCloud.versionComment')}>
          <Input.TextArea
            rows={2}
            maxLength={LONGEST_TEXT}
            placeholder={t('saveToCloud.commentPlaceholder')}
          />
        </Form.Item>
      </Form>
      {isSaving && (
        <>
          <Progress size="small" percent={progress} status={progress < 100 ? 'active' : 'success'} />
          <p className={styles.note}>{t('saveToCloud.preparingUpload')}</p>
        </>
      )}
      {names && <p className={styles.note}>{t('titleBar.leftBehind', { names })}</p>}
      {chosen && (
        <p className={styles.note}>
          {t('saveToCloud.spaceUsage', {
            used: formatBytes(chosen.storageUsedBytes),
            total: formatBytes(chosen.storageQuotaBytes),
          })}
        </p>
      )}
    </Modal>
  )
}

/**
 * The cloud name goes before the local path, and an empty result lets the form use the `untitled`
 * text. The form takes its initial values once, so a later change of path doesn't overwrite what
 * was typed.
 */
function suggestName(cloudName: string | undefined): string {
  const { currentFilePath } = useProgramStore.getState()
  return withoutQz(cloudName ?? (currentFilePath ? fileNameOf(currentFilePath) : ''))
}
