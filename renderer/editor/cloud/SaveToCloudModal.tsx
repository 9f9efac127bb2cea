import { CloudUploadOutlined } from '@ant-design/icons'
import { App, Form, Input, Modal, Progress, Radio } from 'antd'
import { useEffect, useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { ProgramDocument } from '../../../bridge/records'
import { requireToken } from '../../cloud/ask-platform'
import { useAuthStore } from '../../cloud/auth'
import { useCloudFileStore } from '../../cloud/cloud-file'
import { platformAddress } from '../../cloud/platform-fetch'
import { useProgramStore } from '../../program/store'
import { authAPI } from '../../system/auth'
import { cloudAPI } from '../../system/cloud'
import { fileNameOf } from '../../system/file-name'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../../ui/escape-chain'
import { formatBytes } from '../../ui/format-bytes'
import { Notice } from '../../ui/Notice'
import { Select } from '../../ui/popups'
import { useHeldProgram } from '../files/hold-program'
import { nameNewFilms } from '../files/originals'
import { takeEditIntoItem } from '../items/form-drafts'
import { normalizeQzFileName, withoutQz } from './files/records'
import styles from './SaveToCloudModal.module.css'
import { afterLastSave, type SaveTargetMode, saveAsNewFile, saveNextVersion } from './save-to-cloud'
import { spaceLabel } from './space-label'
import {
  buildUserFacingUploadErrorText,
  getFriendlyUploadErrorMessage,
  getUploadErrorAction,
  problemOf,
  UploadError,
} from './uploads/error-texts'
import { useErrorDialog } from './use-error-dialog'

interface SaveForm {
  readonly spaceId?: string
  readonly fileName: string
  readonly comment?: string
}

const texts = {
  'update-current': {
    mode: 'saveToCloud.modeUpdateCurrent',
    hint: 'saveToCloud.updateCurrentHint',
    description: 'saveToCloud.writeNextVersion',
    ok: 'saveToCloud.saveNewVersion',
    done: 'saveToCloud.savedAsNewVersion',
  },
  'rename-current': {
    mode: 'saveToCloud.modeRenameCurrent',
    hint: 'saveToCloud.renameCurrentHint',
    description: 'saveToCloud.renameFileIdDesc',
    ok: 'saveToCloud.renameAndSave',
    done: 'saveToCloud.renamedAndSaved',
  },
  'save-as-new': {
    mode: 'saveToCloud.modeSaveAsNew',
    hint: 'saveToCloud.saveAsNewHint',
    description: 'saveToCloud.saveAsNewDesc',
    ok: 'upload',
    done: 'saveToCloud.savedToCloud',
  },
} as const

/** Of the one notice that a save has. */
const NOTICE = 'save-to-cloud'

const MODES = Object.keys(texts) as SaveTargetMode[]

/** Saves the programme into a space of the user: over the open cloud file, under another name, or as a new file. */
export function SaveToCloudModal({ onClose }: { readonly onClose: () => void }) {
  useHeldProgram()
  const { t } = useTranslation('common')
  const { message, notification } = App.useApp()
  const showErrorDialog = useErrorDialog()
  const [form] = Form.useForm<SaveForm>()
  const { personal, team } = useAuthStore((state) => state.spaces)
  const currentSpaceId = useAuthStore((state) => state.currentSpaceId)
  // What was open when the dialog opened; a save changes its version.
  const [file] = useState(() => useCloudFileStore.getState().currentCloudFile)
  const [mode, setMode] = useState<SaveTargetMode>(file ? 'update-current' : 'save-as-new')
  const [progress, setProgress] = useState<number | null>(null)
  const isSaving = progress !== null
  const [films] = useState(() => nameNewFilms(useProgramStore.getState().program))
  const spaces = [...personal, ...team]
  const chosenId = Form.useWatch('spaceId', form)
  const chosen = spaces.find(({ id }) => id === chosenId)

  // The spaces are known only once somebody has looked at them, and others fill them meanwhile.
  const needsSpaces = useRef(spaces.length === 0)
  useEffect(() => {
    useAuthStore
      .getState()
      .loadSpaces()
      .catch((error) => needsSpaces.current && message.error((error as Error).message))
  }, [message])
  // The one that was looked at last may belong to a team that the user has left, and so may the open file's.
  const likelySpaceId = (spaces.find(({ id }) => id === currentSpaceId) ?? spaces[0])?.id
  const firstSpaceId = file?.spaceId ?? likelySpaceId
  useEffect(() => {
    if (firstSpaceId && !form.getFieldValue('spaceId')) form.setFieldsValue({ spaceId: firstSpaceId })
  }, [firstSpaceId, form])

  const changeMode = (next: SaveTargetMode) => {
    setMode(next)
    if (file && next !== 'save-as-new') form.setFieldsValue({ spaceId: file.spaceId })
    else if (!chosen) form.setFieldsValue({ spaceId: likelySpaceId })
    if (file && next === 'update-current') form.setFieldsValue({ fileName: withoutQz(file.fileName) })
  }

  const isShown = useRef(false)
  useEffect(() => {
    isShown.current = true
    return () => {
      isShown.current = false
    }
  }, [])

  /** However long the platform takes, the service goes on: a save that has begun ends behind the scenes. */
  const close = () => {
    if (isSaving)
      message.open({ type: 'loading', key: NOTICE, content: t('saveToCloud.goesOn'), duration: 0 })
    onClose()
  }
  useEscapeToClose(true, close, ESCAPE_PRIORITY.MODAL)

  const save = async () => {
    if (isSaving) return
    const fields = await form.validateFields().catch(() => null)
    const spaceId = fields?.spaceId
    if (!spaceId) return
    setProgress(10)
    notification.destroy(NOTICE)
    takeEditIntoItem()
    const programme = useProgramStore.getState().getProgram()
    try {
      await afterLastSave(() => send(programme, { ...fields, spaceId }))
      useCloudFileStore.getState().countSave()
      message.success({ key: NOTICE, content: t(texts[mode].done) })
      if (isShown.current) onClose()
    } catch (error) {
      console.error('[space-save] failed', error)
      message.destroy(NOTICE)
      setProgress(null)
      const problem = problemOf(error)
      if (!isShown.current) {
        // The service may be on by now, and a dialog would take the keys from it.
        const description = getFriendlyUploadErrorMessage(problem)
        notification.error({
          key: NOTICE,
          title: t('saveToCloud.saveFailed'),
          description,
          duration: 0,
          // On the right it would lie over the running order.
          placement: 'bottomLeft',
        })
        return
      }
      showErrorDialog(t('saveToCloud.saveFailed'), buildUserFacingUploadErrorText(problem, false), {
        actions:
          getUploadErrorAction(problem) === 'reauth'
            ? [{ key: 'reauth', label: t('auth.reLogin'), type: 'primary', onClick: signInAnew }]
            : [],
      })
    }
  }

  const send = async (programme: ProgramDocument, fields: SaveForm & { readonly spaceId: string }) => {
    const { spaceId } = fields
    const token = await requireToken()
    setProgress(20)
    const payload = await cloudAPI.prepareCloudProgram(programme, {
      cloudRefs: { enabled: true, spaceId, authToken: token, platformUrl: platformAddress() },
    })
    if (!payload || 'error' in payload) {
      throw new UploadError(payload?.error || t('saveToCloud.payloadFailed'), payload?.code)
    }
    setProgress(40)
    requireRoom(payload.size)

    // Placing many media may have outlasted the token.
    const fresh = (await authAPI.getToken()) ?? token
    const saving = { token: fresh, programme, payload, comment: fields.comment ?? '' }
    const name = normalizeQzFileName(fields.fileName)
    setProgress(mode === 'update-current' ? 75 : 60)
    if (!file || mode === 'save-as-new') await saveAsNewFile(spaceId, name, saving)
    else await saveNextVersion(file, saving, mode === 'rename-current' ? name : undefined)
    setProgress(100)
  }

  const requireRoom = (size: number) => {
    if (!chosen) return
    const available = chosen.storageQuotaBytes - chosen.storageUsedBytes
    if (size <= available) return
    throw new UploadError(
      t('saveToCloud.spaceInsufficient', {
        required: formatBytes(size),
        available: formatBytes(Math.max(0, available)),
      }),
      'no-room',
    )
  }

  const signInAnew = async () => {
    await useAuthStore.getState().logout()
    message.info(t('auth.pleaseReLoginRetry'))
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
      okButtonProps={{ loading: isSaving }}
      cancelText={t(isSaving ? 'saveToCloud.goOnBehind' : 'cancel')}
      onOk={save}
      onCancel={close}
    >
      {file && (
        <>
          <Notice tone={mode === 'rename-current' ? 'warning' : 'info'} title={t(texts[mode].hint)}>
            {t(texts[mode].description, { fileName: file.fileName })}
          </Notice>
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
        </>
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
          <Input.TextArea rows={2} placeholder={t('saveToCloud.commentPlaceholder')} />
        </Form.Item>
      </Form>
      {isSaving && (
        <>
          <Progress size="small" percent={progress} status={progress < 100 ? 'active' : 'success'} />
          <p className={styles.note}>{t('saveToCloud.preparingUpload')}</p>
        </>
      )}
      {films && <p className={styles.note}>{t('titleBar.filmsStay', { films })}</p>}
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

function suggestName(cloudName: string | undefined): string {
  const { currentFilePath } = useProgramStore.getState()
  return withoutQz(cloudName ?? (currentFilePath ? fileNameOf(currentFilePath) : ''))
}
