/*
 * Tests the library's database, its merged list and the editing of metadata on real SQLite files
 * in a test folder. The setup lays out two shipped backgrounds and the table script, and the
 * database is then made by the code under test. All tests share that database and run in order:
 * those on damage empty the tables again, while the entries made for the merged list serve the
 * filter and editing tests after it. A test taken out of this order can therefore fail.
 */
import { cpSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { beforeAll, expect, test, vi } from 'vitest'
import type { BackgroundFilter, BackgroundSort } from '../../bridge/records'
import { closeAllDbs } from '../db/gateway'
import { resourcesFolder } from '../page-locations'
import { setUpTestFolder } from '../programs/programme.fixture'
import { ensureCloudResourcesTable, getSyncState, updateCloudResourceStatus } from './cloud-rows'
import { getBackgroundImages, getBackgroundResources } from './listing'
import {
  getResourceMetadata,
  resetResourceMetadata,
  setResourceFavorite,
  updateResourceMetadata,
} from './metadata'
import { getUserResourceDbPath } from './resource-paths'
import { ensureUserResourceDb, readUserDb, writeUserDb } from './user-db'

/**
 * Joins names to a path in the test folder; the user's database lies there, too, as the last test
 * checks.
 */
const { at } = setUpTestFolder()

/**
 * One entry of summary.json. The keyword is what the search for CALM finds later.
 */
const shipped = (file: string, chineseName: string, overallScore: number) => ({
  file,
  chineseName,
  name: '',
  searchKeywords: ['calm'],
  textColors: [],
  overlay: {},
  contentArea: {},
  overallScore,
})

/**
 * Writes a row directly, without a file or an import. Given fields replace the defaults or add
 * columns.
 */
const addUserImage = (id: string, created_at: number, fields: Record<string, unknown> = {}) => {
  const row = {
    id,
    package_id: 'user-default',
    filename: `${id}.jpg`,
    type: 'image',
    local_path: `user:image/${id}.jpg`,
    created_at,
    updated_at: created_at,
    metadata_source: 'manual',
    ...fields,
  }
  const columns = Object.keys(row)
  writeUserDb()
    .prepare(`INSERT INTO resources (${columns}) VALUES (${columns.map((column) => `@${column}`)})`)
    .run(row)
}

/**
 * The table must exist already, so ensureCloudResourcesTable has to be called before this.
 */
const addPublished = (id: string, filename: string, metadata: object) =>
  writeUserDb()
    .prepare(
      `INSERT INTO cloud_resources (id, resource_type, filename, download_url, metadata_json, created_at, updated_at)
       VALUES (?, 'background-image', ?, '', ?, 1, 1)`,
    )
    .run(id, filename, JSON.stringify(metadata))

const list = (filter?: BackgroundFilter, sort?: BackgroundSort) =>
  getBackgroundResources(filter, sort).map(({ filename }) => filename)

beforeAll(() => {
  mkdirSync(at('resources', 'image'), { recursive: true })
  // The real script is used, so that the tests run on the tables the program creates.
  cpSync(join(resourcesFolder, 'init-user-resources-db.sql'), at('resources', 'init-user-resources-db.sql'))
  // The lower score stands first, so the expected order can only come from sorting.
  writeFileSync(
    at('resources', 'image', 'summary.json'),
    JSON.stringify([shipped('lake.jpg', '湖', 7), shipped('hill.jpg', '山', 9)]),
  )
  // The capital ending must be accepted and the text file left out. Neither is in summary.json, so
  // they show up in the listing of files but not in the merged list.
  for (const name of ['b.PNG', 'notes.txt']) writeFileSync(at('resources', 'image', name), '')
  // Vitest calls a function returned from beforeAll after the last test.
  return closeAllDbs
})

test('a first start makes the library and lists what ships, before any catalogue was fetched', () => {
  expect(list()).toEqual(['hill.jpg', 'lake.jpg'])
  expect(readUserDb().prepare('SELECT provider FROM ai_config').pluck().get()).toBe('builtin')
  expect(getBackgroundImages()).toEqual(['image/b.PNG'])
})

test('a damaged library is kept aside, and a new one takes its place', () => {
  // An open connection would go on using the old file.
  closeAllDbs()
  // 5,700 bytes of text, without the header that a SQLite file begins with.
  writeFileSync(getUserResourceDbPath(), 'no database at all '.repeat(300))
  const notice = vi.spyOn(console, 'error').mockImplementation(() => {})
  ensureUserResourceDb()
  notice.mockRestore()
  addUserImage('after-damage', 1)
  expect(list()).toContain('after-damage.jpg')
  // Later tests expect exact lists, so no row may stay behind.
  writeUserDb().prepare('DELETE FROM resources').run()
  expect(existsSync(`${getUserResourceDbPath()}.damaged`)).toBe(true)
})

test('a library with a damaged page gives what it still has to a new one', () => {
  // Each note takes 600 bytes, some 180,000 in all, so the table covers many pages and the middle
  // of the file falls among them.
  for (let index = 0; index < 300; index++)
    addUserImage(`kept-${index}`, index, { usage_notes: '湖'.repeat(200) })
  // Favourites have a table of their own, which must be rescued as well.
  setResourceFavorite('kept-0', true)
  const path = getUserResourceDbPath()
  closeAllDbs()
  const bytes = readFileSync(path)
  // Overwrites 100 bytes from the middle on: in a file of 200,000 bytes, those from 100,000 to
  // 100,099. The header stays whole, unlike in the test before.
  bytes.fill(0x5a, bytes.length >> 1, (bytes.length >> 1) + 100)
  writeFileSync(path, bytes)

  const notice = vi.spyOn(console, 'error').mockImplementation(() => {})
  // This ordinary read is what sets off the rescue, which is reported once.
  const kept = getBackgroundResources({ userOnly: true })
  expect(notice).toHaveBeenCalledOnce()
  notice.mockRestore()
  // Rows on the damaged page may be lost, so no exact number can be expected.
  expect(kept.length).toBeGreaterThan(250)
  expect(kept.find(({ id }) => id === 'kept-0')?.isFavorite).toBe(true)
  expect(writeUserDb().pragma('integrity_check', { simple: true })).toBe('ok')
  writeUserDb().exec('DELETE FROM resources; DELETE FROM favorites')
})

test('upgrade scripts newer than the database run once, whole or not at all', () => {
  const script = (name: string, text: string) => {
    const path = at('resources', 'migrations', name)
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(path, text)
  }
  const versions = () =>
    writeUserDb().prepare('SELECT version FROM db_version ORDER BY version').pluck().all()
  // Both scripts create the same table, so running both would fail. The first is no newer than a
  // new database, which has version 1; the second has two digits instead of three.
  script('v001-old.sql', 'CREATE TABLE never (id)')
  script('v02-odd.sql', 'CREATE TABLE never (id)')
  script('v002-note.sql', 'ALTER TABLE resources ADD COLUMN note; INSERT INTO db_version VALUES (2);')
  ensureUserResourceDb()
  // A second run of v002 would throw, because the column note exists by then.
  ensureUserResourceDb()
  expect(versions()).toEqual([1, 2])

  // The first statement works and the second fails, so the added column must be taken back.
  script('v003-broken.sql', 'ALTER TABLE resources ADD COLUMN other; SELECT * FROM nowhere;')
  expect(ensureUserResourceDb).toThrow('nowhere')
  // Adds the same column again, which succeeds only if the failed attempt left nothing behind.
  script('v003-broken.sql', 'ALTER TABLE resources ADD COLUMN other; INSERT INTO db_version VALUES (3);')
  ensureUserResourceDb()
  expect(versions()).toEqual([1, 2, 3])
})

test('the three sources make one list, where a file of the same name stands once', () => {
  addUserImage('own', 5, { name_zh: '海', keywords_zh: '["100%_水"]', overall_score: 8, season: 'lent' })
  // Without metadata the score counts as 0, which puts this one last.
  addUserImage('bare', 6, { metadata_source: 'none' })
  ensureCloudResourcesTable()
  // Has the name of a shipped file, so the list must leave it out.
  addPublished('c1', 'lake.jpg', { name: 'twice' })
  addPublished('c2', 'cloud.jpg', { chineseName: '云', overallScore: 10 })
  // Marking twice must neither fail nor show the entry twice.
  setResourceFavorite('builtin:image:lake.jpg', true)
  setResourceFavorite('builtin:image:lake.jpg', true)

  // The scores are 10, 9, 8, 7 and 0.
  expect(list()).toEqual(['cloud.jpg', 'hill.jpg', 'own.jpg', 'lake.jpg', 'bare.jpg'])
})

// These cases use the five entries of the test before; bare is newer than own, with 6 against 5.
// The keyword %_ must be taken literally: as a pattern it would match nearly everything.
test.each<[BackgroundFilter, BackgroundSort | undefined, string[]]>([
  [{}, 'favorite-desc', ['lake.jpg', 'cloud.jpg', 'hill.jpg', 'own.jpg', 'bare.jpg']],
  [{ userOnly: true }, 'recent', ['bare.jpg', 'own.jpg']],
  [{ builtinOnly: true }, 'score-asc', ['lake.jpg', 'hill.jpg']],
  [{ userOnly: true, builtinOnly: true }, undefined, []],
  [{ favoritesOnly: true }, undefined, ['lake.jpg']],
  [{ type: 'video' }, undefined, []],
  [{ season: 'lent' }, undefined, ['own.jpg']],
  [{ minScore: 9 }, undefined, ['cloud.jpg', 'hill.jpg']],
  [{ keyword: 'CALM' }, undefined, ['hill.jpg', 'lake.jpg']],
  [{ keyword: '%_' }, undefined, ['own.jpg']],
  // A user's file is found by what is known of it, not by its name.
  [{ keyword: 'bare' }, undefined, []],
])('filter %o sorted by %s', (filter, sort, expected) => {
  expect(list(filter, sort)).toEqual(expected)
})

test("editing changes the given fields of a user's background", () => {
  // An emptied field is stored as null, and fields that aren't given keep their values.
  expect(updateResourceMetadata('own', { overallScore: 3, season: '' })).toBe(true)
  expect(getResourceMetadata('own')).toMatchObject({ nameZh: '海', keywordsZh: ['100%_水'], overallScore: 3 })
  expect(readUserDb().prepare(`SELECT season FROM resources WHERE id = 'own'`).pluck().get()).toBeNull()
  updateResourceMetadata('bare', { nameZh: '名' })
  expect(getResourceMetadata('bare')).toBeNull()
  expect(resetResourceMetadata('own')).toBe(false)
})

test("a published background can be edited once it is here, over the catalogue's own words", () => {
  // Refused until the status says that the file has been downloaded.
  expect(updateResourceMetadata('c2', { nameEn: 'Cloud' })).toBe(false)
  updateCloudResourceStatus('c2', 'downloaded', '/somewhere/cloud.jpg')
  expect(updateResourceMetadata('c2', { nameEn: 'Cloud' })).toBe(true)
  // The Chinese name and the score still come from the catalogue; only the English name was
  // edited.
  expect(getResourceMetadata('c2')).toMatchObject({
    nameZh: '云',
    nameEn: 'Cloud',
    overallScore: 10,
    metadataSource: 'manual',
  })
  // A reset with nothing left to undo counts as done, too.
  expect([resetResourceMetadata('c2'), resetResourceMetadata('c2')]).toEqual([true, true])
  expect(getResourceMetadata('c2')).toMatchObject({ nameEn: '', metadataSource: 'imported' })
})

test('shipped backgrounds are read-only; unknown ones have nothing to tell', () => {
  const id = 'builtin:image:lake.jpg'
  expect(getResourceMetadata(id)).toMatchObject({ nameZh: '湖' })
  expect([updateResourceMetadata(id, {}), resetResourceMetadata(id)]).toEqual([false, false])
  expect([getResourceMetadata('builtin:image:no.jpg'), getResourceMetadata('nobody')]).toEqual([null, null])
  // Unmarking what was never marked is a success.
  expect(setResourceFavorite('never-marked', false)).toBe(true)
  expect(getSyncState('space-backgrounds:s')).toEqual({ etag: null, cursor: null })
  expect(getUserResourceDbPath()).toBe(at('user-data', 'user-resources.db'))
})
