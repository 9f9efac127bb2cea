/*
 * Runs real backups, restores and starts on folders inside one temporary directory, with SQLite
 * databases and files on the disk. A test fills data through platform(), usually backs it up to
 * copy, then damages, changes or reopens one side and looks at the error and at the files that are
 * left. Paths and opened databases are shared variables, set anew before each test; whatever
 * platform() opened is closed afterwards, even when a test fails halfway.
 */
import { chown, cp, mkdir, mkdtemp, open, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { keptSecret } from '../accounts/tokens'
import { openData } from '../app'
import type { PlatformDatabase } from '../database'
import { backUp } from './backup'
import { aloneWith } from './copying'
import { restore } from './restore'
import { readSettings } from './settings'
import { startServer } from './start'

let folder: string
let data: string
let copy: string
let opened: PlatformDatabase[]

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), '.selvane-backup-'))
  ;[data, copy] = [join(folder, 'data'), join(folder, 'copy')]
  opened = []
})
afterEach(async () => {
  // Some tests have closed theirs already; closing twice does nothing in better-sqlite3.
  for (const database of opened) database.close()
  await rm(folder, { recursive: true })
})

/** A platform with these files, left as a power cut leaves it when it isn't closed. */
async function platform(at: string, ...files: string[]): Promise<PlatformDatabase> {
  await mkdir(join(at, 'storage/objects'), { recursive: true })
  const database = openData(at)
  opened.push(database)
  // platformIn tells platforms apart by this setting; without it a backup is refused as one of no
  // platform.
  keptSecret(database, 'webServiceKey')
  for (const name of files) await addFile(database, at, name)
  return database
}

/**
 * The content is the name itself, so the size in the database matches the file: 'dawn' has 4
 * bytes. copyObjects compares the two and would count a source of another size as missing.
 */
async function addFile(database: PlatformDatabase, at: string, name: string) {
  await writeFile(join(at, 'storage/objects', name), name)
  database
    .prepare(`INSERT INTO objects VALUES ('films', :name, :name, :size, 'video/mp4', 0, 1, NULL)`)
    .run({ name, size: name.length })
}

const filesIn = async (at: string) => (await readdir(join(at, 'storage/objects'))).sort()
const start = (at: string) =>
  startServer(readSettings({ PLATFORM_FOLDER: at, PLATFORM_LISTEN: '127.0.0.1:1' }), { resourcesFolder: at })

/** Something else where a page of the database was. */
async function damage(at: string) {
  const file = await open(join(at, 'platform.db'), 'r+')
  // Covers bytes 8192 to 16383 and leaves the header at the start alone, so the file still passes
  // for a SQLite database until its pages are read.
  await file.write(Buffer.alloc(8192, 'x'), 0, 8192, 8192)
  await file.close()
}

// The ways to spoil it are functions because data has no value yet when this table is built.
test.each([
  ['is not mounted', 'there is no platform', () => rm(data, { recursive: true })],
  ['is empty', 'there is no platform', () => rm(join(data, 'platform.db'))],
  [
    'holds nothing yet',
    'database of no platform',
    async () => {
      await rm(join(data, 'platform.db'))
      openData(data).close()
    },
  ],
  ['is damaged', 'damaged', () => damage(data)],
])('a backup of a platform whose folder %s leaves the last good one', async (_what, message, spoil) => {
  const database = await platform(data, 'dawn', 'dusk')
  await backUp(data, copy)
  // The last connection to close folds the -wal file into platform.db, so what happens to that
  // file next hits everything.
  database.close()
  await spoil()
  await expect(backUp(data, copy)).rejects.toThrow(message)
  expect(await filesIn(copy)).toEqual(['dawn', 'dusk'])
  const back = join(folder, 'back')
  expect(await restore(copy, back)).toMatchObject({ copied: 2, missing: 0 })
})

