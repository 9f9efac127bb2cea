import type { updater } from '../../bridge/contract'
import type { Handlers } from '../../bridge/handlers'
import { app } from '../../shell'
import { confirmStart, getUpdater } from '../updater/updater'

/** A copy that runs from its sources has nothing to update; pages learn that from the empty answer to a check. */
export const updaterHandlers: Handlers<typeof updater> = {
  getAppVersion: () => app.getVersion(),
  confirmStart,
  checkForUpdates: () => {
    const service = getUpdater()
    if (service) return service.checkForUpdates()
    console.info('开发环境，跳过更新检查')
    return null
  },
  downloadUpdate: () => {
    const service = getUpdater()
    if (service) return service.downloadUpdate()
    console.info('开发环境，跳过更新下载')
  },
  installUpdate: () => {
    const service = getUpdater()
    if (service) return service.quitAndInstall()
    console.info('开发环境，跳过更新安装')
  },
}
