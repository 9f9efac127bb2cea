import { App } from 'antd'
import { useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import { followUpdates, useUpdateState } from '../../system/update-state'

/** Newer versions of the program. What comes of a request arrives as events, also when another screen made it. */
export function useUpdates() {
  const { t } = useTranslation('settings')
  const { message } = App.useApp()
  const state = useUpdateState()

  useEffect(
    () =>
      followUpdates({
        onNotAvailable: () => message.info(t('about.upToDate')),
        onError: (error) => message.error(t('about.updateFailed', { error })),
      }),
    [message, t],
  )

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
