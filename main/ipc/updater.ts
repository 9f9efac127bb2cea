import type { updater } from '../../bridge/contract'
import type { Handlers } from '../../bridge/handlers'
import { app } from '../../shell'

/** There is no place yet that offers newer versions. Pages learn that from the empty answer to a check. */
export const updaterHandlers: Handlers<typeof updater> = {
  getAppVersion: () => app.getVersion(),
  checkForUpdates: () => {
    console.info('开发环境，跳过更新检查')
    return null
  },
  downloadUpdate: () => console.info('开发环境，跳过更新下载'),
  installUpdate: () => console.info('开发环境，跳过更新安装'),
}
