/*
 * Asks whether the first steps are to be shown again now, at the next start, or not at all. The
 * dialog holds no state: the parent opens it and has to close it when onClose is called. Waiting
 * for the next start is settled here by resetting the onboarding settings, while starting now is
 * left to the parent's callback.
 */
import { Button, Modal } from 'antd'
import { useTranslation } from 'react-i18next'
import { useSettingsStore } from '../../settings/store/settings'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../../ui/escape-chain'
import styles from './HelpCenter.module.css'

interface RestartDialogProps {
  readonly open: boolean
  onClose(): void
  onRestartTourNow(): void
}

/** Leads through the first steps once more, now or at the next start. */
export function RestartDialog({ open, onClose, onRestartTourNow }: RestartDialogProps) {
  const { t } = useTranslation(['onboarding', 'common'])
  // Read without subscribing: just an action is needed, so changes of the settings don't render
  // the dialog again.
  const { resetOnboarding } = useSettingsStore.getState()
  useEscapeToClose(open, onClose, ESCAPE_PRIORITY.MODAL)
  const text = (key: 'description' | 'startNowDescription' | 'nextLaunchDescription') => (
    <p>{t(`helpCenter.restartTourDialog.${key}`)}</p>
  )
  // Builds a click handler and runs nothing while rendering. The action comes first, so if it
  // throws, the dialog stays open.
  const closeAfter = (action: () => void) => () => {
    action()
    onClose()
  }
  return (
    <Modal
      centered
      width={560}
      open={open}
      className={styles.restart}
      title={t('helpCenter.restartTourDialog.title')}
      footer={
        <>
          <Button onClick={onClose}>{t('common:cancel')}</Button>
          <Button onClick={closeAfter(resetOnboarding)}>
            {t('helpCenter.restartTourDialog.nextLaunchAction')}
          </Button>
          <Button danger type="primary" onClick={closeAfter(onRestartTourNow)}>
            {t('helpCenter.restartTourDialog.startNowAction')}
          </Button>
        </>
      }
      onCancel={onClose}
    >
      {text('description')}
      <p>
        <b>{t('helpCenter.restartTourDialog.startNowTitle')}</b>
      </p>
      {text('startNowDescription')}
      <p>
        <b>{t('helpCenter.restartTourDialog.nextLaunchTitle')}</b>
      </p>
      {text('nextLaunchDescription')}
    </Modal>
  )
}
