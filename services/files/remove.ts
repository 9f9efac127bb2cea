import type { Platform } from '../platform'
import { dropUnusedObjects } from '../storage/objects'
import type { FileRow } from './records'

/** Removes a file with all its versions, and the bytes that nothing else refers to. */
export async function removeFile(platform: Platform, file: FileRow): Promise<void> {
  platform.database.prepare('DELETE FROM files WHERE id = ?').run(file.id)
  await dropUnusedObjects(platform)
}
