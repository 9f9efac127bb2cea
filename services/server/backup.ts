import { copyFile, cp, mkdir, readdir, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { PlatformDatabase } from '../database'

const OBJECTS = join('storage', 'objects')

/**
 * Copies the platform's folder while it runs; the copy can take its place. Whole files never change, so a second backup
 * into the same folder only brings what is new. Answers how many files that were.
 */
export async function backUp(database: PlatformDatabase, folder: string, target: string): Promise<number> {
  const [from, to] = [join(folder, OBJECTS), join(target, OBJECTS)]
  // Passwords and keys are in there, if only as hashes.
  await mkdir(to, { recursive: true, mode: 0o700 })
  // Those that are still being sent aren't listed.
  const listed = () => database.prepare<[], string>('SELECT file_name FROM objects').pluck().all()

  // Most of the files come first; what arrives meanwhile follows the database that speaks of it.
  const early = await copyNew(listed(), from, to)
  await database.backup(join(target, 'platform.db.new'))
  await rename(join(target, 'platform.db.new'), join(target, 'platform.db'))
  const late = await copyNew(listed(), from, to)

  const wanted = new Set(listed())
  for (const name of await readdir(to)) if (!wanted.has(name)) await rm(join(to, name))
  for (const part of ['avatars', 'songs', 'updates']) {
    await cp(join(folder, part), join(target, part), { recursive: true }).catch(ignoreMissing)
  }
  return early + late
}

async function copyNew(names: readonly string[], from: string, to: string): Promise<number> {
  const known = new Set(await readdir(to))
  const fresh = names.filter((name) => !known.has(name))
  for (const name of fresh) {
    const unfinished = join(to, `${name}.part`)
    // Somebody may just have deleted it.
    await copyFile(join(from, name), unfinished)
      .then(() => rename(unfinished, join(to, name)))
      .catch(ignoreMissing)
  }
  return fresh.length
}

function ignoreMissing(error: NodeJS.ErrnoException): void {
  if (error.code !== 'ENOENT') throw error
}
