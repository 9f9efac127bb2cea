/*
 * Asks for confirmation and then signs this device out through the auth store. The dialog and the
 * settings close only once that has succeeded; after a failure both stay open, so the person can
 * try again at once.
 */
import { DisconnectOutlined } from '@ant-design/icons'
import { App, Button, Modal } from 'antd'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useAuthStore } from '../../cloud/auth'
import { ESCAPE_PRIORITY } from '../../ui/escape-chain'
import { usePopup } from '../../ui/use-popup'
import { useSettingsStore } from '../store/settings'

/** Takes this device's sign-in back, also on the platform. */
export function UnbindDevice() {
  const { t } = useTranslation(['settings', 'common'])
  const { message } = App.useApp()
  // Before the dialog that it lies on.
  const question = usePopup(ESCAPE_PRIORITY.MODAL - 1)
  const [isBusy, setBusy] = useState(false)

  // The order counts: everything after the first await runs only when the unbinding went through.
  // A rejection skips to the error message and leaves the question standing.
  const unbind = async () => {
    setBusy(true)
    try {
      await useAuthStore.getState().unbindDevice()
      question.onOpenChange(false)
      useSettingsStore.getState().setSettingsOpen(false)
      message.success(t('account.unbound'))
    } catch {
      message.error(t('account.unbindFailed'))
    } finally {
      // Runs after success and failure alike; otherwise the confirm button would go on loading and
      // take no second try.
      setBusy(false)
    }
  }

  return (
    <>
      <Button danger icon={<DisconnectOutlined aria-hidden />} onClick={() => question.onOpenChange(true)}>
        {t('account.unbindDevice')}
      </Button>
      <Modal
        centered
        width={400}
        open={question.open}
        title={t('account.unbindConfirmTitle')}
        okText={t('account.unbind')}
        okButtonProps={{ danger: true, loading: isBusy }}
        cancelText={t('common:cancel')}
        onOk={unbind}
        onCancel={() => question.onOpenChange(false)}
      >
        {t('account.unbindConfirmContent')}
      </Modal>
    </>
  )
}
