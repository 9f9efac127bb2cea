import { existsSync } from 'node:fs'
import { readdir, rm, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { getUserDataPath } from '../own-folders'
import { getStartTime } from '../start-time'
import { readUnsavedProgrammes } from '../unsaved/unsaved-programmes'
import { getCacheDir, whenNotImporting } from './page-collection'

/** Each opened programme shows its media from a folder of its own in here. */
export const getUnpackedFolder = () => join(getUserDataPath(), 'qz-packages')

/** Pages of decks and PDF files, too, lie in a folder for each file that was imported, and for each version of it. */
const copyFolders = () => [getUnpackedFolder(), getCacheDir('ppt-cache'), getCacheDir('pdf-cache')]

/** Stands in a copy that has to stay. */
const NEEDED = 'needed-by-a-file'

/**
 * Sections and sermon pages may have a toned copy of their item's background, which no file carries: it names the
 * picture where it has been unpacked. What is saved like that keeps its copy.
 */
export async function keepCopiesNamedIn(manifest: string): Promise<void> {
  const named = new Set(
    [...manifest.matchAll(/(qz-packages|ppt-cache|pdf-cache)[\\/]+\w+/g)].map(([path]) => path),
  )
  for (const path of named) {
    await writeFile(join(getUserDataPath(), ...path.split(/[\\/]+/), NEEDED), '').catch(() => {})
  }
}

/**
 * Takes away what earlier runs have unpacked and drawn for programmes, whoever sent them. A saved programme has its media
 * in its file; only what comes back unsaved still shows these.
 */
export async function removeUnpackedCopies(startedAt = getStartTime()): Promise<void> {
  const unsaved = await readUnsavedProgrammes()
  for (const folder of copyFolders()) {
    for (const name of await readdir(folder).catch(() => [])) {
      const copy = join(folder, name)
      if (unsaved.some((text) => text.includes(name))) continue
      // An import that begins in this moment may answer with the pages that are there.
      await whenNotImporting(copy, async () => {
        const { mtimeMs } = await stat(copy)
        if (mtimeMs < startedAt && !existsSync(join(copy, NEEDED)))
          await rm(copy, { recursive: true, force: true })
      })
    }
  }
}
