import { rmSync } from 'node:fs'
import { basename, extname } from 'node:path'
import { spaces } from '../../bridge/platform/files'
import { spaceBackgrounds } from '../../bridge/platform/shared-files'
import type { ResourceMetadata, SpaceSyncResult, UploadedBackground } from '../../bridge/records'
import { askPlatform, requireAccessToken } from '../cloud/platform-request'
import { calculateFileHash } from '../files/file-hash'
import { logDetail } from '../log-detail'
import { isShownInProgram } from '../open-program'
import {
  deleteCloudResources,
  ensureCloudResourcesTable,
  getCloudResource,
  getSyncState,
  updateSyncState,
  upsertCloudResources,
} from './cloud-rows'
import { accepted, sendContent } from './space-resources'
import { deleteLater } from './spared-pictures'
import { writeUserDb } from './user-db'

/** Takes over what has changed in a space since the last time, one page of it at a call. */
export async function syncSpaceBackgrounds(spaceId: string, token: string): Promise<SpaceSyncResult> {
  ensureCloudResourcesTable()
  const syncId = `space-backgrounds:${spaceId}`
  writeUserDb()
    .prepare(`INSERT OR IGNORE INTO sync_state (id, status, updated_at) VALUES (?, 'idle', ?)`)
    .run(syncId, Date.now())
  const { cursor } = getSyncState(syncId)
  const answer = await askPlatform({ token }, spaceBackgrounds.list, {
    spaceId,
    cursor: cursor || undefined,
  })
  if (!answer.ok) {
    console.error(`[ResourceSync] syncSpaceBackgrounds ${spaceId} 失败: ${answer.status}`)
    return { updated: 0, failed: true }
  }
  const page = await answer.json()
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
  const answer = await askPlatform({ token }, spaces.list, {}).catch(() => undefined)
  if (!answer?.ok) return
  const { personal = [], team = [] } = await answer.json()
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
  if (!isVideo && !UPLOADED_IMAGES.includes(ext)) throw new Error(`不支持的文件类型: ${ext}`)

  const space = { spaceId, token }
  const checksum = await calculateFileHash(filePath)
  await sendContent(filePath, checksum, space, {
    refused: '上传失败',
    broken: (error) => `上传文件失败: ${error}`,
  })
  const registered = await accepted(
    '注册背景失败',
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
  const answer = await askPlatform(
    { token },
    spaceBackgrounds.describe,
    { spaceId, backgroundId },
    { metadata },
  )
  return answer.ok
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
  const answer = await askPlatform({ token }, spaceBackgrounds.delete, { spaceId, backgroundId })
  if (!answer.ok && answer.status !== 404) return false
  deleteLocalBg(backgroundId)
  return true
}

function deleteLocalBg(backgroundId: string): void {
  ensureCloudResourcesTable()
  const localPath = getCloudResource(backgroundId)?.localPath
  try {
    // A colleague may have deleted it in the midst of our service.
    if (localPath && isShownInProgram(localPath)) void deleteLater([localPath])
    else if (localPath) rmSync(localPath, { force: true })
  } catch {
    // A file that is open somewhere stays; nothing refers to it any more.
  }
  deleteCloudResources([backgroundId])
}
