/*
 * Passes the pages' requests about cloud uploads to the upload service, and connects that
 * service's progress events to the windows. Requests and queue alike fetch the service through
 * cloudUploadService.
 */
import type { uploads } from '../../bridge/contract'
import type { Handlers } from '../../bridge/handlers'
import { cloudUploadService } from '../cloud/uploads/upload-service'
import { broadcastToAllWindows } from '../windows/safe-send'

export const uploadHandlers: Handlers<typeof uploads> = {
  uploadToSignedUrl: (_page, upload) => cloudUploadService().startUpload(upload),
  getCloudUploadTasks: () => cloudUploadService().getActiveTasks(),
  retryCloudUploadTask: (_page, taskId) => cloudUploadService().retryTask(taskId),
  removeCloudUploadTask: (_page, taskId) => cloudUploadService().removeTask(taskId),
}

/** Goes on with the uploads of the last run, and tells every window how they get on. */
export function startUploadQueue(): void {
  const queue = cloudUploadService()
  // Attached before init, so that no progress is missed once the queue starts. Windows get the
  // byte counts under a second pair of names as well.
  queue.on('progress', (progress) =>
    broadcastToAllWindows('onUploadToSignedUrlProgress', {
      ...progress,
      transferredBytes: progress.uploadedBytes,
      totalBytes: progress.size,
    }),
  )
  // Not awaited: a queue that fails to start is logged and doesn't stop the caller.
  queue.init().catch((error) => console.error('[cloud-upload] the queue could not be started:', error))
}
