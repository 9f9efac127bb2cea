import { App, Button, Modal } from 'antd'
import { useTranslation } from 'react-i18next'
import { describe, say } from '../../../bridge/say'
import { fileNameOf } from '../../system/file-name'
import { putIntoWords } from '../../texts/from-main'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../../ui/escape-chain'
import { useFileState } from './file-state'
import styles from './files.module.css'
import { findResumeIndex } from './resume'
import { dropUnsavedWork, takeUnsavedWork, type UnsavedWork } from './unsaved-work'
import { useFileOperations } from './use-file-operations'

/** A service left in the middle of a song can go on there. */
export function ResumePrompt() {
  const unsavedWork = useFileState((state) => state.unsavedWork)
  return unsavedWork ? <UnsavedWorkQuestion work={unsavedWork} /> : <PositionQuestion />
}

/** It has to be answered: whatever is done behind it would take the place of the work. */
function UnsavedWorkQuestion({ work }: { readonly work: UnsavedWork }) {
  const { t, i18n } = useTranslation('common')
  const { message } = App.useApp()
  const { filePath, cloudFile, document, isDirty, hasLooseWords } = work.copy
  const isUnsaved = isDirty || hasLooseWords
  const name = (filePath && fileNameOf(filePath)) || cloudFile?.fileName || t('titleBar.untitled')
  const time = new Date(work.savedAt).toLocaleString(i18n.language, {
    dateStyle: 'medium',
    timeStyle: 'short',
  })
  const take = () =>
    takeUnsavedWork(work).catch((error) => {
      console.error('[files] the unsaved work could not be restored:', error)
      message.error(putIntoWords(say('open-failed', { reason: describe(error) })))
    })

  return (
    <Modal
      open
      title={t(isUnsaved ? 'titleBar.unsavedTitle' : 'titleBar.brokenOffTitle')}
      closable={false}
      keyboard={false}
      mask={{ closable: false }}
      footer={[
        <Button key="drop" onClick={() => dropUnsavedWork(work)}>
          {t('titleBar.unsavedDrop')}
        </Button>,
        <Button key="take" type="primary" autoFocus onClick={take}>
          {t('titleBar.unsavedTake')}
        </Button>,
      ]}
    >
      {isUnsaved && <p>{t(isDirty ? 'titleBar.unsavedHint' : 'titleBar.looseWordsHint')}</p>}
      {work.hasScreens && <p>{t('titleBar.screensHint')}</p>}
      <p className={styles.secondary}>
        {t('titleBar.unsavedInfo', { name, time, count: document.program?.length ?? 0 })}
      </p>
    </Modal>
  )
}

function PositionQuestion() {
  const { t } = useTranslation('common')
  const { pendingOpen, saving } = useFileState()
  const { closeResumePrompt, handleResumeContinue, handleResumeFromStart } = useFileOperations()
  const resumeSlide = pendingOpen?.program.program[findResumeIndex(pendingOpen.program)]

  useEscapeToClose(pendingOpen !== null, closeResumePrompt, ESCAPE_PRIORITY.MODAL)

  return (
    <Modal
      open={pendingOpen !== null}
      title={t('titleBar.resumeTitle')}
      mask={{ closable: !saving }}
      destroyOnHidden
      onCancel={closeResumePrompt}
      footer={[
        <Button key="cancel" onClick={closeResumePrompt}>
          {t('cancel')}
        </Button>,
        <Button key="start" onClick={handleResumeFromStart}>
          {t('titleBar.resumeFromStart')}
        </Button>,
        <Button key="continue" type="primary" autoFocus onClick={handleResumeContinue}>
          {t('titleBar.resumeContinue')}
        </Button>,
      ]}
    >
      <p>{t('titleBar.resumeHint')}</p>
      <p className={styles.secondary}>
        {resumeSlide?.type === 'lyrics'
          ? t('titleBar.resumeInfo', { title: resumeSlide.title, section: resumeSlide.currentSection + 1 })
          : t('titleBar.resumeUnavailable')}
      </p>
    </Modal>
  )
}
