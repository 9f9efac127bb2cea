/*
 * Joins the calls that pages make to the main process's sign-in, network status and upload queue.
 * A handler gets the calling page first, then the call's own arguments. Upload progress goes the
 * other way, from the queue to the windows, once `startUploadQueue` has run.
 */
import type { auth, network, uploads } from '../../bridge/contract'
import type { Handlers } from '../../bridge/handlers'
import { getNetworkStatus, updateOnlineStatus } from '../network-status'
import { broadcastToAllWindows } from '../windows/safe-send'
import {
  getAccessToken,
  getAuthState,
  initiateLogin,
  logout,
  pollForAuthorization,
  unbindDevice,
  verifyDevice,
} from './auth'
import { cloudUploadService } from './uploads/upload-service'

/**
 * Functions named here without a wrapper are handed the page as their first argument, so a
 * parameter added to one of them would receive it.
 */
export const authHandlers: Handlers<typeof auth> = {
  authLogin: (_page, deviceName) => initiateLogin(deviceName),
  authPoll: (_page, deviceCode) => pollForAuthorization(deviceCode),
  authLogout: logout,
  authGetState: getAuthState,
  authVerify: verifyDevice,
  authGetToken: getAccessToken,
  authUnbindDevice: unbindDevice,
}

export const networkHandlers: Handlers<typeof network> = {
  getNetworkStatus,
  reportOnlineStatus: (_page, online) => updateOnlineStatus(online),
}

/**
 * The service is looked up at each call, so importing this module doesn't touch it.
 */
export const uploadHandlers: Handlers<typeof uploads> = {
  uploadToSignedUrl: (_page, upload) => cloudUploadService().startUpload(upload),
  getCloudUploadTasks: () => cloudUploadService().getActiveTasks(),
  retryCloudUploadTask: (_page, taskId) => cloudUploadService().retryTask(taskId),
  removeCloudUploadTask: (_page, taskId) => cloudUploadService().removeTask(taskId),
}

/** Goes on with the uploads of the last run, and tells every window how they get on. */
export function startUploadQueue(): void {
  const queue = cloudUploadService()
  // Listens before `init`, or progress told during it would be missed. With 50 of 200 bytes sent,
  // windows get `transferredBytes` 50 and `totalBytes` 200 beside the original fields.
  queue.on('progress', (progress) =>
    broadcastToAllWindows('onUploadToSignedUrlProgress', {
      ...progress,
      transferredBytes: progress.uploadedBytes,
      totalBytes: progress.size,
    }),
  )
  // Not awaited: the caller goes on at once, and a rejection ends in the log instead of going
  // unhandled.
  queue.init().catch((error) => console.error('[cloud-upload] 上传队列无法启动:', error))
}
