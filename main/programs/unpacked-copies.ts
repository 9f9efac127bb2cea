import { existsSync } from 'node:fs'
import { readdir, rm, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { getUserDataPath } from '../own-folders'
import { getStartTime } from '../start-time'
import { readUnsavedProgrammes } from './unsaved-programmes'

/** Each opened programme shows its media from a folder of its own in here. */
export const getUnpackedFolder = () => join(getUserDataPath(), 'qz-packages')

/** Stands in a copy that has to stay. */
const NEEDED = 'needed-by-a-file'

/**
 * Sections and sermon pages may have a toned copy of their item's background, which no file carries: it names the
 * picture where it has been unpacked. What is saved like that keeps its copy.
 */
export async function keepCopiesNamedIn(manifest: string): Promise<void> {
  const names = new Set([...manifest.matchAll(/qz-packages[\\/]+(\w+)/g)].map(([, name]) => name))
  for (const name of names) await writeFile(join(getUnpackedFolder(), name, NEEDED), '').catch(() => {})
}

/**
 * Takes away what programmes of earlier runs have unpacked, whoever sent them. A saved programme has its media in its
 * file; only what comes back unsaved still shows these.
 */
export async function removeUnpackedCopies(startedAt = getStartTime()): Promise<void> {
  const names = await readdir(getUnpackedFolder()).catch(() => [])
  const unsaved = await readUnsavedProgrammes()
  for (const name of names) {
    const copy = join(getUnpackedFolder(), name)
    const { mtimeMs } = await stat(copy)
    const isNeeded = existsSync(join(copy, NEEDED)) || unsaved.some((text) => text.includes(name))
    if (mtimeMs < startedAt && !isNeeded) await rm(copy, { recursive: true, force: true })
  }
}
