/*
 * Shows a sign with a hint in the title bar while the network store says that the cloud isn't
 * there, and nothing otherwise.
 */
import { DisconnectOutlined } from '@ant-design/icons'
import { Tooltip } from 'antd'
import { useTranslation } from 'react-i18next'
import { isCloudThere, useNetworkStore } from '../../system/network-store'
import styles from './TitleBar.module.css'

export function OfflineSign() {
  const { t } = useTranslation('common')
  if (useNetworkStore(isCloudThere)) return null
  return (
    <Tooltip title={t('titleBar.offlineHint')}>
      <DisconnectOutlined className={styles.offline} aria-label={t('titleBar.offlineHint')} />
    </Tooltip>
  )
}
