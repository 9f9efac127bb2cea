import { existsSync, statSync } from 'node:fs'
import { copyFile, lchown, lstat, mkdir, readdir, rename, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import Database from 'better-sqlite3-multiple-ciphers'
import {
  DamagedDatabase,
  databaseOf,
  namingDamage,
  type PlatformDatabase,
  readSetting,
  requirePlatform,
  requireSound,
} from '../database'
import { syncFile, syncFolder } from '../storage/on-disk'

export const objectsOf = (folder: string) => join(folder, 'storage', 'objects')

/** A database that is still on its way into a folder, and takes the place of the other one when all else is there. */
export const comingDatabaseOf = (folder: string) => `${databaseOf(folder)}.new`

/** Where people's pictures lie, and what the keeper has put beside them. */
const SMALL_THINGS = ['avatars', 'songs', 'updates']

interface ObjectFile {
  readonly name: string
  readonly size: number
}

export const listObjects = (database: PlatformDatabase) =>
  database.prepare('SELECT file_name AS name, size FROM objects').all() as ObjectFile[]

/** Opens the database of a platform that is there. Nothing is made or changed. */
export function openAsItIs(folder: string): PlatformDatabase {
  requirePlatform(folder)
  return new Database(databaseOf(folder), { fileMustExist: true })
}

/** Which platform it is: made at its first start, never changed, and the same in all of its copies. */
export function platformIn(database: PlatformDatabase): string {
  const platform = namingDamage(database.name, () => {
    const hasSettings = database.prepare(`SELECT 1 FROM sqlite_master WHERE name = 'settings'`).get()
    return hasSettings ? readSetting(database, 'webServiceKey') : undefined
  })
  if (!platform) throw new Error(`${database.name} is the database of no platform`)
  return platform
}

/**
 * Does something with a backup while nobody else does. Two that write there would take each other's database for their
 * own, and a restore would miss what a backup drops. Whoever is cut off holds it no longer.
 */
export async function aloneWith<T>(copy: string, work: () => Promise<T>): Promise<T> {
  const path = join(copy, 'in-use')
  let lock: PlatformDatabase | undefined
  try {
    lock = new Database(path, { timeout: 0 })
    lock.exec('BEGIN EXCLUSIVE')
  } catch (error) {
    // Nobody writes where no file can be made: a restore may read there.
    if ((error as { code?: string }).code === 'SQLITE_BUSY') {
      lock?.close()
      throw new Error(`another backup or restore is still busy with ${copy}: let it end first`)
    }
  }
  return work().finally(async () => {
    // The next one may be another user's, and has to be able to write it.
    await rm(path, { force: true }).catch(() => {})
    lock?.close()
  })
}

export function isSameFolder(one: string, other: string): boolean {
  const [found, known] = [one, other].map((path) => statSync(path, { throwIfNoEntry: false }))
  return found !== undefined && found.ino === known?.ino && found.dev === known.dev
}

/** Makes sure that a copied database is whole, and leaves it so that reading it takes no files beside it. */
export function checkCopy<T>(path: string, original: string, look: (copy: PlatformDatabase) => T): T {
  const copy = new Database(path)
  try {
    requireSound(copy)
    copy.pragma('journal_mode = DELETE')
    return look(copy)
  } catch (cause) {
    if (!(cause instanceof DamagedDatabase)) throw cause
    throw new DamagedDatabase(`${original} can't be copied whole: it or a disk is damaged`, { cause })
  } finally {
    copy.close()
  }
}

interface Copying {
  /** also takes the place of what seems to be there already: a power cut may have spoilt it */
  readonly replaces?: boolean
}

/** Copies the files of a platform, which never change. Answers how many, and which are in neither folder. */
export async function copyObjects(
  wanted: readonly ObjectFile[],
  from: string,
  to: string,
  { replaces }: Copying = {},
) {
  const missing: string[] = []
  let copied = 0
  for (const { name, size } of wanted) {
    const [source, target] = [join(objectsOf(from), name), join(objectsOf(to), name)]
    const isThere = (await find(target))?.size === size
    if (isThere && !replaces) continue
    if ((await find(source))?.size === size && (await copyWhole(source, target))) copied += 1
    else if (!isThere) missing.push(name)
  }
  await syncFolder(objectsOf(to))
  return { copied, missing }
}

/** Copies what lies beside the database and the files. What was removed there stays in the copy. */
export async function copySmallThings(from: string, to: string, how?: Copying): Promise<void> {
  for (const part of SMALL_THINGS) await copyFolder(join(from, part), join(to, part), how)
}

async function copyFolder(from: string, to: string, how: Copying = {}): Promise<void> {
  if (!(await find(from))?.isDirectory()) return
  await mkdir(to, { recursive: true, mode: 0o700 })
  for (const name of await readdir(from)) {
    const [source, target] = [join(from, name), join(to, name)]
    const [found, known] = [await find(source), await find(target)]
    if (found?.isDirectory()) await copyFolder(source, target, how)
    const isKnown = known?.size === found?.size && known && found && known.mtimeMs >= found.mtimeMs
    if (found?.isFile() && (how.replaces || !isKnown)) await copyWhole(source, target)
  }
  await syncFolder(to)
}

/** What a backup consists of. Beside it may lie whatever else its disk is used for. */
export const partsOfCopy = (folder: string) => [
  databaseOf(folder),
  comingDatabaseOf(folder),
  ...['storage', ...SMALL_THINGS].map((part) => join(folder, part)),
]

/**
 * What root has written in somebody's folder: the platform seldom runs as root, nor does its nightly backup, and both
 * have to be able to go on there.
 */
export async function giveToOwner(folder: string, written: readonly string[]): Promise<void> {
  if (process.getuid?.() !== 0) return
  const { uid, gid } = await stat(folder)
  for (const part of written.filter((path) => existsSync(path))) {
    const isFolder = (await lstat(part)).isDirectory()
    const within = isFolder ? await readdir(part, { recursive: true }) : []
    // Some disks know only one owner, and refuse to be told of any.
    for (const path of [part, ...within.map((name) => join(part, name))])
      if ((await lstat(path)).uid !== uid) await lchown(path, uid, gid)
  }
}

/** Puts a copy in a file's place once it is whole and on the disk. False when somebody has just deleted the file. */
async function copyWhole(from: string, to: string): Promise<boolean> {
  const unfinished = `${to}.part`
  try {
    await copyFile(from, unfinished)
    await syncFile(unfinished)
    await rename(unfinished, to)
    return true
  } catch (error) {
    // On a full disk it would keep everybody else out, too.
    await rm(unfinished, { force: true })
    if (isMissing(error)) return false
    throw error
  }
}

const isMissing = (error: unknown) => (error as NodeJS.ErrnoException).code === 'ENOENT'

const find = (path: string) =>
  stat(path).catch((error) => {
    if (!isMissing(error)) throw error
    return undefined
  })
