import { Router } from 'express'
import { accessSpace, requireRole, signedInPerson } from '../access'
import { Refusal, requiredText } from '../http'
import type { Domain, Platform } from '../platform'
import { downloadAddress, permitUpload } from '../storage/addresses'
import { findObject, sealObject } from '../storage/objects'
import { avatarAddress } from '../users/avatars'
import { keepLock, lockRecord, releaseLock, requireNewestBase, requireUnlocked, takeLock } from './locks'
import {
  accessFile,
  addVersion,
  bucketOf,
  createFile,
  type FileRow,
  type FileType,
  findVersion,
  objectPath,
  reserveVersion,
} from './records'
import { removeFile } from './remove'
import { requireRoom } from './room'
import { copyVersion, transferFile } from './transfer'

const schema = `
  CREATE TABLE IF NOT EXISTS files (
    id TEXT PRIMARY KEY,
    space_id TEXT NOT NULL REFERENCES spaces (id) ON DELETE CASCADE,
    name TEXT NOT NULL,
    type TEXT NOT NULL CHECK (type IN ('qz', 'image', 'video', 'other')),
    is_listed INTEGER NOT NULL,
    current_version INTEGER NOT NULL DEFAULT 0,
    reserved_version INTEGER NOT NULL DEFAULT 0,
    created_by TEXT NOT NULL REFERENCES users (id),
    updated_by TEXT NOT NULL REFERENCES users (id),
    updated_at TEXT NOT NULL
  );
  CREATE INDEX IF NOT EXISTS files_of_space ON files (space_id, updated_at);
  CREATE TABLE IF NOT EXISTS file_versions (
    id TEXT PRIMARY KEY,
    file_id TEXT NOT NULL REFERENCES files (id) ON DELETE CASCADE,
    version INTEGER NOT NULL,
    created_at TEXT NOT NULL,
    created_by TEXT NOT NULL REFERENCES users (id),
    size_bytes INTEGER NOT NULL,
    portable_size_bytes INTEGER,
    comment TEXT,
    summary TEXT,
    bucket TEXT,
    object_path TEXT,
    meta TEXT,
    content TEXT,
    UNIQUE (file_id, version)
  );
  CREATE TABLE IF NOT EXISTS version_media (
    version_id TEXT NOT NULL REFERENCES file_versions (id) ON DELETE CASCADE,
    media_id TEXT NOT NULL REFERENCES files (id) ON DELETE CASCADE,
    PRIMARY KEY (version_id, media_id)
  );
  CREATE INDEX IF NOT EXISTS versions_with_medium ON version_media (media_id);
  CREATE INDEX IF NOT EXISTS versions_of_object ON file_versions (bucket, object_path);
  CREATE TABLE IF NOT EXISTS file_locks (
    file_id TEXT PRIMARY KEY REFERENCES files (id) ON DELETE CASCADE,
    user_id TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
    device_id TEXT NOT NULL REFERENCES devices (id) ON DELETE CASCADE,
    device_name TEXT,
    locked_at TEXT NOT NULL,
    expires_at INTEGER NOT NULL,
    base_version INTEGER NOT NULL
  );
`

const TYPES: readonly unknown[] = ['qz', 'image', 'video', 'other'] satisfies FileType[]

