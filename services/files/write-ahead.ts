import type { Platform } from '../platform'
import { addVersion, createFile } from './records'
import { handOverTexts } from './texts'

/**
 * Has `write` put the long texts of a version into a file that nobody sees, with turns for everybody else. Then `add`
 * makes the version that gets them, all in one step, and answers its id. Without one, nothing has happened.
 */
export async function writeAhead(
  platform: Platform,
  userId: string,
  spaceId: string,
  write: (coming: string) => Promise<void>,
  add: (coming: string) => string | undefined,
): Promise<boolean> {
  const { database } = platform
  // Should the platform end meanwhile, it goes with the media that nothing refers to.
  const unseen = createFile(platform, userId, { spaceId, name: 'coming', type: 'qz', isListed: false })
  try {
    const coming = addVersion(platform, userId, { fileId: unseen, version: 1, size: 0 })
    await write(coming)
    return database.transaction(() => {
      const id = add(coming)
      if (!id) return false
      handOverTexts(database, coming, id)
      database.prepare('UPDATE version_media SET version_id = ? WHERE version_id = ?').run(id, coming)
      return true
    })()
  } finally {
    database.prepare('DELETE FROM files WHERE id = ?').run(unseen)
  }
}
