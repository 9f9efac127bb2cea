import { say } from '../../bridge/say'
import type { SpaceAccess } from '../access'
import { Refusal } from '../http'
import type { Platform } from '../platform'
import type { Permission } from '../storage/addresses'
import { forgetIncoming, isSending, noteIncoming } from '../storage/incoming'
import type { ObjectName } from '../storage/objects'

/**
 * For queries on `files`: media that no programme and no list of backgrounds refers to any more. Nobody sees them, so
 * nobody could make room by deleting them.
 */
export const IS_ABANDONED = `(
  files.is_listed = 0
  AND NOT EXISTS (SELECT 1 FROM version_media WHERE media_id = files.id)
  AND NOT EXISTS (SELECT 1 FROM space_backgrounds WHERE file_id = files.id)
)`

/** For queries on `spaces`: everything that lies in a space counts, older versions and what was said of them too. */
export const USED_BYTES = `(
  SELECT COALESCE(SUM(file_versions.size_bytes + COALESCE(octet_length(comment), 0)), 0)
  FROM files JOIN file_versions ON file_versions.file_id = files.id
  WHERE files.space_id = spaces.id AND NOT ${IS_ABANDONED}
)`

const SIZES = ['B', 'KB', 'MB', 'GB', 'TB']

function sizeText(bytes: number): string {
  const step = Math.min(SIZES.length - 1, Math.floor(Math.log2(Math.max(1, bytes)) / 10))
  return `${(bytes / 1024 ** step).toFixed(step ? 1 : 0)} ${SIZES[step]}`
}

/** Long after the last try to confirm an upload. */
const UNCONFIRMED_MS = 10 * 60 * 1000

interface WaitingObject extends ObjectName {
  readonly id: string
  readonly size: number
  readonly heardAt: number
}

type Room = Pick<SpaceAccess, 'id' | 'quotaBytes'>

/**
 * Refuses an upload that doesn't fit into the space any more. What is on its way or was never confirmed takes room as
 * well, or somebody could fill the disk with it; but it makes way in time, since nobody sees it and could delete it.
 * Under `path` an earlier try of the same upload may wait: nobody needs that one any more.
 */
export async function requireRoomToSend(
  platform: Platform,
  space: Room,
  bytes: number,
  { bucket, path }: ObjectName,
): Promise<void> {
  const { database, store } = platform
  // Media wait by the person who brings them, files by their space.
  const [owner] = path.split('/')
  const waiting = database
    .prepare<object, WaitingObject>(
      `SELECT bucket, path, file_name AS id, size, stored_at AS heardAt FROM objects
       WHERE bucket = :bucket AND path > :from AND path < :to AND is_sealed = 0
       UNION ALL SELECT bucket, path, file_name, size, heard_at FROM incoming_objects
       WHERE bucket = :bucket AND path > :from AND path < :to ORDER BY heardAt`,
    )
    .all({ bucket, from: `${owner}/`, to: `${owner}0` })
  let unconfirmed = waiting.reduce((sum, { size }) => sum + size, 0)
  const available = freeBytes(platform, space)
  for (const object of waiting) {
    if (unconfirmed + bytes <= available) break
    const isEarlier = object.path.startsWith(path) || object.heardAt < Date.now() - UNCONFIRMED_MS
    // Whoever sends the same anew has given up an earlier request, also one that hasn't ended yet.
    const isOver = object.path === path || (isEarlier && !isSending(object.id))
    if (!isOver) continue
    // Somebody may be confirming it this very moment.
    const { changes } = database
      .prepare('DELETE FROM objects WHERE file_name = ? AND is_sealed = 0')
      .run(object.id)
    if (forgetIncoming(platform, object.id) || changes) await store.drop(object.id)
    unconfirmed -= object.size
  }
  requireRoom(platform, space, bytes, unconfirmed)
}

/** Files of one person that are still to be sent. More than any queue holds. */
const MOST_EMPTY_FILES = 1000

/** Makes way for a new file. Nobody sees those without content, and could delete them. */
export function dropNeverSent({ database }: Platform, userId: string): void {
  database
    .prepare(
      `DELETE FROM files WHERE current_version = 0 AND id IN (
         SELECT id FROM files WHERE current_version = 0 AND created_by = ?
         ORDER BY updated_at DESC LIMIT -1 OFFSET ?)`,
    )
    .run(userId, MOST_EMPTY_FILES)
}

/** Lets an upload begin. The permission only said that there was room when it was given. */
export async function takeRoom(platform: Platform, permission: Permission, id: string, size: number) {
  const space = platform.database
    .prepare<[string], Room>('SELECT id, quota_bytes AS quotaBytes FROM spaces WHERE id = ?')
    .get(permission.spaceId)
  if (space) await requireRoomToSend(platform, space, size, permission)
  noteIncoming(platform, id, permission, size)
}

const freeBytes = ({ database }: Platform, { id, quotaBytes }: Room) =>
  quotaBytes - (database.prepare(`SELECT ${USED_BYTES} FROM spaces WHERE id = ?`).pluck().get(id) as number)

/** Refuses what doesn't fit into the space any more. */
export function requireRoom(platform: Platform, space: Room, bytes: number, unconfirmed = 0): void {
  const available = Math.max(0, freeBytes(platform, space) - unconfirmed)
  if (bytes <= available) return
  const sizes = { needed: sizeText(bytes), left: sizeText(available) }
  throw new Refusal(413, say('space-full', sizes), { code: 'no-room' })
}
