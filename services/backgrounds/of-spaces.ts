/*
 * Keeps the backgrounds of a space as notes beside ordinary files, and tells programs what has
 * changed since they last asked. Adding places the content as a file first and then writes the row
 * that refers to it; deleting removes the file, on which the row depends. Each new or newly
 * described background gets a higher change number, and the cursor of a list is built on that
 * number. The content itself is fetched through an open route, where the secret in the address and
 * the device named there take the place of a sign-in.
 */
import { randomUUID } from 'node:crypto'
import { Router } from 'express'
import { spaceBackgrounds as rows, type SpaceBackground } from '../../bridge/platform/shared-files'
import { say } from '../../bridge/say'
import { accessSpace, reachesSpace, signedInPerson } from '../access'
import { newSecret } from '../accounts/tokens'
import { findFile } from '../files/records'
import { removeFile, requireRightToRemove } from '../files/remove'
import { Refusal } from '../http'
import type { Domain, Platform } from '../platform'
import { serve } from '../serve'
import { placeContent } from '../shared-files/contents'
import { findObject } from '../storage/objects'

const FILES = '/space-backgrounds'
/**
 * A page may hold fewer than this when the metadata is long, so a short page doesn't mean that the
 * end is reached. The cursor leads on from wherever it stopped.
 */
const PAGE_SIZE = 500
/** Letters. What people have noted about so many backgrounds takes a tenth of it. */
const LONGEST_PAGE = 8 * 1024 ** 2

/**
 * A file is the background of at most one row, and the row goes when the file's row is deleted.
 * The change is unique over all spaces together, not within one. Metadata stays NULL until
 * somebody describes the background.
 */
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

/**
 * A row as BACKGROUNDS selects it. The names come from the aliases there, and the casts below
 * check nothing, so the two have to be changed together.
 */
interface BackgroundRow {
  readonly id: string
  readonly spaceId: string
  readonly fileId: string
  readonly resourceType: SpaceBackground['resourceType']
  readonly filename: string
  readonly checksum: string
  readonly size: number
  readonly secret: string
  /**
   * JSON as text, or null.
   */
  readonly metadata: string | null
  readonly change: number
  /**
   * Bucket and path say where the current version's content lies; findObject gets them with the
   * row.
   */
  readonly bucket: string
  readonly path: string
}

/**
 * Ends before any WHERE, so that each caller adds its own condition. Size comes from the file's
 * current version and the name from the file, while the checksum is the one noted when the
 * background was added.
 */
const BACKGROUNDS = `
  SELECT space_backgrounds.id, space_id AS spaceId, files.id AS fileId, resource_type AS resourceType,
    files.name AS filename, checksum, size_bytes AS size, secret, metadata, change, bucket, object_path AS path
  FROM space_backgrounds
  JOIN files ON files.id = space_backgrounds.file_id
  JOIN file_versions ON file_versions.file_id = files.id AND version = current_version`

/** Changes are counted by the clock, so that a number never comes again after a deletion. */
function nextChange({ database }: Platform): number {
  const last = database.prepare('SELECT MAX(change) FROM space_backgrounds').pluck().get() as number | null
  // An empty table gives null and so at least 1. If the last number is 5000 and the clock says
  // 5000 or less, the next is 5001; otherwise the clock's milliseconds are taken.
  return Math.max((last ?? 0) + 1, Date.now())
}

/**
 * Programs keep this address for long and fetch the file when somebody wants to see it. Nobody can guess it, and it ends
 * with the sign-in of the device that it was given to.
 */
const addressOf = ({ url }: Platform, deviceId: string, { secret, filename }: BackgroundRow) =>
  `${url}${FILES}/${secret}/${deviceId}/${encodeURIComponent(filename)}`

