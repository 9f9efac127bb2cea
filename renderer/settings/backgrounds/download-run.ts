import type { CloudResource, CloudResourceType } from '../../../bridge/records'
import { resourcesAPI } from '../../system/resources'

/** How far a run has come that fetches everything the catalogue has. */
export interface BackgroundSyncProgress {
  readonly total: number
  readonly done: number
  readonly failed: number
  readonly totalImage: number
  readonly doneImage: number
  readonly failedImage: number
  readonly totalVideo: number
  readonly doneVideo: number
  readonly failedVideo: number
}

/** What has become of the entries that a run has asked for. One that was cancelled or cleared counts no more. */
export function countRun(
  wanted: ReadonlyMap<string, CloudResourceType>,
  entries: readonly CloudResource[],
): BackgroundSyncProgress & { readonly isRunning: boolean } {
  const asked = entries.filter(({ id }) => wanted.has(id))
  const count = (status: CloudResource['downloadStatus'], type?: CloudResourceType) =>
    asked.filter((entry) => entry.downloadStatus === status && (!type || entry.resourceType === type)).length
  const types = [...wanted.values()]
  const totalImage = types.filter((type) => type === 'background-image').length
  return {
    total: wanted.size,
    done: count('downloaded'),
    failed: count('error'),
    totalImage,
    doneImage: count('downloaded', 'background-image'),
    failedImage: count('error', 'background-image'),
    totalVideo: wanted.size - totalImage,
    doneVideo: count('downloaded', 'background-video'),
    failedVideo: count('error', 'background-video'),
    isRunning: count('downloading') > 0,
  }
}

export const isMissing = ({ downloadStatus }: CloudResource) =>
  downloadStatus === 'available' || downloadStatus === 'error'

/** Windows other than the editor hear nothing of downloads, and a cancelled one is never told of. */
const LOOK_AGAIN_MS = 500

/**
 * Fetches all entries that aren't here, also those that failed before. Answers how many have failed when each has
 * arrived or failed.
 */
export async function downloadAll(
  entries: readonly CloudResource[],
  read: () => Promise<readonly CloudResource[]>,
  report: (progress: BackgroundSyncProgress) => void,
): Promise<number> {
  const wanted = new Map(entries.filter(isMissing).map(({ id, resourceType }) => [id, resourceType]))
  for (const id of wanted.keys()) await resourcesAPI.syncDownload(id)

  let wake = () => {}
  const unsubscribe = resourcesAPI.onSyncDownloadProgress(({ taskId, status }) => {
    if (wanted.has(taskId) && (status === 'done' || status === 'error')) wake()
  })
  try {
    for (;;) {
      const progress = countRun(wanted, await read())
      report(progress)
      if (!progress.isRunning) return progress.failed
      await new Promise<void>((resolve) => {
        wake = resolve
        setTimeout(resolve, LOOK_AGAIN_MS)
      })
    }
  } finally {
    unsubscribe()
  }
}
