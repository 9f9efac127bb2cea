/*
 * Draws the dialog in which the operator starts and stops the service for phones, sets its
 * password and reads off its address. `SyncPanel` gets state and actions from `useSyncService` and
 * picks one of two forms by `status.isRunning`; both hand the same `service` object down to a
 * shared password field. What is typed lives in that object and not in the field, so it isn't tied
 * to the form that happens to be on show.
 */
import { CopyOutlined, MobileOutlined, PoweroffOutlined, WifiOutlined } from '@ant-design/icons'
import { App, Button, Input, Modal, QRCode, Space, Spin, Tag } from 'antd'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import type { SyncServerStatus } from '../../../bridge/records'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../../ui/escape-chain'
import { Field } from '../../ui/Field'
import { IconButton } from '../../ui/IconButton'
import styles from './SyncPanel.module.css'
import { type SyncService, useSyncService } from './use-sync-service'

interface SyncPanelProps {
  readonly open: boolean
  onClose(): void
}

/** Lets phones in, and says where they find the service. */
export function SyncPanel({ open, onClose }: SyncPanelProps) {
  const { t } = useTranslation('editor')
  // Called whether the panel is open or not, as hooks have to be; `open` tells it which.
  const service = useSyncService(open)
  const { status, isBusy } = service
  // Joins the Escape chain at the rank of a modal, with `open` saying whether it takes part.
  useEscapeToClose(open, onClose, ESCAPE_PRIORITY.MODAL)
  const title = (
    <span className={styles.title}>
      <WifiOutlined aria-hidden />
      {t('syncPanel.title')}
      {status?.isRunning && <Tag className={styles.running}>{t('syncPanel.running')}</Tag>}
    </span>
  )
  // While there is no status, `status?.isRunning` is undefined and the form of the stopped service
  // shows. `isBusy` puts the spinner over either form.
  return (
    <Modal centered open={open} width={400} title={title} footer={null} onCancel={onClose}>
      <Spin spinning={isBusy}>
        {status?.isRunning ? (
          <RunningService service={service} status={status} />
        ) : (
          <StoppedService service={service} />
        )}
      </Spin>
    </Modal>
  )
}

/**
 * Enter in the field and the button do the same, so the password needn't be confirmed on its own.
 */
function StoppedService({ service }: { readonly service: SyncService }) {
  const { t } = useTranslation('editor')
  return (
    <div className={styles.form}>
      <WifiOutlined aria-hidden className={styles.symbol} />
      <p className={styles.description}>{t('syncPanel.description')}</p>
      <PasswordField
        service={service}
        label={t('syncPanel.setPassword')}
        hint={t('syncPanel.passwordRecommendation')}
        onPressEnter={service.start}
      />
      <Button type="primary" size="large" block icon={<WifiOutlined aria-hidden />} onClick={service.start}>
        {t('syncPanel.startService')}
      </Button>
    </div>
  )
}

/**
 * `status` is handed over apart from `service`, where it may be missing: the panel has checked it,
 * so the form needs no check of its own.
 */
interface RunningServiceProps {
  readonly service: SyncService
  readonly status: SyncServerStatus
}

function RunningService({ service, status }: RunningServiceProps) {
  const { t } = useTranslation(['editor', 'common'])
  const { message } = App.useApp()
  // A missing count is taken as 0, which also sets `data-any` to false.
  const { serverUrl, connectedClients = 0 } = status
  const copyAddress = async () => {
    // Without an address there is nothing to copy. The message of success waits until the
    // clipboard has taken the text.
    if (!serverUrl) return
    await navigator.clipboard.writeText(serverUrl)
    message.success(t('common:copiedToClipboard'))
  }
  // Decides on both ways to send the password. As long as the input equals the password in use,
  // there is no button and Enter does nothing; typing the old one back hides the button again.
  const isChanged = service.passwordInput !== service.password
  return (
    <div className={styles.form}>
      {serverUrl && (
        <QRCode
          className={styles.code}
          value={serverUrl}
          size={232}
          errorLevel="M"
          color="#000000"
          bgColor="#ffffff"
        />
      )}
      <Field label={t('syncPanel.serverUrl')}>
        {(id) => (
          <Space.Compact block>
            <Input id={id} readOnly className={styles.address} value={serverUrl ?? ''} />
            <IconButton
              type="default"
              size="middle"
              label={t('syncPanel.copyLink')}
              icon={<CopyOutlined aria-hidden />}
              onClick={copyAddress}
            />
          </Space.Compact>
        )}
      </Field>
      <p className={styles.devices} data-any={connectedClients > 0} role="status">
        <MobileOutlined aria-hidden />
        {t('syncPanel.connectedDevices', { count: connectedClients })}
      </p>
      <PasswordField
        service={service}
        label={t('syncPanel.password')}
        hint={t('syncPanel.passwordChangeHint')}
        onPressEnter={isChanged ? service.changePassword : undefined}
      >
        {isChanged && (
          <Button type="primary" onClick={service.changePassword}>
            {t('syncPanel.updatePassword')}
          </Button>
        )}
      </PasswordField>
      <Button danger icon={<PoweroffOutlined aria-hidden />} onClick={service.stop}>
        {t('syncPanel.stopService')}
      </Button>
    </div>
  )
}

interface PasswordFieldProps {
  readonly service: SyncService
  readonly label: string
  readonly hint: string
  readonly onPressEnter?: () => void
  readonly children?: ReactNode
}

/**
 * Controlled by `service`: a keystroke goes to `typePassword` and comes back as `passwordInput`.
 * `children` stand in the same row as the input, which joins the update button to it.
 */
function PasswordField({ service, label, hint, onPressEnter, children }: PasswordFieldProps) {
  const { t } = useTranslation('editor')
  return (
    <>
      <Field label={label}>
        {(id) => (
          <Space.Compact block>
            <Input.Password
              id={id}
              autoComplete="off"
              placeholder={t('syncPanel.passwordPlaceholder')}
              value={service.passwordInput}
              onChange={({ target }) => service.typePassword(target.value)}
              onPressEnter={onPressEnter}
            />
            {children}
          </Space.Compact>
        )}
      </Field>
      <p className={styles.hint}>{hint}</p>
    </>
  )
}
