import { existsSync, mkdirSync, readdirSync, rmSync } from 'node:fs'
import { join, parse } from 'node:path'
import type { CloudResource, DownloadProgress } from '../../bridge/records'
import { getVideoThumbnailPath } from '../../bridge/resource-paths'
import { logDetail } from '../log-detail'
import { isShownInProgram } from '../unsaved/open-program'
import {
  deleteCloudResources,
  ensureCloudResourcesTable,
  findOwnerOfLocalFile,
  getCloudResource,
  getCloudResources,
  updateCloudResourceStatus,
  updateSyncState,
} from './cloud-rows'
import { downloadManager } from './download-manager'
import { parseCloudBaseMetadata } from './records'
import { getCloudResourceDir } from './resource-paths'
import { deleteLater } from './spared-pictures'

const BACKGROUND_TYPES = ['background-image', 'background-video'] as const

const thumbnailTask = (id: string) => `${id}-thumbnail`

/**
 * Starts to fetch the file of a catalogue entry. Answers the id of the download, also when that runs already or the
 * file is here; null for an unknown entry.
 */
export function downloadCatalogResource(id: string): string | null {
  ensureCloudResourcesTable()
  const entry = getCloudResource(id)
  if (!entry) return null
  if (isBeingFetched(id) || isHere(entry)) return id
  const destPath = chooseDestination(entry)
  if (!destPath) {
    failed(id, 'the catalogue gives it no usable file name')
    return id
  }
  updateCloudResourceStatus(id, 'downloading')
  downloadManager.enqueue({
    id,
    url: entry.downloadUrl,
    destPath,
    expectedChecksum: entry.checksum ?? undefined,
    expectedSize: entry.size ?? undefined,
  })
  if (entry.resourceType === 'background-video') fetchThumbnail(entry, destPath)
  downloadManager.waitForTask(id).then(
    () => updateCloudResourceStatus(id, 'downloaded', destPath),
    (error: Error) => failed(id, error.message),
  )
  return id
}

export function cancelCloudResourceDownload(id: string): void {
  downloadManager.cancel(id)
  updateCloudResourceStatus(id, 'available', null)
}

/** Removes the copy on this computer; the catalogue keeps the entry. */
export function deleteCloudResource(id: string): boolean {
  const entry = getCloudResource(id)
  if (!entry?.localPath) return false
  removeLocalFiles(entry)
  updateCloudResourceStatus(id, 'available', null)
  return true
}

/** Gives the disk space back and forgets the catalogue, which comes whole with the next sync. */
export function clearAllCloudBackgrounds(): { cleared: number } {
  ensureCloudResourcesTable()
  const entries = BACKGROUND_TYPES.flatMap((type) => getCloudResources(type))
  for (const entry of entries) {
    if (entry.downloadStatus === 'downloading') {
      downloadManager.cancel(entry.id)
      downloadManager.cancel(thumbnailTask(entry.id))
    }
    removeLocalFiles(entry)
  }
  const videos = getCloudResourceDir('background-video')
  for (const name of existsSync(videos) ? readdirSync(videos) : []) {
    if (name.endsWith('.png')) rmSync(join(videos, name), { force: true })
  }
  deleteCloudResources(entries.map(({ id }) => id))
  updateSyncState('backgrounds', null, '0')
  return { cleared: entries.length }
}

/** Small pictures of all videos in the catalogue, so that the operator sees what there is to fetch. */
export function downloadVideoThumbnails(): void {
  mkdirSync(getCloudResourceDir('background-video'), { recursive: true })
  const missing = getCloudResources('background-video').filter((video) => {
    const name = plainFileName(video.filename)
    return (
      video.downloadStatus !== 'downloaded' &&
      name !== undefined &&
      fetchThumbnail(video, join(getCloudResourceDir('background-video'), name))
    )
  })
  if (missing.length > 0) {
    logDetail(`[ResourceSync] Enqueued ${missing.length} video thumbnail downloads`)
  }
}

/** After a run that ended in the middle of a download, or a file that somebody has removed. */
export function resetBrokenDownloads(): void {
  ensureCloudResourcesTable()
  for (const entry of getCloudResources()) {
    const isBroken =
      (entry.downloadStatus === 'downloading' && !isBeingFetched(entry.id)) ||
      (entry.downloadStatus === 'downloaded' && !isHere(entry))
    if (isBroken) updateCloudResourceStatus(entry.id, 'available', null)
  }
}

function failed(id: string, message: string): void {
  console.error(`[ResourceSync] Download failed for ${id}: ${message}`)
  updateCloudResourceStatus(id, 'error')
}

const LIVE: readonly (DownloadProgress['status'] | undefined)[] = ['pending', 'downloading', 'verifying']

const isBeingFetched = (taskId: string) => LIVE.includes(downloadManager.getTask(taskId)?.status)

const isHere = ({ downloadStatus, localPath }: CloudResource) =>
  downloadStatus === 'downloaded' && !!localPath && existsSync(localPath)

/** Answers whether the thumbnail is on its way now; false when it was here or there is none. */
function fetchThumbnail({ id, metadataJson }: CloudResource, videoPath: string): boolean {
  const { thumbnailUrl } = parseCloudBaseMetadata(metadataJson)
  const destPath = getVideoThumbnailPath(videoPath)
  // A video of an unknown kind would be overwritten by its own thumbnail.
  if (!thumbnailUrl || destPath === videoPath || existsSync(destPath)) return false
  if (!isBeingFetched(thumbnailTask(id))) {
    downloadManager.enqueue({ id: thumbnailTask(id), url: thumbnailUrl, destPath })
  }
  return true
}

function removeLocalFiles({ localPath, resourceType }: CloudResource): void {
  if (!localPath) return
  // The hall may be looking at it.
  if (isShownInProgram(localPath)) return void deleteLater([localPath])
  rmSync(localPath, { force: true })
  if (resourceType === 'background-video') rmSync(getVideoThumbnailPath(localPath), { force: true })
}

/** Two entries may give their files the same name; the second one then carries its id. */
function chooseDestination({ id, filename, resourceType }: CloudResource): string | undefined {
  const name = plainFileName(filename)
  if (!name) return undefined
  const path = join(getCloudResourceDir(resourceType), name)
  const isTaken =
    findOwnerOfLocalFile(path, id) ||
    downloadManager
      .getAllTasks()
      .some((task) => task.destPath === path && task.id !== id && isBeingFetched(task.id))
  if (!isTaken) return path
  const { dir, name: base, ext } = parse(path)
  return join(dir, `${base}-${id.replace(/[^\w-]/g, '')}${ext}`)
}

/** Names come from outside, some from other people of a team: none may lead out of its folder. */
function plainFileName(filename: string): string | undefined {
  const name = filename
    .split(/[/\\]/)
    .at(-1)
    ?.replace(/[:*?"<>|\0]/g, '-')
  return name && !/^\.+$/.test(name) ? name : undefined
}
