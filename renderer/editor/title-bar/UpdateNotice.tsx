/*
 * Shows the state of an update in two ways: a button in the title bar, drawn from the shared
 * update state, and passing messages, driven by the update events. The button leads to the "about"
 * tab of the settings until the download is complete; from then on it asks whether to install. The
 * messages share one key, so that progress, success and failure take each other's place instead of
 * piling up.
 */
import {
  CheckCircleOutlined,
  CloudDownloadOutlined,
  ExclamationCircleOutlined,
  LoadingOutlined,
} from '@ant-design/icons'
import { App, Tooltip } from 'antd'
import { useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import { useSettingsStore } from '../../settings/store/settings'
import { followUpdates, useUpdateState } from '../../system/update-state'
import styles from './TitleBar.module.css'

/**
 * Also the key by which the message is taken away on unmount.
 */
const PROGRESS_NOTICE = 'app-update-download-progress'
/** Per cent between two notices. */
const NOTICE_STEP = 5

/** How far a newer version has come: a small button that leads to its details, and installs it when it is ready. */
export function UpdateNotice() {
  const { t } = useTranslation('common')
  const { checking, available, downloading, downloaded, progress, newVersion, error } = useUpdateState()
  useDownloadNotices()
  const install = useInstallQuestion()
  // Stands after the hooks: the messages must be followed even while there is no button to draw.
  if (!(checking || available || downloading || downloaded || error)) return null

  // The order decides when several flags are set. A finished download comes first, so a later
  // error does not take the installation away; a known version outranks a new check, which then
  // only changes the icon.
  const look = () => {
    if (downloaded)
      return { Icon: CheckCircleOutlined, text: `${t('titleBar.installNow')} ${newVersion}`.trim() }
    if (error) return { Icon: ExclamationCircleOutlined, text: t('titleBar.updateError') }
    if (downloading) return { Icon: LoadingOutlined, text: t('titleBar.downloadProgress', { progress }) }
    if (checking && !available) return { Icon: LoadingOutlined, text: t('titleBar.checking') }
    const Icon = checking ? LoadingOutlined : CloudDownloadOutlined
    return { Icon, text: t('titleBar.updateFound', { version: newVersion }) }
  }
  const showDetails = () => {
    // Read at the click through getState, so the button does not render again with each change of
    // the settings.
    const { setActiveTab, setSettingsOpen } = useSettingsStore.getState()
    setActiveTab('about')
    setSettingsOpen(true)
  }
  const { Icon, text } = look()
  return (
    <Tooltip title={t(downloaded ? 'titleBar.updateReady' : 'titleBar.updateDetail')}>
      <button
        type="button"
        className={styles.update}
        data-state={error ? 'failed' : downloaded ? 'ready' : undefined}
        aria-label={text}
        onClick={downloaded ? install : showDetails}
      >
        <Icon aria-hidden /> <span>{text}</span>
      </button>
    </Tooltip>
  )
}

/** Follows the download in one notice, which each next one replaces. */
function useDownloadNotices(): void {
  const { t } = useTranslation('common')
  const { message } = App.useApp()
  useEffect(() => {
    const key = PROGRESS_NOTICE
    let announced = -1
    const stop = followUpdates({
      onProgress: (progress) => {
        // Lets a notice through at 5 or more above the last one, and at 100 in any case. From -1
        // the first comes at 4; after a 4, 7 is dropped and 9 is shown.
        if (progress < 100 && progress < announced + NOTICE_STEP) return
        announced = progress
        // What has arrived is laid ready after the service: until then nothing lies over the preview.
        const duration = progress < 100 ? 0 : 4
        message.open({ key, type: 'loading', content: t('titleBar.downloading', { progress }), duration })
      },
      onDownloaded: ({ version }) => {
        announced = 100
        const content = t('titleBar.downloadComplete', { version })
        message.open({ key, type: 'success', content, duration: 4 })
      },
      onError: (error) => {
        // Back to the start, so that another attempt is announced from its first per cents again.
        announced = -1
        message.open({ key, type: 'error', content: t('titleBar.updateFailed', { error }), duration: 5 })
      },
    })
    // A progress message has duration 0 and would never close by itself, so it has to be destroyed
    // along with the subscription.
    return () => {
      stop()
      message.destroy(key)
    }
  }, [message, t])
}

/**
 * Returns the click handler rather than asking at once. The version is read when the button is
 * pressed, so the question names the one known at that moment.
 */
function useInstallQuestion(): () => void {
  const { t } = useTranslation('common')
  const { modal, message } = App.useApp()
  return () => {
    const version = useUpdateState.getState().newVersion.trim()
    modal.confirm({
      title: t('titleBar.installUpdateTitle'),
      content: t('titleBar.installUpdateContent', { version }),
      okText: t('titleBar.installNow'),
      cancelText: t('titleBar.later'),
      // Returns nothing, so the dialog closes at once and does not wait for the installation; the
      // short loading message takes over.
      onOk: () => {
        const content = t('titleBar.installing')
        message.open({ key: 'app-update-installing', type: 'loading', content, duration: 2 })
        // What stands in its way arrives as an event.
        globalThis.updater?.installUpdate().catch(() => {})
      },
    })
  }
}