function routes(platform: Platform): Router {
  const { database } = platform
  const router = Router()
  const FILES = '/api/spaces/:spaceId/files'
  const FILE = `${FILES}/:fileId`

  router.get(FILES, (request, response) => {
    const space = accessSpace(platform, response, request.params.spaceId, 'viewer')
    response.json({ files: listFiles(platform, space.id) })
  })

  /** Reserves the next version of a file, which is new unless `fileId` names it. */
  router.post(`${FILES}/upload-url`, (request, response) => {
    const { body, params } = request
    const space = accessSpace(platform, response, params.spaceId, 'editor')
    const { userId } = signedInPerson(response)
    const name = requiredText(body, 'name')
    const { type } = body
    if (!TYPES.includes(type)) throw new Refusal(400, '文件类型不受支持')
    const size = requiredSize(body)
    requireRoom(platform, space, size)

    const fileId = body.fileId
      ? accessFile(platform, response, { ...params, fileId: String(body.fileId) }, 'editor').file.id
      : createFile(platform, userId, { spaceId: space.id, name, type })
    const version = reserveVersion(platform, fileId)
    const storagePath = objectPath(space.id, fileId, version, name)
    const permission = permitUpload(platform, { bucket: bucketOf(type), path: storagePath }, size)
    response.json({ fileId, version, storagePath, ...permission })
  })

  router.post(`${FILE}/versions`, (request, response) => {
    const { body, params } = request
    const { space, file } = accessFile(platform, response, params, 'editor')
    const size = requiredSize(body)
    const { comment, portableSize } = body
    const common = { fileId: file.id, size, comment, portableSize }
    const { userId } = signedInPerson(response)
    if (body.version === undefined) requireNewestBase(platform, response, file)
    else requireUnlocked(platform, response, file)

    if (body.storagePath) {
      const object = requireObject(platform, file, body.storagePath, size)
      requireRoom(platform, space, size)
      addVersion(platform, userId, { ...common, version: requiredVersion(body), object })
      sealObject(platform, object)
      response.json({ version: body.version })
      return
    }
    if (typeof body.content !== 'object' || !body.content) throw new Refusal(400, '缺少参数：content')
    const content = JSON.stringify(body.content)
    requireRoom(platform, space, content.length)
    const version = body.version === undefined ? reserveVersion(platform, file.id) : requiredVersion(body)
    addVersion(platform, userId, {
      ...common,
      version,
      content,
      meta: JSON.stringify(body.meta ?? null),
      summary: body.meta?.summary?.text,
    })
    response.json({ version })
  })

  router.get(`${FILE}/versions`, (request, response) => {
    const { file } = accessFile(platform, response, request.params, 'viewer')
    response.json({ versions: listVersions(platform, file) })
  })

  router.get(`${FILE}/download`, (request, response) => {
    const { file } = accessFile(platform, response, request.params, 'viewer')
    const { version } = request.query
    const wanted = findVersion(platform, file, version === undefined ? undefined : Number(version))
    if (!wanted) throw new Refusal(404, '找不到这个版本')
    const { bucket, path, content, meta } = wanted
    if (bucket && path) response.json({ url: downloadAddress(platform, { bucket, path }, file.name) })
    // As it was sent, without reading megabytes only to write them again.
    else response.type('json').send(`{"content":${content},"meta":${meta}}`)
  })

  router.patch(FILE, (request, response) => {
    const { file } = accessFile(platform, response, request.params, 'editor')
    requireUnlocked(platform, response, file)
    const name = requiredText(request.body, 'name')
    database
      .prepare('UPDATE files SET name = ?, updated_at = ?, updated_by = ? WHERE id = ?')
      .run(name, new Date().toISOString(), signedInPerson(response).userId, file.id)
    response.json({ file: { id: file.id, name } })
  })

  router.delete(FILE, async (request, response) => {
    const { space, file } = accessFile(platform, response, request.params, 'editor')
    if (file.createdBy !== signedInPerson(response).userId) requireRole(space.role, 'admin')
    requireUnlocked(platform, response, file)
    await removeFile(platform, file)
    response.json({})
  })

  router.post(`${FILE}/rollback`, (request, response) => {
    const { space, file } = accessFile(platform, response, request.params, 'editor')
    requireUnlocked(platform, response, file)
    const earlier = findVersion(platform, file, requiredVersion(request.body))
    if (!earlier) throw new Refusal(404, '找不到这个版本')
    requireRoom(platform, space, earlier.size)
    copyVersion(platform, signedInPerson(response).userId, earlier, file.id)
    response.json({})
  })

  for (const kind of ['move', 'copy'] as const) {
    router.post(`${FILES}/${kind}`, async (request, response) => {
      const isMove = kind === 'move'
      const from = accessSpace(platform, response, request.params.spaceId, isMove ? 'editor' : 'viewer')
      const to = accessSpace(platform, response, requiredText(request.body, 'targetSpaceId'), 'editor')
      if (from.id === to.id) throw new Refusal(400, '请选择另一个空间')
      const { fileIds } = request.body
      if (!Array.isArray(fileIds)) throw new Refusal(400, '缺少参数：fileIds')
      const results = []
      for (const fileId of fileIds.map(String)) {
        try {
          await transferFile(platform, response, fileId, { from, to, isMove })
          results.push({ fileId, success: true })
        } catch (error) {
          if (!(error instanceof Refusal)) throw error
          results.push({ fileId, success: false, error: error.message })
        }
      }
      response.json({ results })
    })
  }

  router.post(`${FILE}/lock`, (request, response) => {
    const { file } = accessFile(platform, response, request.params, 'editor')
    response.json({ lock: takeLock(platform, response, file, request.body?.deviceName) })
  })
  router.post(`${FILE}/lock/heartbeat`, (request, response) => {
    const { file } = accessFile(platform, response, request.params, 'editor')
    response.json({ expiresAt: keepLock(platform, response, file) })
  })
  router.delete(`${FILE}/lock`, (request, response) => {
    const { file } = accessFile(platform, response, request.params, 'viewer')
    releaseLock(platform, response, file)
    response.json({})
  })
  return router
}

