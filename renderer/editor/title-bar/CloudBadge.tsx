/*
 * Draws the cloud badge of the title bar, with a tooltip about the file, the holder of its lock
 * and the state of the renewal. Everything comes from the cloud file store, and without a current
 * cloud file nothing is drawn.
 */
import { CloudOutlined } from '@ant-design/icons'
import { Tooltip } from 'antd'
import { useTranslation } from 'react-i18next'
import { isShutOut, useCloudFileStore } from '../../cloud/cloud-file'
import styles from './TitleBar.module.css'

/** Says that the programme is a file of a space, and how its edit lock is doing. */
export function CloudBadge() {
  const { t, i18n } = useTranslation('common')
  const file = useCloudFileStore((state) => state.currentCloudFile)
  const failure = useCloudFileStore((state) => state.lockFailure)
  if (!file) return null

  const { fileName } = file
  // When the failure means being shut out, the holder that it names replaces the lock kept with
  // the file.
  const lock = isShutOut(failure) ? failure?.holder : file.lock
  // Parts without a value are falsy and filtered out before joining, so a lock without a device
  // name leaves no empty line.
  const lines = [
    t('titleBar.cloudFile', { fileName }),
    lock && t('titleBar.lockedBy', { displayName: lock.lockedBy.displayName }),
    lock?.deviceName && t('titleBar.device', { deviceName: lock.deviceName }),
    lock &&
      t('titleBar.lockedUntil', {
        time: new Date(lock.expiresAt).toLocaleString(i18n.language),
      }),
    failure
      ? t('titleBar.renewalStatus', { status: failure.message || t('titleBar.cloudLockFailed') })
      : t('titleBar.renewalNormal'),
  ]
  return (
    <Tooltip title={<div className={styles.lines}>{lines.filter(Boolean).join('\n')}</div>}>
      <span className={styles.cloudBadge} data-failing={failure !== null}>
        <CloudOutlined aria-hidden /> {t('titleBar.cloudEdit')}
      </span>
    </Tooltip>
  )
}
