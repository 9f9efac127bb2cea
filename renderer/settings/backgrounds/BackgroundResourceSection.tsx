/*
 * Shows the figures of the published cloud backgrounds with buttons to fetch or clear them, and
 * the panel for the spaces' own below. The figures are computed from the entries of useCatalogue,
 * so both actions end by bringing that list up to date. Fetching refreshes the catalogue, reads it
 * again and downloads what is missing, while progress feeds the bar. Clearing first passes through
 * a question.
 */
import { CloudSyncOutlined, DeleteOutlined } from '@ant-design/icons'
import { App, Button, Progress } from 'antd'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { authAPI } from '../../system/auth'
import { resourcesAPI } from '../../system/resources'
import { FAILURE_SECONDS } from '../../ui/failure-seconds'
import { formatBytes } from '../../ui/format-bytes'
import { Question } from '../Question'
import styles from './backgrounds.module.css'
import { type BackgroundSyncProgress, downloadAll, isMissing } from './download-run'
import { UserBackgroundsPanel } from './UserBackgroundsPanel'
import { useCatalogue } from './use-catalogue'

/** Backgrounds from the cloud: those that are published for everybody, and the spaces' own. */
export function BackgroundResourceSection() {
  return (
    <>
      <PublishedBackgrounds />
      <hr />
      <UserBackgroundsPanel />
    </>
  )
}

function PublishedBackgrounds() {
  const { t } = useTranslation('settings')
  const { message } = App.useApp()
  const { entries, read } = useCatalogue('background-image', 'background-video')
  const [isAsking, setAsking] = useState(false)
  const [isClearing, setClearing] = useState(false)
  const [isRunning, setRunning] = useState(false)
  // Undefined until downloadAll reports for the first time, so a run that finds nothing to
  // download shows no bar.
  const [progress, setProgress] = useState<BackgroundSyncProgress>()

  const run = async () => {
    setRunning(true)
    try {
      // Asked first, so that without a login the user gets a warning instead of a failed sync. The
      // return still passes through finally, which frees the button.
      if (!(await authAPI.getToken())) {
        message.warning(t('backgrounds.loginRequired'))
        return
      }
      const { backgroundsFailed } = await resourcesAPI.syncCheck()
      // The check can report a failure in its result without rejecting; throwing sends both kinds
      // to the same message.
      if (backgroundsFailed) throw new Error('The catalogue could not be asked')
      // The fresh list is taken from the return value, since entries in this closure is still the
      // one from the render in which the button was pressed.
      const found = await read()
      // The result is the number of failed downloads. Single failures therefore end in a warning
      // with their count, and only an error that stops the whole run reaches the catch.
      const failed = found.some(isMissing) ? await downloadAll(found, read, setProgress) : 0
      if (failed > 0) message.warning(t('backgrounds.someFailed', { count: failed }), FAILURE_SECONDS)
      else message.success(t('backgrounds.allUpToDate'))
    } catch (error) {
      console.error('The backgrounds were not fetched:', error)
      message.error(t('backgrounds.syncResourcesFailed'))
    } finally {
      setRunning(false)
      // Dropped with the run, or the next one would open with the old bar.
      setProgress(undefined)
    }
  }

  const clear = async () => {
    setClearing(true)
    try {
      const { cleared } = await resourcesAPI.syncClearAllCloudBackgrounds()
      message.success(t('backgrounds.clearSuccess', { count: cleared }))
    } catch {
      message.error(t('backgrounds.clearFailed'))
    }
    // Part of them may be gone after a failure, too.
    await read().catch((error) => console.error('The catalogue is unknown:', error))
    // Comes after the reading, so the button stays busy until the figures are right. The reading
    // catches its own error, so this line is reached even when it fails.
    setClearing(false)
  }
  const count = (type: string) => entries.filter(({ resourceType }) => resourceType === type).length
  // Adds up only what lies on this device, and an unknown size counts as 0: with 2000 downloaded,
  // null downloaded and 500 merely available, the sum is 2000.
  const used = entries
    .filter(({ downloadStatus }) => downloadStatus === 'downloaded')
    .reduce((sum, { size }) => sum + (size ?? 0), 0)
  return (
    <>
      <section className={styles.status} aria-label={t('backgrounds.statusTitle')}>
        <h3>{t('backgrounds.statusTitle')}</h3>
        <dl className={styles.figures}>
          <dt>{t('backgrounds.cloudTotal')}</dt>
          <dd>{t('backgrounds.count', { count: entries.length })}</dd>
          <dt>{t('backgrounds.cloudImages')}</dt>
          <dd>{t('backgrounds.count', { count: count('background-image') })}</dd>
          <dt>{t('backgrounds.cloudVideos')}</dt>
          <dd>{t('backgrounds.count', { count: count('background-video') })}</dd>
          <dt>{t('backgrounds.storageUsed')}</dt>
          <dd>{formatBytes(used)}</dd>
        </dl>
        {isRunning && progress && progress.total > 0 && <RunProgress progress={progress} />}
      </section>
      <p className={styles.hint}>{t('backgrounds.clearHint')}</p>
      <div className={styles.buttons}>
        <Button
          danger
          icon={<DeleteOutlined aria-hidden />}
          loading={isClearing}
          onClick={() => setAsking(true)}
        >
          {t('backgrounds.clearAllBtn')}
        </Button>
        <Button icon={<CloudSyncOutlined aria-hidden />} loading={isRunning} onClick={run}>
          {t('backgrounds.syncResourcesBtn')}
        </Button>
      </div>
      <Question
        open={isAsking}
        title={t('backgrounds.clearTitle')}
        okText={t('backgrounds.clearBtn')}
        onClose={() => setAsking(false)}
        onConfirm={clear}
      >
        {t('backgrounds.clearConfirm')}
      </Question>
    </>
  )
}

function RunProgress({ progress }: { readonly progress: BackgroundSyncProgress }) {
  const { t } = useTranslation('settings')
  const { done, failed, total } = progress
  // Failed files count as finished, so the bar reaches its end even when some are lost: 7 done and
  // 1 failed of 10 give 8 / 10 and 80 percent. The caller draws this only for a total above 0,
  // which keeps the division valid.
  const ended = done + failed
  return (
    <div className={styles.run} role="status">
      <p>
        {t('backgrounds.downloadProgress', {
          done,
          images: progress.doneImage + progress.failedImage,
          totalImages: progress.totalImage,
          videos: progress.doneVideo + progress.failedVideo,
          totalVideos: progress.totalVideo,
        })}{' '}
        {failed > 0 && t('backgrounds.downloadFailed', { count: failed })}
      </p>
      <Progress
        size={{ height: 4 }}
        percent={Math.round((ended / total) * 100)}
        status={failed > 0 ? 'exception' : 'active'}
        format={() => `${ended} / ${total}`}
      />
    </div>
  )
}
