import { rmSync } from 'node:fs'
import { basename, extname } from 'node:path'
import type {
  CloudResourceType,
  ResourceMetadata,
  SpaceSyncResult,
  UploadedBackground,
} from '../../bridge/records'
import { askPlatform, requireAccessToken, toPathSegment } from '../cloud/platform-request'
import {
  deleteCloudResources,
  ensureCloudResourcesTable,
  getCloudResource,
  getSyncState,
  updateSyncState,
  upsertCloudResources,
} from './cloud-rows'
import { calculateFileHash } from './import'
import { post, sendContent } from './space-resources'
import { writeUserDb } from './user-db'

/** Backgrounds that a team or a person keeps in the cloud, beside those that are published for everybody. */
interface SpaceBackground {
  readonly id: string
  readonly resourceType: CloudResourceType
  readonly filename: string
  readonly downloadUrl?: string
  readonly checksum?: string
  readonly size?: number
  readonly metadata?: object
}

const backgroundsOf = (spaceId: string) => `/api/spaces/${toPathSegment(spaceId)}/backgrounds`

/** Takes over what has changed in a space since the last time, one page of it at a call. */
export async function syncSpaceBackgrounds(spaceId: string, token: string): Promise<SpaceSyncResult> {
  ensureCloudResourcesTable()
  const syncId = `space-backgrounds:${spaceId}`
  writeUserDb()
    .prepare(`INSERT OR IGNORE INTO sync_state (id, status, updated_at) VALUES (?, 'idle', ?)`)
    .run(syncId, Date.now())
  const { cursor } = getSyncState(syncId)
  const query = cursor ? `?cursor=${encodeURIComponent(cursor)}` : ''
  const answer = await askPlatform(token, 'GET', backgroundsOf(spaceId) + query)
  if (!answer.ok) {
    console.error(`[ResourceSync] syncSpaceBackgrounds ${spaceId} 失败: ${answer.status}`)
    return { updated: 0, failed: true }
  }
  const page = (await answer.json()) as { catalog: readonly SpaceBackground[]; cursor?: string }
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
  console.log(`[ResourceSync] 同步空间背景 ${spaceId}：${updated} 条`)
  return { updated }
}

/** All spaces of the signed-in person. Where one fails, the others still come. */
export async function syncAllSpaceBackgrounds(token: string): Promise<void> {
  const answer = await askPlatform(token, 'GET', '/api/spaces').catch(() => undefined)
  if (!answer?.ok) return
  type Spaces = readonly { readonly id: string }[]
  const { personal = [], team = [] } = (await answer.json()) as { personal?: Spaces; team?: Spaces }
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
  const resourceType = `user-background-${isVideo ? 'video' : 'image'}`
  const registered = await post(
    space,
    backgroundsOf(spaceId),
    { checksum, filename: basename(filePath), resourceType },
    '注册背景失败',
  )
  // It is in the space now, whether or not the list here can follow at once.
  await syncSpaceBackgrounds(spaceId, token).catch((error) => console.warn('[ResourceSync]', error))
  return {
    id: String(registered.id),
    downloadUrl: String(registered.downloadUrl ?? ''),
    resourceType: registered.resourceType as UploadedBackground['resourceType'],
  }
}

/** Stored here first, then in the space; false when the platform refuses, and the change then stays here alone. */
export async function saveSpaceBackgroundMetadata(
  backgroundId: string,
  spaceId: string,
  metadata: ResourceMetadata,
): Promise<boolean> {
  const token = await requireAccessToken()
  saveUserBgMetadata(backgroundId, metadata)
  const answer = await askPlatform(token, 'PATCH', placeOf(backgroundId, spaceId), { metadata })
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
  const answer = await askPlatform(token, 'DELETE', placeOf(backgroundId, spaceId))
  if (!answer.ok && answer.status !== 404) return false
  deleteLocalBg(backgroundId)
  return true
}

function deleteLocalBg(backgroundId: string): void {
  ensureCloudResourcesTable()
  const localPath = getCloudResource(backgroundId)?.localPath
  try {
    if (localPath) rmSync(localPath, { force: true })
  } catch {
    // A file that is open somewhere stays; nothing refers to it any more.
  }
  deleteCloudResources([backgroundId])
}

const placeOf = (backgroundId: string, spaceId: string) =>
  `${backgroundsOf(spaceId)}/${toPathSegment(backgroundId)}`