function requiredSize(body: { size?: unknown }): number {
  if (!Number.isSafeInteger(body.size) || Number(body.size) < 0) throw new Refusal(400, '缺少参数：size')
  return Number(body.size)
}

function requiredVersion(body: { version?: unknown }): number {
  if (!Number.isSafeInteger(body.version) || Number(body.version) < 1)
    throw new Refusal(400, '缺少参数：version')
  return Number(body.version)
}

/** The uploaded bytes that are to become a version: the file's own, and all of them. */
function requireObject(platform: Platform, file: FileRow, path: unknown, size: number) {
  const object = { bucket: bucketOf(file.type), path: String(path) }
  const isOwn = object.path.startsWith(`${file.spaceId}/${file.id}/`)
  const stored = isOwn ? findObject(platform, object) : undefined
  if (!stored) throw new Refusal(400, '对象不存在')
  if (stored.size !== size) throw new Refusal(400, `对象不完整：预期 ${size} 字节，实际 ${stored.size} 字节`)
  return object
}

const profileOf = (platform: Platform, name: unknown, avatar: unknown) => ({
  display_name: name,
  avatar_url: avatarAddress(platform, avatar as string | null),
})

/** Newest change first. */
function listFiles(platform: Platform, spaceId: string) {
  const rows = platform.database
    .prepare(
      `SELECT files.id, files.name, files.type, current_version, size_bytes, portable_size_bytes,
         files.created_by, files.updated_at, comment, summary, people.display_name, people.avatar_url,
         holders.id AS userId, holders.display_name AS displayName, device_name AS deviceName,
         locked_at AS lockedAt, expires_at AS expiresAt
       FROM files
       JOIN file_versions ON file_versions.file_id = files.id AND version = current_version
       JOIN users AS people ON people.id = files.updated_by
       LEFT JOIN file_locks ON file_locks.file_id = files.id AND expires_at > ?
       LEFT JOIN users AS holders ON holders.id = file_locks.user_id
       WHERE space_id = ? AND is_listed = 1
       ORDER BY files.updated_at DESC`,
    )
    .all(Date.now(), spaceId) as Record<string, unknown>[]
  return rows.map((row) => ({
    id: row.id,
    name: row.name,
    type: row.type,
    current_version: row.current_version,
    size_bytes: row.size_bytes,
    ...(row.portable_size_bytes !== null && { portable_size_bytes: row.portable_size_bytes }),
    created_by: row.created_by,
    updated_at: row.updated_at,
    profiles: profileOf(platform, row.display_name, row.avatar_url),
    lock: row.userId === null ? null : lockRecord(row as unknown as Parameters<typeof lockRecord>[0]),
    ...(row.comment !== null && { latestComment: row.comment }),
    ...(row.summary !== null && { latestSummaryText: row.summary }),
  }))
}

function listVersions(platform: Platform, file: FileRow) {
  const rows = platform.database
    .prepare(
      `SELECT file_versions.id, version, file_versions.created_at, created_by, size_bytes, comment,
         display_name, avatar_url
       FROM file_versions JOIN users ON users.id = created_by WHERE file_id = ? ORDER BY version DESC`,
    )
    .all(file.id) as Record<string, unknown>[]
  return rows.map(({ display_name, avatar_url, comment, ...row }) => ({
    ...row,
    ...(comment !== null && { comment }),
    profiles: profileOf(platform, display_name, avatar_url),
  }))
}

/** The files of the spaces with their history and the locks of those who are editing them. */
export const files: Domain = { schema, routes }
