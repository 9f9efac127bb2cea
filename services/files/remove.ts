import type { Response } from 'express'
import { requireRole, type SpaceAccess, signedInPerson } from '../access'
import type { Platform } from '../platform'
import { dropUnusedObjects } from '../storage/objects'
import type { FileRow } from './records'
import { IS_ABANDONED } from './room'

/** A program that has placed a medium refers to it in later saves, too, as long as it runs. */
const ABANDONED_MS = 30 * 24 * 60 * 60 * 1000

/** Editors may take out of a space what they have made themselves, admins anything. */
export function requireRightToRemove(response: Response, space: SpaceAccess, file: FileRow): void {
  if (file.createdBy !== signedInPerson(response).userId) requireRole(space.role, 'admin')
}

/** Removes a file with all its versions, and what nothing else refers to. */
export async function removeFile(platform: Platform, file: FileRow): Promise<void> {
  platform.database.prepare('DELETE FROM files WHERE id = ?').run(file.id)
  await dropAbandoned(platform)
}

/** Drops what nothing refers to any more. */
export async function dropAbandoned(platform: Platform): Promise<void> {
  platform.database
    .prepare(`DELETE FROM files WHERE updated_at < ? AND ${IS_ABANDONED}`)
    .run(new Date(Date.now() - ABANDONED_MS).toISOString())
  await dropUnusedObjects(platform)
}
