/*
 * Draws the way of an update as buttons that follow one another: check, download, install. Nothing
 * is kept here; the flags and the progress come from useUpdates, and a press only sends a request.
 */
import { CloudDownloadOutlined, ReloadOutlined } from '@ant-design/icons'
import { Button, Progress } from 'antd'
import { useTranslation } from 'react-i18next'
import styles from './about.module.css'
import { useUpdates } from './use-updates'

export function Updates() {
  const { t } = useTranslation('settings')
  // What is left in updates are the actions check, download and install. The download button shows
  // only while neither downloading nor downloaded is set, so it comes back when a download fails.
  const { checking, available, downloading, downloaded, progress, newVersion, ...updates } = useUpdates()
  return (
    <section>
      <div className={styles.buttons}>
        <Button icon={<ReloadOutlined aria-hidden />} loading={checking} onClick={updates.check}>
          {t('about.checkUpdate')}
        </Button>
        {available && !downloading && !downloaded && (
          <Button type="primary" icon={<CloudDownloadOutlined aria-hidden />} onClick={updates.download}>
            {t('about.downloadVersion', { version: newVersion })}
          </Button>
        )}
        {downloaded && (
          <Button type="primary" onClick={updates.install}>
            {t('about.installRestart')}
          </Button>
        )}
      </div>
      {downloading && (
        <div className={styles.download}>
          <Progress size="small" percent={progress} />
          <small>{t('about.downloadingHint')}</small>
        </div>
      )}
    </section>
  )
}
