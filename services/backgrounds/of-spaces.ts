import { randomUUID } from 'node:crypto'
import { Router } from 'express'
import { accessSpace, requireRole, signedInPerson } from '../access'
import { newSecret } from '../accounts/tokens'
import { findFile } from '../files/records'
import { removeFile } from '../files/remove'
import { Refusal, requiredText } from '../http'
import type { Domain, Platform } from '../platform'
import { placeSharedFile } from '../shared-files'
import { findObject } from '../storage/objects'

const FILES = '/space-backgrounds'
const TYPES = ['user-background-image', 'user-background-video']
const PAGE_SIZE = 500

const schema = `
  CREATE TABLE IF NOT EXISTS space_backgrounds (
    id TEXT PRIMARY KEY,
    file_id TEXT NOT NULL UNIQUE REFERENCES files (id) ON DELETE CASCADE,
    resource_type TEXT NOT NULL,
    checksum TEXT NOT NULL,
    secret TEXT NOT NULL UNIQUE,
    metadata TEXT,
    change INTEGER NOT NULL UNIQUE
  );
`

interface BackgroundRow {
  readonly id: string
  readonly spaceId: string
  readonly fileId: string
  readonly resourceType: string
  readonly filename: string
  readonly checksum: string
  readonly size: number
  readonly secret: string
  readonly metadata: string | null
  readonly change: number
  readonly bucket: string
  readonly path: string
}

const BACKGROUNDS = `
  SELECT space_backgrounds.id, space_id AS spaceId, files.id AS fileId, resource_type AS resourceType,
    files.name AS filename, checksum, size_bytes AS size, secret, metadata, change, bucket, object_path AS path
  FROM space_backgrounds
  JOIN files ON files.id = space_backgrounds.file_id
  JOIN file_versions ON file_versions.file_id = files.id AND version = current_version`

/** Changes are counted by the clock, so that a number never comes again after a deletion. */
function nextChange({ database }: Platform): number {
  const last = database.prepare('SELECT MAX(change) FROM space_backgrounds').pluck().get() as number | null
  return Math.max((last ?? 0) + 1, Date.now())
}

/** Programs keep this address for long and fetch the file when somebody wants to see it. Nobody can guess it. */
const addressOf = ({ url }: Platform, { secret, filename }: BackgroundRow) =>
  `${url}${FILES}/${secret}/${encodeURIComponent(filename)}`

function routes(platform: Platform): Router {
  const { database } = platform
  const router = Router()
  const LIST = '/api/spaces/:spaceId/backgrounds'
  const ONE = `${LIST}/:backgroundId`

  const find = (spaceId: string, id: string): BackgroundRow => {
    const background = database
      .prepare(`${BACKGROUNDS} WHERE space_backgrounds.id = ? AND space_id = ?`)
      .get(id, spaceId) as BackgroundRow | undefined
    if (!background) throw new Refusal(404, '背景不存在')
    return background
  }

  /** What has changed since the cursor. The addresses have our port in them: with another one, all have changed. */
  router.get(LIST, (request, response) => {
    const space = accessSpace(platform, response, request.params.spaceId, 'viewer')
    const [change, url] = String(request.query.cursor ?? '').split('@')
    const since = url === platform.url ? Number(change) || 0 : 0
    const rows = database
      .prepare(`${BACKGROUNDS} WHERE space_id = ? AND change > ? ORDER BY change LIMIT ?`)
      .all(space.id, since, PAGE_SIZE) as BackgroundRow[]
    response.json({
      catalog: rows.map((row) => ({
        id: row.id,
        resourceType: row.resourceType,
        filename: row.filename,
        downloadUrl: addressOf(platform, row),
        checksum: row.checksum,
        size: row.size,
        metadata: row.metadata && JSON.parse(row.metadata),
      })),
      cursor: `${rows.at(-1)?.change ?? since}@${platform.url}`,
    })
  })

  router.post(LIST, async (request, response) => {
    const { body } = request
    const space = accessSpace(platform, response, request.params.spaceId, 'editor')
    const { resourceType } = body
    if (!TYPES.includes(resourceType)) throw new Refusal(400, '背景类型不受支持')
    const checksum = requiredText(body, 'checksum')
    const name = requiredText(body, 'filename')
    const { fileId } = await placeSharedFile(platform, signedInPerson(response).userId, space, {
      checksum,
      name,
    })
    const id = randomUUID()
    database
      .prepare('INSERT INTO space_backgrounds VALUES (?, ?, ?, ?, ?, NULL, ?)')
      .run(id, fileId, resourceType, checksum, newSecret(), nextChange(platform))
    response.json({ id, downloadUrl: addressOf(platform, find(space.id, id)), resourceType })
  })

  router.patch(ONE, (request, response) => {
    const space = accessSpace(platform, response, request.params.spaceId, 'editor')
    const { id } = find(space.id, request.params.backgroundId)
    const { metadata } = request.body
    if (typeof metadata !== 'object' || !metadata) throw new Refusal(400, '缺少参数：metadata')
    database
      .prepare('UPDATE space_backgrounds SET metadata = ?, change = ? WHERE id = ?')
      .run(JSON.stringify(metadata), nextChange(platform), id)
    response.json({})
  })

  router.delete(ONE, async (request, response) => {
    const space = accessSpace(platform, response, request.params.spaceId, 'editor')
    const { fileId } = find(space.id, request.params.backgroundId)
    const file = findFile(platform, space.id, fileId)
    if (!file) throw new Refusal(404, '背景不存在')
    if (file.createdBy !== signedInPerson(response).userId) requireRole(space.role, 'admin')
    await removeFile(platform, file)
    response.json({})
  })
  return router
}

function openRoutes(platform: Platform): Router {
  const router = Router()
  router.get(`${FILES}/:secret/:name`, (request, response) => {
    const background = platform.database
      .prepare(`${BACKGROUNDS} WHERE secret = ?`)
      .get(request.params.secret) as BackgroundRow | undefined
    const object = background && findObject(platform, background)
    if (!object) throw new Refusal(404, '背景不存在')
    response.set('Content-Type', object.contentType).set('X-Content-Type-Options', 'nosniff')
    // Whoever sent the file said what it is. Should that be a page, it can't do anything in our name.
    response.set('Content-Security-Policy', 'sandbox')
    response.sendFile(object.file, { cacheControl: false, lastModified: false })
  })
  return router
}

/** Backgrounds that a team or a person has put into their space. */
export const spaceBackgrounds: Domain = { schema, routes, openRoutes }
