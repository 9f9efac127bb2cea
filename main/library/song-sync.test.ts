/*
 * Runs the song and vector syncs against a catalogue that the fixture plays, then reads the
 * databases back. Each test says with `answerWith` how the service replies, and
 * `service.questions` tells which pages were asked for. What matters throughout is the cursor of
 * version and id: it moves with each stored page, decides where the next sync starts and vanishes
 * with the file. The tests count on starting without stored songs or vectors.
 */
import { writeFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { openDb } from '../db/gateway'
import { pageOf, setUpSongCatalogue, songRow } from './song-catalogue.fixture'
import { getSyncStatus, resetSongSyncData, resetSongsDbInPlace } from './song-data'
import {
  deleteDbFiles,
  ensureSongsDb,
  getCursor,
  getEmbeddingsDbPath,
  getMetadata,
  getSongMode,
  getSongsDbPath,
  setMetadata,
  setSongMode,
  VEC_TYPES,
} from './song-db'
import {
  shouldRunInitialSongSync,
  syncEmbeddings,
  syncEmbeddingsCatalog,
  syncSongCatalog,
  syncSongs,
} from './song-sync'

const service = setUpSongCatalogue()

const HOUR = 60 * 60 * 1000
const cursor = () => getCursor(getSongsDbPath(), 'songs_version', 'songs_cursor_id')
const titles = () => openDb(getSongsDbPath()).prepare('SELECT title FROM hymns ORDER BY id').pluck().all()

test('a sync that broke off goes on after its last whole page', async () => {
  // Only the first question, from id 0, gets a page, and that page promises more. The second gets
  // a 503, so two songs are stored when the sync breaks off.
  service.answerWith(({ query }) =>
    query.get('since_id') === '0' ? pageOf([songRow(1), songRow(2)], true) : 503,
  )
  await expect(syncSongCatalog()).rejects.toThrow(
    'Sync API /sync/songs?since_version=1&since_id=2&limit=500 failed: HTTP 503',
  )
  // The cursor already stands at song 2, but `lastSyncAt` is written only after the last page, so
  // the broken sync still counts as due.
  expect(getSyncStatus()).toMatchObject({ totalSongs: 2, songCursorId: 2, lastSyncAt: null, syncing: false })

  // Song 1 lies before the cursor's id 2 but has a newer version. Versions are compared first, so
  // (2, 1) comes after (1, 2) and is accepted.
  service.answerWith(() => pageOf([songRow(1, { version: 2, title: '新词' }), songRow(3, { version: 2 })]))
  const told: string[] = []
  await syncSongCatalog(({ detail }) => told.push(detail))
  expect(told).toEqual(['开始同步歌曲曲库...', '已同步 2 首歌曲', '歌曲曲库同步完成'])
  // The second and third questions are alike: the page that failed is asked for again from the
  // same cursor, and the first page isn't.
  expect(service.questions).toEqual([
    '/sync/songs?since_version=0&since_id=0&limit=500',
    '/sync/songs?since_version=1&since_id=2&limit=500',
    '/sync/songs?since_version=1&since_id=2&limit=500',
  ])
  // Song 1 got its new title in place and no second row.
  expect(titles()).toEqual(['新词', '歌 2', '歌 3'])
  expect(Date.parse(getSyncStatus().lastSyncAt ?? '')).toBeGreaterThan(Date.now() - HOUR)
})

/**
 * A well-formed page in which `next` overwrites single pagination fields, so that a case can spoil
 * just one of them.
 */
const page = (data: Parameters<typeof pageOf>[0], has_more: boolean, next: object = {}) => {
  const good = pageOf(data, has_more)
  return { ...good, pagination: { ...good.pagination, ...next } }
}

// The next cursor has to be that of the page's last row: after song 5 it must be (1, 5), as
// numbers. Song 5 in the title case is itself in order, yet it isn't kept either, so a page is
// stored whole or not at all.
test.each<[string, string | object, string]>([
  ['a cursor in words', page([songRow(5)], false, { next_id: '5' }), 'expected cursor (1, 5)'],
  ['a cursor that skips songs', page([songRow(5)], true, { next_id: 9 }), 'but received (1, 9)'],
  ['an empty page with more to come', page([], true), 'has_more=true with empty page'],
  ['the same page again', page([songRow(2)], true), 'does not lie after (1, 2)'],
  ['a song without a title', page([songRow(5), songRow(6, { title: null })], false), 'NOT NULL'],
  ['a web page', '<!DOCTYPE html>', 'JSON'],
  ['something else', { hello: 'world' }, 'JSON'],
])('%s is refused and nothing of it is kept', async (_name, answer, error) => {
  service.answerWith(() => pageOf([songRow(1), songRow(2)]))
  await syncSongs()
  service.answerWith(() => answer)
  await expect(syncSongs()).rejects.toThrow(error)
  expect(titles()).toEqual(['歌 1', '歌 2'])
  expect(cursor()).toEqual({ version: 1, id: 2 })
})

/**
 * Like the service, it demands a full resync whenever the question names another model. The first
 * sync has no stored model and names an empty one, so it gets that demand too. Rows have version 1
 * unless they bring their own.
 */
const vectors = (model: string, dimensions: number, data: readonly Record<string, unknown>[]) =>
  service.answerWith(({ query }) => ({
    model_info: { dimensions, current_model: model, requires_full_resync: query.get('model') !== model },
    ...pageOf(data.map((row) => ({ version: 1, ...row }))),
  }))
const mapped = () =>
  openDb(getEmbeddingsDbPath(), true, true)
    .prepare('SELECT vec_type FROM embedding_map WHERE hymn_id = 7 ORDER BY vec_type')
    .pluck()
    .all()

/** How many vectors of each kind there are, whether or not a song still names them. */
const countVectors = () =>
  VEC_TYPES.map((type) =>
    openDb(getEmbeddingsDbPath(), true, true).prepare(`SELECT COUNT(*) FROM vec_${type}`).pluck().get(),
  )

test('new vectors replace all old ones of a song, another model all of them', async () => {
  // A vector may come as an array or as JSON text; an empty one is not stored. That leaves
  // scenario and summary.
  vectors('one', 2, [{ song_id: 7, summary_vector: [1, 0], scenario_vector: '[0,1]', lyrics_vector: [] }])
  expect(await syncEmbeddings()).toEqual({ synced: 1, fullResync: true })
  expect(mapped()).toEqual(['scenario', 'summary'])

  vectors('one', 2, [{ song_id: 7, version: 2, lyrics_vector: [1, 1], colloquial_vector: null }])
  expect(await syncEmbeddings()).toEqual({ synced: 1, fullResync: false })
  expect(mapped()).toEqual(['lyrics'])
  // The summary and scenario vectors themselves are gone, not merely their entries in the map.
  expect(countVectors()).toEqual([0, 0, 0, 1])
  expect(service.questions.at(-1)).toBe('/sync/embeddings?since_version=1&since_id=7&model=one&limit=100')

  // The row has version 1 again, below the stored version 2. It is accepted because the file was
  // deleted for the new model, and the cursor with it.
  vectors('two', 3, [{ song_id: 7, summary_vector: [1, 0, 0] }])
  await syncEmbeddings()
  expect(getSyncStatus()).toMatchObject({ embeddingModel: 'two', totalEmbeddings: 1, embeddingCursorId: 7 })

  // Before the old vectors are thrown away.
  vectors('three', 1e9, [])
  // The dimension is checked before the file is deleted, so the vectors of model two survive the
  // refusal.
  await expect(syncEmbeddings()).rejects.toThrow('Invalid vector dimension')
  expect(mapped()).toEqual(['summary'])
})

test('a file whose tables have another dimension than the service is built anew', async () => {
  vectors('one', 2, [{ song_id: 7, summary_vector: [1, 0] }])
  await syncEmbeddings()
  // The model stays the same, so the service demands no resync; the tables' 2 against the
  // service's 3 is what rebuilds the file. Row (1, 7) counts as new again because its cursor went
  // too.
  vectors('one', 3, [{ song_id: 7, summary_vector: [1, 0, 0] }])
  expect(await syncEmbeddings()).toEqual({ synced: 1, fullResync: false })
})

test('one sync at a time, and no reset meanwhile', async () => {
  vectors('one', 2, [{ song_id: 7, summary_vector: [1, 0] }])
  // Not awaited on purpose: the target is set before the first pause of the sync, so the next
  // lines already meet a running one.
  const running = syncEmbeddingsCatalog()
  expect(getSyncStatus()).toMatchObject({ syncing: true, syncingTarget: 'embeddings' })
  await expect(syncSongCatalog()).rejects.toThrow('当前正在同步智能搜索数据，请稍后再试')
  await expect(resetSongSyncData()).rejects.toThrow('Cannot reset sync data while sync is in progress')
  await running
  expect(getSyncStatus().syncing).toBe(false)
})

test('after a reset everything begins anew', async () => {
  // The second round also shows that song 1 can be synced again after the first reset.
  for (const reset of [resetSongSyncData, resetSongsDbInPlace]) {
    service.answerWith(() => pageOf([songRow(1)]))
    await syncSongs()
    setSongMode('online')
    await reset()
    expect(getSyncStatus()).toMatchObject({ totalSongs: 0, songCursorId: 0, lastSyncAt: null })
    expect(getSongMode()).toBe('offline')
  }
})

// An id without a leading number, or none at all, takes the version 4 down to 0 with it, while
// '12x' is read as 12 and keeps it.
test.each([
  ['abc', { version: 0, id: 0 }],
  ['12x', { version: 4, id: 12 }],
  [null, { version: 0, id: 0 }],
])('the stored cursor half %s counts as what it can mean', (id, expected) => {
  ensureSongsDb()
  setMetadata(getSongsDbPath(), 'songs_version', '4')
  if (id) setMetadata(getSongsDbPath(), 'songs_cursor_id', id)
  expect(cursor()).toEqual(expected)
  // Reading the cursor also repairs it: an unusable id is now stored as 0, but '12x' stays as
  // written. The check therefore has to follow the read.
  expect(getMetadata(getSongsDbPath(), 'songs_cursor_id')).toBe(id === '12x' ? id : '0')
})

test('songs are due when they are missing or six hours old, unless they are searched online', async () => {
  expect(shouldRunInitialSongSync()).toBe(true)
  service.answerWith(() => pageOf([songRow(1)]))
  await syncSongs()
  const lastSync = Date.parse(getMetadata(getSongsDbPath(), 'last_sync_at') ?? '')
  // The limit itself counts as due: one millisecond less than six hours is still fresh.
  expect(shouldRunInitialSongSync(lastSync + 6 * HOUR - 1)).toBe(false)
  expect(shouldRunInitialSongSync(lastSync + 6 * HOUR)).toBe(true)
  setMetadata(getSongsDbPath(), 'last_sync_at', 'yesterday')
  expect(shouldRunInitialSongSync()).toBe(true)
  // The unreadable date above would make a sync due, but the online mode is asked first.
  setSongMode('online')
  expect(shouldRunInitialSongSync()).toBe(false)
})

test('damaged databases are replaced', async () => {
  for (const path of [getSongsDbPath(), getEmbeddingsDbPath()])
    writeFileSync(path, 'no database at all '.repeat(500))
  service.answerWith(() => pageOf([songRow(1)]))
  await syncSongs()
  expect(titles()).toEqual(['歌 1'])
  vectors('one', 2, [{ song_id: 7, summary_vector: [1, 0] }])
  await syncEmbeddings()
  expect(mapped()).toEqual(['summary'])
})

test('a file that somebody holds is deleted when it is free', async () => {
  const failWith = (code: string) => {
    throw Object.assign(new Error(code), { code })
  }
  let attempts = 0
  // The callback stands in for the deletion. It fails twice with EBUSY and succeeds at the third
  // attempt; another code, such as EIO, reaches the caller.
  await deleteDbFiles(getSongsDbPath(), () => {
    attempts += 1
    if (attempts < 3) failWith('EBUSY')
  })
  expect(attempts).toBe(3)
  await expect(deleteDbFiles(getSongsDbPath(), () => failWith('EIO'))).rejects.toThrow('EIO')
})
