import { Button, Modal } from 'antd'
import { useTranslation } from 'react-i18next'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../../ui/escape-chain'
import { useFileState } from './file-state'
import styles from './files.module.css'
import { findResumeIndex } from './resume'
import { useFileOperations } from './use-file-operations'

/** A service left in the middle of a song can go on there. */
export function ResumePrompt() {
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