test('a backup goes to no place of another platform', async () => {
  await platform(data, 'dawn')
  const other = join(folder, 'other')
  await platform(other, 'theirs')
  await backUp(other, copy)
  // Files without a database could be anybody's, and a backup deletes what its own database
  // doesn't list.
  const files = join(folder, 'files')
  await mkdir(join(files, 'storage/objects'), { recursive: true })
  await writeFile(join(files, 'storage/objects/film'), 'of a platform that lost its database')
  for (const place of [copy, other, files])
    await expect(backUp(data, place)).rejects.toThrow('another platform')
  await expect(backUp(data, data)).rejects.toThrow('the platform itself')
  await expect(backUp(data, join(folder, 'unmounted/selvane'))).rejects.toThrow('is its disk there?')
  expect(await filesIn(copy)).toEqual(['theirs'])
})

test('a backup never goes onto a running copy of the same platform', async () => {
  const database = await platform(data, 'dawn')
  await backUp(data, copy)
  // Somebody has started the backup, perhaps on the new computer, and people save there by now.
  const second = await platform(copy)
  await addFile(second, copy, 'saved there')
  await addFile(database, data, 'dusk')
  // Both databases carry the same key, so only the -wal file of the open one tells that somebody
  // works there. Going on would delete 'saved there'.
  await expect(backUp(data, copy)).rejects.toThrow('another platform')
  expect(await filesIn(copy)).toEqual(['dawn', 'saved there'])
  expect(second.prepare('SELECT count(*) FROM objects').pluck().get()).toBe(2)
})

test('a backup ends while everybody saves', async () => {
  const database = await platform(data, 'dawn')
  database.exec('CREATE TABLE words (text TEXT)')
  const save = database.prepare('INSERT INTO words VALUES (?)')
  // About 2 MB, 2000 rows of 1000 characters, give the backup something to copy. A save from
  // another connection makes SQLite begin a stepwise backup anew.
  database.transaction(() => {
    for (let count = 0; count < 2000; count++) save.run('amen '.repeat(200))
  })()
  const MANY = 2000
  let saved = 0
  const backup = backUp(data, copy).then(() => saved)
  // null wins the race while the backup is still under way. The comparison is with null because a
  // backup that ends before the first save answers 0.
  while (saved < MANY && (await Promise.race([backup, null])) === null) {
    save.run('amen')
    saved += 1
    // Lets the event loop turn, or the backup's file work could not get on meanwhile.
    await new Promise(setImmediate)
  }
  // A backup that only ends once the saving stops answers 2000 and fails here.
  expect(await backup).toBeLessThan(MANY)
})

test.runIf(process.getuid?.() === 0)('what root has backed up, the next night can go on with', async () => {
  await platform(data, 'dawn')
  await mkdir(copy)
  await chown(copy, 1234, 1234)
  await writeFile(join(copy, 'photos of somebody else'), '')
  await backUp(data, copy)
  const names = await readdir(copy, { recursive: true })
  const owners = await Promise.all(names.map(async (name) => [name, (await stat(join(copy, name))).uid]))
  expect(Object.fromEntries(owners)).toEqual({
    'photos of somebody else': 0,
    'platform.db': 1234,
    storage: 1234,
    'storage/objects': 1234,
    'storage/objects/dawn': 1234,
  })
})

test('nobody touches a backup that another one is still writing', async () => {
  await platform(data, 'dawn')
  await backUp(data, copy)
  const before = await readdir(copy)
  expect(before.sort()).toEqual(['platform.db', 'storage'])
  // Holds the exclusive lock on the in-use file, for which a second aloneWith doesn't wait, as its
  // timeout is 0.
  await aloneWith(copy, async () => {
    await expect(backUp(data, copy)).rejects.toThrow('still busy')
    await expect(restore(copy, join(folder, 'back'))).rejects.toThrow('still busy')
  })
  expect(await readdir(copy)).toEqual(before)
  expect(await backUp(data, copy)).toMatchObject({ copied: 0 })
})

