import { existsSync } from 'node:fs'
import { copyFile, mkdir, readdir, rename, rm, rmdir } from 'node:fs/promises'
import { dirname, join, relative } from 'node:path'
import Database from 'better-sqlite3-multiple-ciphers'
import { databaseOf, hasDatabase } from '../database'
import { freeAllFiles } from '../files/locks'
import { syncFile, syncFolder } from '../storage/on-disk'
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
  platformIn,
} from './copying'

/**
 * Puts a backup in the platform's place. What has been there is set aside: a damaged database may still hold what the
 * backup doesn't. Until the last step no platform starts from the folder but the one that was there, if it can.
 */
export async function restore(copy: string, folder: string) {
  if (!hasDatabase(copy)) throw new Error(`there is no backup in ${copy}`)
  if (isSameFolder(copy, folder))
    throw new Error(`${copy} is the platform itself: name the folder of its backup`)
  requireStopped(folder)
  const made = await mkdir(objectsOf(folder), { recursive: true, mode: 0o700 })
  try {
    return await aloneWith(copy, () => bringBack(copy, folder))
  } finally {
    // Empty ones only: what was refused leaves none behind.
    for (let path = objectsOf(folder); made && path.startsWith(made); path = dirname(path))
      await rmdir(path).catch(() => {})
  }
}

/** Copies everything but the small things beside what is there. A refusal takes it back: room may be what is missing. */
async function prepare(copy: string, folder: string) {
  const coming = comingDatabaseOf(folder)
  const before = new Set(await readdir(objectsOf(folder)))
  let wanted: ReturnType<typeof listObjects> = []
  try {
    await rm(`${coming}-wal`, { force: true })
    await copyFile(databaseOf(copy), coming)
    // Beside the database of a platform that was cut off lie its last changes.
    if (existsSync(`${databaseOf(copy)}-wal`)) await copyFile(`${databaseOf(copy)}-wal`, `${coming}-wal`)
    wanted = checkCopy(coming, databaseOf(copy), (database) => {
      platformIn(database)
      freeAllFiles(database)
      return listObjects(database)
    })
    const { copied, missing } = await copyObjects(wanted, copy, folder, { replaces: true })
    // That took its time, and somebody may have started it again.
    requireStopped(folder)
    return { wanted, copied, missing }
  } catch (error) {
    for (const ending of ['', '-wal', '-shm', '-journal']) await rm(coming + ending, { force: true })
    // A platform that was started meanwhile counts on what it has found.
    const isCounted = hasDatabase(folder) ? findObjects(folder) : () => false
    for (const { name } of wanted)
      if (!before.has(name) && !isCounted(name)) await rm(join(objectsOf(folder), name), { force: true })
    throw error
  }
}

/** Tells which files the platform in a folder refers to. A damaged one refers to none. */
function findObjects(folder: string): (name: string) => boolean {
  try {
    const database = openAsItIs(folder)
    try {
      const names = new Set(listObjects(database).map(({ name }) => name))
      return (name) => names.has(name)
    } finally {
      database.close()
    }
  } catch {
    return () => false
  }
}

async function bringBack(copy: string, folder: string) {
  const coming = comingDatabaseOf(folder)
  const { wanted, copied, missing } = await prepare(copy, folder)
  await copySmallThings(copy, folder, { replaces: true })
  requireStopped(folder)
  const aside = await setAside(folder, new Set(wanted.map(({ name }) => name)))
  await syncFile(coming)
  await rename(coming, databaseOf(folder))
  await syncFolder(folder)
  const all = await readdir(folder)
  await giveToOwner(
    folder,
    all.map((name) => join(folder, name)),
  )
  return { copied, missing: missing.length, aside }
}

function requireStopped(folder: string): void {
  if (!hasDatabase(folder)) return
  const database = new Database(databaseOf(folder), { timeout: 0 })
  try {
    database.pragma('locking_mode = EXCLUSIVE')
    database.prepare('SELECT 1 FROM sqlite_master').get()
  } catch (error) {
    if ((error as { code?: string }).code === 'SQLITE_BUSY')
      throw new Error(`the platform in ${folder} is running: stop it first`)
    // Whatever else is wrong with it, something better comes in its place.
  } finally {
    database.close()
  }
}

/** Moves away what the backup doesn't hold. The database goes first: from then on nothing starts here. */
async function setAside(folder: string, wanted: ReadonlySet<string>): Promise<string | undefined> {
  const files = (await readdir(objectsOf(folder))).filter((name) => !wanted.has(name))
  const former = [
    databaseOf(folder),
    `${databaseOf(folder)}-wal`,
    ...files.map((name) => join(objectsOf(folder), name)),
  ].filter((path) => existsSync(path))
  if (former.length === 0) return undefined

  const now = new Date().toISOString().slice(0, 19).replaceAll(':', '-')
  const aside = join(folder, `before-restore-${now}`)
  await mkdir(objectsOf(aside), { recursive: true, mode: 0o700 })
  for (const path of former) await rename(path, join(aside, relative(folder, path)))
  await rm(`${databaseOf(folder)}-shm`, { force: true })
  return aside
}
