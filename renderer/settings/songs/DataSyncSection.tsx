/*
 * Shows what song data this computer holds and lets the operator sync songs or download
 * embeddings. The figures come from useSongStatus, which reads them again at each progress report,
 * and on a timer while a sync runs or no songs are there. What run has started here is kept apart
 * from that, and both together decide which activity is named. In online mode a note takes the
 * place of it all.
 */
import { CloudDownloadOutlined, ReloadOutlined, SyncOutlined } from '@ant-design/icons'
import { App, Button } from 'antd'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { messageOf } from '../../../bridge/message-of'
import type { SongMode, SongSyncStatus } from '../../../bridge/records'
import { songAPI } from '../../system/song'
import { formatBytes } from '../../ui/format-bytes'
import { useSettingsStore } from '../store/settings'
import styles from './songs.module.css'
import { hasOfflineAISearch, useSongStatus } from './use-song-status'

/** The songs on this computer: what is there, and a way to more. */
export function DataSyncSection() {
  const { t } = useTranslation('settings')
  const { message } = App.useApp()
  // Turns true each time the operator comes to this tab, which is what sets off the effect below.
  const isShown = useSettingsStore((state) => state.settingsOpen && state.activeTab === 'sync')
  const [mode, setMode] = useState<SongMode>('offline')
  const [running, setRunning] = useState<'Songs' | 'Embeddings' | null>(null)
  // Followed even while the tab is hidden, so progress texts that arrive meanwhile are there when
  // it is opened.
  const { status, failure, isSyncing, progressText, setProgressText, refresh } = useSongStatus(true)

  // The song library may have been switched since the tab was last looked at.
  useEffect(() => {
    if (!isShown) return
    // When the mode can't be read, the last known one stays, at first 'offline'.
    songAPI.getMode().then(setMode, () => {})
    void refresh()
  }, [isShown, refresh])

  // Must stay below the hooks: React needs the same hooks in the same order at each rendering,
  // whatever the mode.
  if (mode === 'online') return <p className={styles.note}>{t('dataSync.onlineMode')}</p>

  // Runs one sync from its button to its message. The figures are read again before success is
  // told. As refresh keeps its own failure to itself, figures that can't be read don't make a
  // finished sync look failed.
  const run = async (what: 'Songs' | 'Embeddings', sync: () => Promise<void>) => {
    setRunning(what)
    setProgressText(t(`dataSync.startSync${what}`))
    try {
      await sync()
      await refresh()
      message.success(t(`dataSync.sync${what}Complete`))
    } catch (error) {
      message.error(messageOf(error))
      // Otherwise the text of the start or of the last progress would stay beside the error.
      setProgressText('')
    }
    // Reached after success and failure alike, as the catch above doesn't throw on; the buttons
    // are free again from here.
    setRunning(null)
  }

  // Covers only what was started here. Both buttons show it as loading, in which state antd
  // ignores clicks, so the two syncs can't be started side by side.
  const isBusy = running !== null
  // A target that the status names comes first. The button pressed decides only while the status
  // reports no sync, as between the click and the next reading.
  const isEmbeddings = status?.syncingTarget === 'embeddings' || (!isSyncing && running === 'Embeddings')
  // Only the next missing step asks for attention.
  const nextStep = status?.totalSongs === 0 ? 'Songs' : status && !hasOfflineAISearch(status) && 'Embeddings'
  // A failure takes the place of the figures, since refresh empties the status along with it. The
  // waiting text appears only until the first answer.
  return (
    <>
      <section className={styles.status} aria-label={t('dataSync.statusTitle')}>
        <h3>{t('dataSync.statusTitle')}</h3>
        {failure !== undefined ? (
          <p role="alert" className={styles.failure}>
            {messageOf(failure)}
          </p>
        ) : status ? (
          <Figures
            status={status}
            activity={isSyncing || isBusy ? (isEmbeddings ? 'syncingEmbeddings' : 'syncingSongs') : 'idle'}
          />
        ) : (
          <p>正在读取同步状态...</p>
        )}
        {progressText && (
          <p role="status" className={styles.running}>
            {isBusy && <SyncOutlined aria-hidden spin />} {progressText}
          </p>
        )}
      </section>
      <div className={styles.buttons}>
        <Button
          type={nextStep === 'Songs' ? 'primary' : 'default'}
          icon={<ReloadOutlined aria-hidden />}
          loading={isBusy}
          onClick={() => run('Songs', songAPI.startSync)}
        >
          {t('dataSync.syncSongsBtn')}
        </Button>
        <Button
          type={nextStep === 'Embeddings' ? 'primary' : 'default'}
          icon={<CloudDownloadOutlined aria-hidden />}
          loading={isBusy}
          onClick={() => run('Embeddings', songAPI.startEmbeddingsSync)}
        >
          {t('dataSync.downloadEmbeddingsBtn')}
        </Button>
      </div>
    </>
  )
}

interface FiguresProps {
  readonly status: SongSyncStatus
  /**
   * Also the last part of the text's key, as in dataSync.idle: a new activity needs a text of that
   * name.
   */
  readonly activity: 'idle' | 'syncingSongs' | 'syncingEmbeddings'
}

function Figures({ status, activity }: FiguresProps) {
  const { t, i18n } = useTranslation(['settings', 'common'])
  // Without a time the songs count as not synced; otherwise it is written in the manner of the
  // chosen language.
  const { lastSyncAt } = status
  return (
    <>
      <dl className={styles.figures}>
        <dt>{t('dataSync.songs')}</dt>
        <dd>{t('dataSync.songCount', { count: status.totalSongs })}</dd>
        <dt>{t('dataSync.vectors')}</dt>
        <dd>{t('dataSync.songCount', { count: status.totalEmbeddings })}</dd>
        <dt>{t('dataSync.dbSize')}</dt>
        <dd>{formatBytes(status.songsDbSizeBytes)}</dd>
        <dt>{t('dataSync.embeddingDbSize')}</dt>
        <dd>{formatBytes(status.embeddingsDbSizeBytes)}</dd>
        <dt>{t('dataSync.totalDbSize')}</dt>
        <dd>{formatBytes(status.totalDbSizeBytes)}</dd>
      </dl>
      <Fact label={t('dataSync.offlineSearch')}>
        {hasOfflineAISearch(status) ? t('common:enabled') : t('dataSync.notDownloaded')}
      </Fact>
      <Fact label={t('dataSync.statusLabel')} isRunning={activity !== 'idle'}>
        {t(`dataSync.${activity}`)}
      </Fact>
      <Fact label={t('dataSync.lastSync')}>
        {lastSyncAt
          ? new Date(lastSyncAt).toLocaleString(i18n.language, { dateStyle: 'short', timeStyle: 'short' })
          : t('dataSync.notSynced')}
      </Fact>
    </>
  )
}

interface FactProps {
  readonly label: string
  readonly isRunning?: boolean
  readonly children: string
}

/**
 * Turns "Status:" into "Status: ", since JSX drops the line break between label and value. Other
 * labels stay as they are.
 */
const Fact = ({ label, isRunning, children }: FactProps) => (
  <p>
    {/* A full-width colon brings its own space along. */}
    {label.replace(/:$/, ': ')}
    <b className={isRunning ? styles.running : undefined}>{children}</b>
  </p>
)
