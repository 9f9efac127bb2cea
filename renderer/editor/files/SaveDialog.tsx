/*
 * Asks before a save whether source documents go along, then runs the save and shows its progress
 * in the same dialog. What it shows comes from `useFileState`; `saveAsMode` picks the title, the
 * label and which of the two saves receives the answer. As long as it is open it holds the
 * programme at hand, so the answer can't be applied to another one.
 */
import { Button, Checkbox, Modal, Progress } from 'antd'
import { useTranslation } from 'react-i18next'
import { useProgramStore } from '../../program/store'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../../ui/escape-chain'
import { useFileState } from './file-state'
import styles from './files.module.css'
import { useHeldProgram } from './hold-program'
import { nameLeftBehind } from './originals'
import { useFileOperations } from './use-file-operations'

/** Asks whether the source documents of slide decks and PDF files go into the programme file. */
export function SaveDialog() {
  const { t } = useTranslation('common')
  const { saving, saveModalOpen, saveAsMode, includeOriginals, saveProgress } = useFileState()
  const { doSave, doSaveAs, setIncludeOriginals, setSaveModalOpen } = useFileOperations()

  // False while the dialog is closed, so the programme is only gathered when its names can be
  // shown.
  const names = saveModalOpen && nameLeftBehind(useProgramStore.getState().getProgram(), saveAsMode)

  const close = () => {
    // Escape comes here without passing the disabled Cancel button, so a running save has to be
    // guarded at this place too.
    if (!saving) setSaveModalOpen(false)
  }
  useEscapeToClose(saveModalOpen, close, ESCAPE_PRIORITY.MODAL)
  // When `saveModalOpen` turns false, the hook lets go, and whoever waits for the programme goes
  // on.
  useHeldProgram(saveModalOpen)

  return (
    <Modal
      open={saveModalOpen}
      title={t(saveAsMode ? 'titleBar.saveAs' : 'titleBar.saveProgram')}
      closable={!saving}
      mask={{ closable: !saving }}
      destroyOnHidden
      onCancel={close}
      footer={[
        <Button key="cancel" disabled={saving} onClick={close}>
          {t('cancel')}
        </Button>,
        <Button
          key="save"
          type="primary"
          autoFocus
          loading={saving}
          onClick={() => (saveAsMode ? doSaveAs(includeOriginals) : doSave(includeOriginals))}
        >
          {t(saveAsMode ? 'titleBar.saveAs' : 'save')}
        </Button>,
      ]}
    >
      <p>{t('titleBar.includeOriginalPrompt')}</p>
      <Checkbox
        checked={includeOriginals}
        disabled={saving}
        onChange={(event) => setIncludeOriginals(event.target.checked)}
      >
        {t('titleBar.includeOriginalFiles')}
      </Checkbox>
      {names && <p className={styles.leftBehind}>{t('titleBar.leftBehind', { names })}</p>}
      {saving && saveProgress && (
        <div className={styles.progress}>
          <Progress size="small" percent={saveProgress.percent ?? 0} />
          <span>{saveProgress.message}</span>
        </div>
      )}
    </Modal>
  )
}
