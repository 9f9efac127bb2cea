import { rmSync } from 'node:fs'
import { basename, extname } from 'node:path'
import { ask, isAccepted, type PlatformFailure, unlessRefused } from '../../bridge/platform/ask'
import { spaces } from '../../bridge/platform/files'
import { spaceBackgrounds } from '../../bridge/platform/shared-files'
import type { ResourceMetadata, SpaceSyncResult, UploadedBackground } from '../../bridge/records'
import { KnownFailure, say } from '../../bridge/say'
import { inNameOf, requireAccessToken } from '../cloud/platform-request'
import { checkIsFilm } from '../files/check-file'
import { calculateFileHash } from '../files/file-hash'
import { logDetail } from '../log-detail'
import { isShownInProgram } from '../unsaved/open-program'
import {
  deleteCloudResources,
  ensureCloudResourcesTable,
  getCloudResource,
  getSyncState,
  updateSyncState,
  upsertCloudResources,
} from './cloud-rows'
import { countPixels } from './media-facts'
import { accepted, sendContent } from './space-resources'
import { deleteLater, isNamedByFile } from './spared-pictures'
import { writeUserDb } from './user-db'

/** Takes over what has changed in a space since the last time, one page of it at a call. */
export async function syncSpaceBackgrounds(spaceId: string, token: string): Promise<SpaceSyncResult> {
  ensureCloudResourcesTable()
  const syncId = `space-backgrounds:${spaceId}`
  writeUserDb()
    .prepare(`INSERT OR IGNORE INTO sync_state (id, status, updated_at) VALUES (?, 'idle', ?)`)
    .run(syncId, Date.now())
  const { cursor } = getSyncState(syncId)
  const place = { spaceId, cursor: cursor || undefined }
  const page = await unlessRefused(ask(inNameOf(token), spaceBackgrounds.list, place))
  if (!page) {
    console.error(`[ResourceSync] syncSpaceBackgrounds ${spaceId} 失败`)
    return { updated: 0, failed: true }
  }
  upsertCloudResources(
    page.catalog.map(({ id, resourceType, filename, downloadUrl = '', checksum, size, metadata }) => ({
      id,
      resourceType,
      filename,
      downloadUrl,
      checksum: checksum ?? null,
      size: size ?? null,
      metadataJson: metadata ? JSON.stringify(metadata) : null,
      stylePresetsJson: null,
      catalogVersion: 0,
      spaceId,
    })),
  )
  updateSyncState(syncId, null, page.cursor ?? null)
  const updated = page.catalog.length
  logDetail(`[ResourceSync] 同步空间背景 ${spaceId}：${updated} 条`)
  return { updated }
}

/** All spaces of the signed-in person. Where one fails, the others still come. */
export async function syncAllSpaceBackgrounds(token: string): Promise<void> {
  const mine = await ask(inNameOf(token), spaces.list, {}).catch(() => undefined)
  if (!mine) return
  const { personal = [], team = [] } = mine
  for (const { id } of [...personal, ...team]) {
    await syncSpaceBackgrounds(id, token).catch((error) =>
      console.warn(`[ResourceSync] syncSpaceBackgrounds ${id} 失败:`, error),
    )
  }
}

const UPLOADED_IMAGES = ['.jpg', '.jpeg', '.png', '.webp']
const UPLOADED_VIDEOS = ['.mp4', '.webm', '.mov']

/** Puts a picture or video of the user's own into a space, for everybody there. */
export async function uploadUserBackground(filePath: string, spaceId: string): Promise<UploadedBackground> {
  const token = await requireAccessToken()
  const ext = extname(filePath).toLowerCase()
  const isVideo = UPLOADED_VIDEOS.includes(ext)
  if (!isVideo && !UPLOADED_IMAGES.includes(ext))
    throw new KnownFailure(say('type-unsupported', { type: ext }))
  if (isVideo) await checkIsFilm(filePath)
  else if ((await countPixels(filePath)) === 0) throw new KnownFailure(say('not-a-picture'))

  const space = { spaceId, token }
  const checksum = await calculateFileHash(filePath)
  await sendContent(filePath, checksum, space, {
    refused: 'background-not-announced',
    broken: (reason) => say('background-not-sent', { reason }),
  })
  const registered = await accepted(
    'background-not-placed',
    space,
    spaceBackgrounds.add,
    { spaceId },
    {
      checksum,
      filename: basename(filePath),
      resourceType: isVideo ? 'user-background-video' : 'user-background-image',
    },
  )
  // It is in the space now, whether or not the list here can follow at once.
  await syncSpaceBackgrounds(spaceId, token).catch((error) => console.warn('[ResourceSync]', error))
  return registered
}

/** Stored here first, then in the space; false when the platform refuses, and the change then stays here alone. */
export async function saveSpaceBackgroundMetadata(
  backgroundId: string,
  spaceId: string,
  metadata: ResourceMetadata,
): Promise<boolean> {
  const token = await requireAccessToken()
  saveUserBgMetadata(backgroundId, metadata)
  const place = { spaceId, backgroundId }
  return isAccepted(ask(inNameOf(token), spaceBackgrounds.describe, place, { metadata }))
}

function saveUserBgMetadata(backgroundId: string, metadata: ResourceMetadata): void {
  ensureCloudResourcesTable()
  const now = Date.now()
  const json = JSON.stringify(metadata)
  writeUserDb()
    .prepare(
      `UPDATE cloud_resources
       SET metadata_json = ?, user_metadata_json = ?, user_metadata_source = 'user', user_metadata_updated_at = ?,
         updated_at = ?
       WHERE id = ?`,
    )
    .run(json, json, now, now, backgroundId)
}

/** False when the platform refuses; one that is gone there already goes here too. */
export async function deleteSpaceBackground(backgroundId: string, spaceId: string): Promise<boolean> {
  const token = await requireAccessToken()
  const deleting = ask(inNameOf(token), spaceBackgrounds.delete, { spaceId, backgroundId })
  if (!(await isAccepted(deleting.catch(unlessGone)))) return false
  await deleteLocalBg(backgroundId)
  return true
}

function unlessGone(error: unknown): void {
  if ((error as Partial<PlatformFailure>).status !== 404) throw error
}

async function deleteLocalBg(backgroundId: string): Promise<void> {
  ensureCloudResourcesTable()
  const localPath = getCloudResource(backgroundId)?.localPath
  try {
    // A colleague may have deleted it in the midst of our service, or next Sunday's file names it.
    const isWanted = localPath && (isShownInProgram(localPath) || (await isNamedByFile(localPath)))
    if (isWanted) await deleteLater([localPath])
    else if (localPath) rmSync(localPath, { force: true })
  } catch {
    // A file that is open somewhere stays; nothing refers to it any more.
  }
  deleteCloudResources([backgroundId])
}
