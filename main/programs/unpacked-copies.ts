import { readdir, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { getUserDataPath } from '../resources/resource-paths'
import { readUnsavedProgrammes } from './unsaved-programmes'

/** Each opened programme shows its media from a folder of its own in here. */
export const getUnpackedFolder = () => join(getUserDataPath(), 'qz-packages')

/**
 * Takes away what programmes of earlier runs have unpacked, whoever sent them. A saved programme has its media in its
 * file; only what comes back unsaved still shows these.
 */
export async function removeUnpackedCopies(startedAt = Date.now() - process.uptime() * 1000): Promise<void> {
  const names = await readdir(getUnpackedFolder()).catch(() => [])
  const unsaved = await readUnsavedProgrammes()
  for (const name of names) {
    const copy = join(getUnpackedFolder(), name)
    const { mtimeMs } = await stat(copy)
    const isNeeded = unsaved.some((text) => text.includes(name))
    if (mtimeMs < startedAt && !isNeeded) await rm(copy, { recursive: true, force: true })
  }
}
