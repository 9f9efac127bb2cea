import { say } from '../../bridge/say'
import type { SpaceAccess } from '../access'
import { Refusal } from '../http'
import type { Platform } from '../platform'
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

/** For queries on `spaces`: everything that lies in a space counts, older versions too. */
export const USED_BYTES = `(
  SELECT COALESCE(SUM(file_versions.size_bytes), 0)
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
  readonly storedAt: number
}

/**
 * Refuses an upload that doesn't fit into the space any more. What has arrived and was never confirmed takes room as
 * well, or somebody could fill the disk with it; but it makes way in time, since nobody sees it and could delete it.
 * Under `path` an earlier try of the same upload may wait: nobody needs that one any more.
 */
export async function requireRoomToSend(
  platform: Platform,
  space: SpaceAccess,
  bytes: number,
  { bucket, path }: ObjectName,
): Promise<void> {
  const { database, store } = platform
  // Media wait by the person who brings them, files by their space.
  const [owner] = path.split('/')
  const waiting = database
    .prepare<[string, string, string], WaitingObject>(
      `SELECT bucket, path, file_name AS id, size, stored_at AS storedAt FROM objects
       WHERE bucket = ? AND path > ? AND path < ? AND is_sealed = 0 ORDER BY stored_at`,
    )
    .all(bucket, `${owner}/`, `${owner}0`)
  let unconfirmed = waiting.reduce((sum, { size }) => sum + size, 0)
  const available = freeBytes(platform, space)
  for (const object of waiting) {
    if (unconfirmed + bytes <= available) break
    const isOver = object.path.startsWith(path) || object.storedAt < Date.now() - UNCONFIRMED_MS
    if (!isOver) continue
    // Somebody may be confirming it this very moment.
    const { changes } = database
      .prepare('DELETE FROM objects WHERE file_name = ? AND is_sealed = 0')
      .run(object.id)
    if (changes) await store.drop(object.id)
    unconfirmed -= object.size
  }
  requireRoom(platform, space, bytes, unconfirmed)
}

const freeBytes = ({ database }: Platform, { id, quotaBytes }: SpaceAccess) =>
  quotaBytes - (database.prepare(`SELECT ${USED_BYTES} FROM spaces WHERE id = ?`).pluck().get(id) as number)

/** Refuses what doesn't fit into the space any more. */
export function requireRoom(platform: Platform, space: SpaceAccess, bytes: number, unconfirmed = 0): void {
  const available = Math.max(0, freeBytes(platform, space) - unconfirmed)
  if (bytes <= available) return
  const sizes = { needed: sizeText(bytes), left: sizeText(available) }
  throw new Refusal(413, say('space-full', sizes), { code: 'no-room' })
}