function routes(platform: Platform): Router {
  const { database } = platform
  const router = Router()

  // Looks for the id within the space, so a background of another space is as good as missing.
  // Whether the person may enter the space has to be settled before.
  const find = (spaceId: string, id: string): BackgroundRow => {
    const background = database
      .prepare(`${BACKGROUNDS} WHERE space_backgrounds.id = ? AND space_id = ?`)
      .get(id, spaceId) as BackgroundRow | undefined
    if (!background) throw new Refusal(404, say('background-missing'))
    return background
  }

  /** What has changed since the cursor. With another port or device in the addresses, all have changed. */
  serve(router, rows.list, ({ params, query }, response) => {
    const space = accessSpace(platform, response, params.spaceId, 'viewer')
    const { deviceId } = signedInPerson(response)
    const readsAt = `${platform.url}/${deviceId}`
    const [change, readAt] = (query.cursor ?? '').split('@')
    const since = readAt === readsAt ? Number(change) || 0 : 0
    const changed: BackgroundRow[] = []
    let length = 0
    // Rows are taken one by one in the order of their changes, so the loop can stop early without
    // having loaded the rest.
    const following = database
      .prepare<[string, number, number], BackgroundRow>(
        `${BACKGROUNDS} WHERE space_id = ? AND change > ? ORDER BY change LIMIT ?`,
      )
      .iterate(space.id, since, PAGE_SIZE)
    for (const row of following) {
      // The row is added before the length is tested. Even one with very long metadata is sent, so
      // each page that has something to tell moves the cursor on.
      changed.push(row)
      length += row.metadata?.length ?? 0
      if (length > LONGEST_PAGE) break
    }
    // The cursor names the last change that was sent, not the newest there is, so whatever was cut
    // off comes next time. When nothing has changed it stays where it was.
    return {
      catalog: changed.map((row) => ({
        id: row.id,
        resourceType: row.resourceType,
        filename: row.filename,
        downloadUrl: addressOf(platform, deviceId, row),
        checksum: row.checksum,
        size: row.size,
        metadata: row.metadata && JSON.parse(row.metadata),
      })),
      cursor: `${changed.at(-1)?.change ?? since}@${readsAt}`,
    }
  })

  serve(router, rows.add, async ({ params, body: { checksum, filename, resourceType } }, response) => {
    const space = accessSpace(platform, response, params.spaceId, 'editor')
    const { userId, deviceId } = signedInPerson(response)
    const placing = { checksum, name: filename, isShared: false }
    // The file has to exist first, since the row refers to it.
    const fileId = await placeContent(platform, userId, space, placing)
    const id = randomUUID()
    // The values stand in the order of the table's columns; NULL is the metadata.
    database
      .prepare('INSERT INTO space_backgrounds VALUES (?, ?, ?, ?, ?, NULL, ?)')
      .run(id, fileId, resourceType, checksum, newSecret(), nextChange(platform))
    // Read back through the join, because the address needs the name that the file now bears.
    return { id, downloadUrl: addressOf(platform, deviceId, find(space.id, id)), resourceType }
  })

  serve(router, rows.describe, ({ params, body: { metadata } }, response) => {
    const space = accessSpace(platform, response, params.spaceId, 'editor')
    const { id } = find(space.id, params.backgroundId)
    // Without a new change number, programs that hold a later cursor would not hear of the
    // description.
    database
      .prepare('UPDATE space_backgrounds SET metadata = ?, change = ? WHERE id = ?')
      .run(JSON.stringify(metadata), nextChange(platform), id)
    return {}
  })

  serve(router, rows.delete, async ({ params }, response) => {
    const space = accessSpace(platform, response, params.spaceId, 'editor')
    const { fileId } = find(space.id, params.backgroundId)
    const file = findFile(platform, space.id, fileId)
    if (!file) throw new Refusal(404, say('background-missing'))
    // Asked before removeFile, so that a refusal leaves everything as it was. Being an editor of
    // the space is not enough by itself.
    requireRightToRemove(response, space, file)
    await removeFile(platform, file)
    return {}
  })
  return router
}

function openRoutes(platform: Platform): Router {
  const router = Router()
  // The name at the end isn't looked at; the secret alone finds the background.
  router.get(`${FILES}/:secret/:deviceId/:name`, async ({ params }, response) => {
    const background = platform.database.prepare(`${BACKGROUNDS} WHERE secret = ?`).get(params.secret) as
      | BackgroundRow
      | undefined
    // Reach is asked anew at each fetch, so an address stops working once its device no longer
    // reaches the space. Unknown secret, closed space and missing content all end in the same
    // answer.
    const isOpen = background && reachesSpace(platform, params.deviceId, background.spaceId)
    const object = isOpen && findObject(platform, background)
    if (!object) throw new Refusal(404, say('background-missing'))
    response.set('Content-Type', object.contentType).set('X-Content-Type-Options', 'nosniff')
    // Whoever sent the file said what it is. Should that be a page, it can't do anything in our name.
    response.set('Content-Security-Policy', 'sandbox')
    // The headers above must be set by now, because this begins the answer.
    await platform.store.send(object.id, response)
  })
  return router
}

/** Backgrounds that a team or a person has put into their space. */
export const spaceBackgrounds: Domain = { schema, routes, openRoutes }
