import { existsSync, readdirSync } from 'node:fs'
import { mkdir, readdir, rename, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { databaseOf, hasDatabase, type PlatformDatabase } from '../database'
import { syncFolder } from '../storage/on-disk'
import {
  aloneWith,
  checkCopy,
  comingDatabaseOf,
  copyObjects,
  copySmallThings,
  giveToOwner,
  isSameFolder,
  listObjects,
  objectsOf,
  openAsItIs,
  partsOfCopy,
  platformIn,
} from './copying'

/** Files that are deleted while they are copied take a newer database. At the latest this one counts. */
const MOST_ROUNDS = 5

/**
 * Copies the platform's folder while it runs. Whole files never change, so a second backup into the same folder only
 * brings what is new; until all of it is there, the folder holds the state of the one before. Answers how many files
 * came, and how many the platform itself lacks.
 */
export async function backUp(folder: string, target: string) {
  const database = openAsItIs(folder)
  try {
    requireOwnPlace(target, folder, platformIn(database))
    // Passwords and keys are in there, if only as hashes.
    await mkdir(objectsOf(target), { recursive: true, mode: 0o700 })
    return await aloneWith(target, () =>
      copyAnew(database, folder, target).finally(() => giveToOwner(target, partsOfCopy(target))),
    )
  } finally {
    database.close()
  }
}

async function copyAnew(database: PlatformDatabase, folder: string, target: string) {
  const coming = comingDatabaseOf(target)
  // Also says whose files these are, should the first backup be cut off.
  await writeFile(coming, '', { mode: 0o600 })
  try {
    return await copyAll(database, folder, target)
  } catch (error) {
    // It would only take the room that may be missing.
    await writeFile(coming, '')
    throw error
  }
}

async function copyAll(database: PlatformDatabase, folder: string, target: string) {
  const coming = comingDatabaseOf(target)
  const isListed = database.prepare('SELECT 1 FROM objects WHERE file_name = ?')
  // Most of the files come first, so that few can be deleted between the database and the last of them.
  const early = await copyObjects(listObjects(database), folder, target)
  let copied = early.copied
  for (let round = 1; ; round++) {
    // At one go: in steps it would begin anew whenever somebody saves, and never end.
    await database.backup(coming, { progress: () => Number.MAX_SAFE_INTEGER })
    const wanted = checkCopy(coming, databaseOf(folder), listObjects)
    const late = await copyObjects(wanted, folder, target)
    copied += late.copied
    const isBehind = late.missing.some((name) => !isListed.get(name))
    if (isBehind && round < MOST_ROUNDS) continue

    await copySmallThings(folder, target)
    await rename(coming, databaseOf(target))
    await syncFolder(target)
    const names = new Set(wanted.map(({ name }) => name))
    for (const name of await readdir(objectsOf(target)))
      if (!names.has(name)) await rm(join(objectsOf(target), name))
    return { copied, missing: late.missing.length }
  }
}

/** What a platform no longer has, its next backup drops: so that only goes where an earlier one lies, or nothing. */
function requireOwnPlace(target: string, folder: string, platform: string): void {
  if (isSameFolder(target, folder)) throw new Error(`${target} is the platform itself: name another folder`)
  // With its disk missing, the folder would be made on another one.
  if (!existsSync(dirname(target)))
    throw new Error(`there is no folder ${dirname(target)}: is its disk there?`)
  if (!isOwnPlace(target, platform))
    throw new Error(`${target} belongs to another platform: name another folder`)
}

function isOwnPlace(target: string, platform: string): boolean {
  if (!hasDatabase(target)) {
    const hasFiles = existsSync(objectsOf(target)) && readdirSync(objectsOf(target)).length > 0
    return !hasFiles || existsSync(comingDatabaseOf(target))
  }
  // Only a platform that runs there has this file, or one that ran there when the power went.
  if (existsSync(`${databaseOf(target)}-wal`)) return false
  const earlier = openAsItIs(target)
  try {
    return platformIn(earlier) === platform
  } finally {
    earlier.close()
  }
}
