import { say } from '../../bridge/say'
import type { SpaceAccess } from '../access'
import { Refusal } from '../http'
import type { Platform } from '../platform'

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

/** Refuses what doesn't fit into the space any more. */
export function requireRoom({ database }: Platform, space: SpaceAccess, bytes: number): void {
  const used = database
    .prepare(`SELECT ${USED_BYTES} FROM spaces WHERE id = ?`)
    .pluck()
    .get(space.id) as number
  const available = Math.max(0, space.quotaBytes - used)
  if (bytes <= available) return
  const sizes = { needed: sizeText(bytes), left: sizeText(available) }
  throw new Refusal(413, say('space-full', sizes), { code: 'no-room' })
}
