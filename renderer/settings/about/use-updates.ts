import { App } from 'antd'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'

interface UpdateState {
  readonly checking: boolean
  readonly available: boolean
  readonly downloading: boolean
  readonly downloaded: boolean
  /** 0 to 100 */
  readonly progress: number
  readonly newVersion: string
}

/** Newer versions of the program. What comes of a request arrives as events, also when another screen made it. */
export function useUpdates() {
  const { t } = useTranslation('settings')
  const { message } = App.useApp()
  const [state, setState] = useState<UpdateState>({
    checking: false,
    available: false,
    downloading: false,
    downloaded: false,
    progress: 0,
    newVersion: '',
  })

  useEffect(() => {
    const { updater } = globalThis
    if (!updater) return
    const change = (changes: Partial<UpdateState>) => setState((known) => ({ ...known, ...changes }))
    const stops = [
      updater.onCheckingForUpdate(() => change({ checking: true })),
      updater.onUpdateAvailable(({ version }) =>
        change({ checking: false, available: true, newVersion: version }),
      ),
      updater.onUpdateNotAvailable(() => {
        change({ checking: false })
        message.info(t('about.upToDate'))
      }),
      updater.onDownloadProgress(({ percent }) => change({ downloading: true, progress: percent })),
      updater.onUpdateDownloaded(() => change({ downloading: false, downloaded: true })),
      updater.onUpdateError((error) => {
        change({ checking: false, downloading: false })
        message.error(t('about.updateFailed', { error }))
      }),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  }, [message, t])

  /** A build without updates says so instead of checking. */
  const check = async () => {
    const answer = await ask(() => globalThis.updater?.checkForUpdates())
    if (answer == null) message.warning('更新功能仅在打包版本中可用')
  }
  const download = () => ask(() => globalThis.updater?.downloadUpdate())
  const install = () => ask(() => globalThis.updater?.installUpdate())

  return { ...state, check, download, install }
}

/** Failures arrive as an event too, and are told there. */
const ask = (request: () => Promise<unknown> | undefined) => Promise.resolve(request()).catch(() => 'failed')