test('a restore puts the backup over what a power cut left, which is set aside and can come back', async () => {
  const database = await platform(data, 'dawn', 'dusk')
  await backUp(data, copy)
  await addFile(database, data, 'noon')
  await expect(restore(copy, data)).rejects.toThrow('is running')

  // The newest changes still lie beside the database, and a file has lost its bytes.
  const cut = join(folder, 'cut')
  await mkdir(join(cut, 'storage/objects'), { recursive: true })
  // Read while the database is open, since closing it would fold the -wal file in and remove it.
  for (const name of ['platform.db', 'platform.db-wal', 'storage/objects/noon'])
    await writeFile(join(cut, name), await readFile(join(data, name)))
  // Four bytes like 'dawn', so comparing sizes finds nothing wrong; the restore has to replace the
  // file all the same.
  await writeFile(join(cut, 'storage/objects/dawn'), '\0\0\0\0')
  const { aside = '' } = await restore(copy, cut)
  expect(await filesIn(cut)).toEqual(['dawn', 'dusk'])
  expect(await readFile(join(cut, 'storage/objects/dawn'), 'utf8')).toBe('dawn')
  const restored = openData(cut)
  expect(restored.prepare('SELECT count(*) FROM objects').pluck().get()).toBe(2)
  restored.close()

  // Only the database that was set aside lists noon.
  expect(await restore(aside, cut)).toMatchObject({ missing: 0 })
  expect(await filesIn(cut)).toEqual(['dawn', 'dusk', 'noon'])
})

test('a folder that was copied as a power cut has left it comes back with its last changes, and nobody holds its files', async () => {
  const database = await platform(data, 'dawn')
  database.pragma('foreign_keys = OFF')
  database.prepare(`INSERT INTO file_locks VALUES ('file', 'user', 'device', NULL, '', 9e15, 0)`).run()
  const cut = join(folder, 'cut')
  // The database is still open, so its -wal file is copied along.
  await cp(data, cut, { recursive: true })
  const back = join(folder, 'back')
  expect(await restore(cut, back)).toMatchObject({ copied: 1, missing: 0 })
  const restored = openData(back)
  expect(restored.prepare('SELECT expires_at FROM file_locks').pluck().all()).toEqual([0])
  restored.close()
})

test('a restore that was refused leaves nothing behind', async () => {
  const database = await platform(data, 'dawn', 'dusk')
  await backUp(data, copy)
  // Now the backup has a file more than the platform, which would show if a refused restore left
  // it behind.
  database.exec(`DELETE FROM objects WHERE path = 'dusk'`)
  await rm(join(data, 'storage/objects/dusk'))
  database.close()
  const before = await readdir(data, { recursive: true })
  // Not awaited, so that the platform starts while the restore is under way.
  const restoring = restore(copy, data)
  const started = await platform(data)
  await expect(restoring).rejects.toThrow('is running')
  // Closing removes the files beside the database, which the listing below would show otherwise.
  started.close()
  expect(await readdir(data, { recursive: true })).toEqual(before)

  await damage(copy)
  await expect(restore(copy, data)).rejects.toThrow('damaged')
  expect(await readdir(data, { recursive: true })).toEqual(before)
  await expect(restore(copy, join(folder, 'new'))).rejects.toThrow('damaged')
  expect(await readdir(folder)).not.toContain('new')
})

test('a platform that starts while its backup comes back keeps what is saved there', async () => {
  const database = await platform(data, 'dawn')
  await backUp(data, copy)
  database.close()
  const restoring = restore(copy, data)
  await platform(data, 'noon')
  await expect(restoring).rejects.toThrow('is running')
  // noon was saved meanwhile and the backup doesn't have it: putting the copy in place would have
  // lost it.
  expect(await filesIn(data)).toEqual(['dawn', 'noon'])
})

// SQLite itself takes a file of 0 bytes for a new database, so an empty one has to be refused like
// a missing one.
test.each([
  ['damaged', 'damaged', () => damage(data)],
  ['missing', 'missing', () => rm(join(data, 'platform.db'))],
  ['empty', 'missing', () => writeFile(join(data, 'platform.db'), '')],
])('a platform whose database is %s doesn’t begin anew', async (_what, message, spoil) => {
  const database = await platform(data, 'dawn')
  database.close()
  await spoil()
  const before = await readdir(data)
  await expect(start(data)).rejects.toThrow(message)
  expect(await readdir(data)).toEqual(before)
})
