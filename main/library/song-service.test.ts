/*
 * Runs the song service end to end against a scripted catalogue service: syncs write its rows into
 * the database files, and built workers search them. The routing function reads shared variables
 * at the moment of each request, so a test can change what the service says halfway through.
 * Before each test the routing, the embedding answer and the songs are put back; the answer for
 * the local model server is not, so a test that changes it has to restore it.
 */
import { closeSync, openSync, writeSync } from 'node:fs'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { closeAllDbs, openDb } from '../db/gateway'
import { buildWorkerForTests } from '../workers/build.fixture'
import { pageOf, type Question, setUpSongCatalogue, songRow } from './song-catalogue.fixture'
import { getSyncStatus } from './song-data'
import { getSongsDbPath, setSongMode } from './song-db'
import { buildSimilarReason } from './song-queries'
import {
  checkOllamaStatus,
  getSimilarSongs,
  getSongAuthors,
  getSongDetail,
  getSongsByAuthor,
  hybridSearchSongs,
  searchSongs,
  semanticSearchSongs,
} from './song-service'
import { closeSongDbs, initSongSync, shouldRunInitialSongSync, syncEmbeddings, syncSongs } from './song-sync'

const service = setUpSongCatalogue()

/**
 * One test adds a fifth row for a single sync and takes it out again, because every later sync
 * serves this same array.
 */
const songs = [
  songRow(1, { title: '早晨', lyrics: '恩典一路引导', artist_name: '甲', language: 'zh' }),
  songRow(2, { title: '恩典 100%', lyrics: '歌唱', artist_name: '乙', language: 'zh' }),
  songRow(3, { title: 'Grace', lyrics: null, artist_name: '乙', language: 'en' }),
  songRow(4, { title: '黄昏', lyrics: 'abide', artist_name: null, language: 'zh', keywords: '守夜' }),
]
/**
 * Without colloquial and lyrics vectors, nothing is stored for those two kinds. A perfect match
 * therefore scores 0.3 + 0.35 = 0.65 and not 1.
 */
const vectorsOf = (id: number, vector: readonly number[]) => ({
  song_id: id,
  version: 1,
  summary_vector: vector,
  scenario_vector: vector,
})
const vectors = [vectorsOf(1, [1, 0]), vectorsOf(2, [0.9, 0.1]), vectorsOf(3, [0, 1]), vectorsOf(9, [1, 0])]

/**
 * An object is the answer's body, a number the HTTP status of a failure.
 */
let embedding: object | number = { embedding: [1, 0] }
let ollama: object | number = 404

function answer({ path, query }: Question) {
  if (path.startsWith('/ollama')) return ollama
  if (path === '/sync/songs') return pageOf(songs)
  if (path === '/sync/embedding/query') return embedding
  const model_info = { dimensions: 2, current_model: 'm', requires_full_resync: query.get('model') !== 'm' }
  return { model_info, ...pageOf(vectors) }
}

const ids = async (found: Promise<readonly { id: number }[]>) => (await found).map(({ id }) => id)

beforeAll(async () => {
  for (const name of ['authors', 'search', 'similarity']) await buildWorkerForTests(`song-${name}-worker`)
})

beforeEach(async () => {
  embedding = { embedding: [1, 0] }
  service.answerWith(answer)
  await syncSongs()
})

test('keywords find titles before lyrics, with wildcards, authors and languages', async () => {
  expect(await ids(searchSongs(' 恩典 '))).toEqual([2, 1])
  expect(await ids(searchSongs('恩典', undefined, ['甲']))).toEqual([1])
  expect(await ids(searchSongs('GR_CE', 'en'))).toEqual([3])
  // An empty list of authors restricts nothing; the language alone rules out song 3.
  expect(await ids(searchSongs('GR_CE', 'zh', []))).toEqual([])
  expect(await ids(searchSongs('  '))).toEqual([])
  // Mistyped.
  expect(await ids(searchSongs('grase'))).toEqual([3])
  // The near words are looked up without regard to language, so the second query has to apply it
  // again.
  expect(await ids(searchSongs('grase', 'zh'))).toEqual([])
  // Names sort by character code, which puts 乙 before 甲. Song 4 has no author and isn't counted.
  expect(await getSongAuthors()).toEqual([
    { name: '乙', songCount: 2 },
    { name: '甲', songCount: 1 },
  ])
  expect(await getSongAuthors('en')).toEqual([{ name: '乙', songCount: 1 }])
  expect(await ids(getSongsByAuthor('乙'))).toEqual([3, 2])
  expect(await getSongDetail(3)).toMatchObject({ title: 'Grace', lyrics: '', lyricsExpanded: null })
  expect(await getSongDetail(99)).toBeNull()
})

test('keywords count last, also in a copy from before there were any', async () => {
  const named = [
    songRow(5, { title: '擘饼', keywords: '圣餐; 受难日' }),
    songRow(6, { title: '圣餐歌' }),
    songRow(7, { title: '三一颂' }),
  ]
  service.answerWith((question) =>
    question.path === '/sync/songs' ? pageOf([...songs, ...named]) : answer(question),
  )
  // The sync cursor stays behind in the metadata. Unless fetchKeywords deleted it along with the
  // time of the last sync, unchanged songs would never come again and would stay without keywords.
  openDb(getSongsDbPath(), false).exec('ALTER TABLE hymns DROP COLUMN keywords')
  closeAllDbs()
  expect(shouldRunInitialSongSync()).toBe(true)
  await syncSongs()
  expect(await ids(searchSongs('圣餐'))).toEqual([6, 5])
  // The second entry of a list that is split at the semicolon.
  expect(await ids(searchSongs('受难日'))).toEqual([5])
  expect(await ids(searchSongs('三衣颂'))).toEqual([7])
})

// Song 9 has vectors as near as song 1 but is no longer in the catalogue: it takes a place and drops out.
test('the meaning finds what the words do not, as far as there are vectors', async () => {
  // No song holds this phrase, so later hits for it must come from vectors.
  expect(await ids(semanticSearchSongs('清晨的歌'))).toEqual([])
  await syncEmbeddings()
  // Songs 1 and 9 lie at distance 0 and score 0.65, song 2 at about 0.14 and scores 0.57. The cut
  // to two comes before readSongs drops song 9, so song 2 doesn't move up.
  expect(await ids(semanticSearchSongs('清晨的歌', 2))).toEqual([1])
  expect(await ids(hybridSearchSongs('Grace'))).toEqual([3, 1, 2])
  // Only somebody's keyword speaks for the last one.
  expect(await ids(hybridSearchSongs('守夜'))).toEqual([1, 2, 3, 4])
  // Authors are filtered after the cut to topK as well, so 20 leaves room for songs 2 and 3 behind
  // the better hits.
  expect(await ids(semanticSearchSongs('清晨的歌', 20, ['乙']))).toEqual([2, 3])

  const similar = await getSimilarSongs(2)
  expect(similar.map(({ id }) => id)).toEqual([1, 3])
  // The summaries lie about 1.27 apart, a score of 0.44: the same author, but below 0.8.
  expect(similar[1].similarReason).toBe('同作者作品，整体风格比较接近')
  expect(await getSimilarSongs(4)).toEqual([])

  // Vectors of another model.
  embedding = { embedding: [1, 0, 0] }
  // The tables hold vectors of two numbers. Each kind refuses three, and searchByMeaning passes
  // over it, so the result is empty and not an error.
  expect(await ids(semanticSearchSongs('清晨的歌'))).toEqual([])
  // A server on this computer stands in for the web service.
  embedding = 503
  ollama = { embeddings: [[1, 0]] }
  expect(await checkOllamaStatus()).toBe(true)
  expect(await ids(semanticSearchSongs('清晨的歌', 2))).toEqual([1])
  // Nobody makes vectors: then the words have to do.
  ollama = 404
  expect(await checkOllamaStatus()).toBe(false)
  expect(await ids(semanticSearchSongs('恩典'))).toEqual([2, 1])
})

// The scores lie right on the limits, which belong to the higher band.
test.each([
  [true, 0.8, '同作者风格接近，主题表达也很相近'],
  [false, 0.9, '主题核心与情绪走向非常接近'],
  [false, 0.8, '主题表达与敬拜语境很接近'],
  [false, 0.7, '主题相近，适合作为搭配候选'],
  [false, 0.69, '语义内容相近，可作为相关候选'],
])('the same author: %s, score %f: %s', (isSameAuthor, score, reason) => {
  expect(buildSimilarReason(isSameAuthor, score)).toBe(reason)
})

test('online, the web service answers, and authors come from this computer when it is silent', async () => {
  // With vectors in place, the empty list of similar songs below can't be due to missing ones.
  await syncEmbeddings()
  setSongMode('online')
  let asked: Question | undefined
  service.answerWith((question) => {
    asked = question
    if (question.path === '/api/hymns/songs/7') return { hymn_id: 7, title: 'Seven' }
    return question.path === '/api/hymns/search' ? { results: [{ hymn_id: 5, title: 'Five' }] } : 503
  })
  expect(await searchSongs('光', undefined, ['甲'])).toMatchObject([{ id: 5, title: 'Five', artistName: '' }])
  expect(asked?.body).toEqual({ query: '光', search_mode: 'keyword', top_k: 100, artist_names: ['甲'] })
  await hybridSearchSongs('光')
  expect(asked?.body).toEqual({ query: '光', search_mode: 'full', top_k: 50 })
  expect(await getSongDetail(7)).toMatchObject({ id: 7, artistName: '', lyrics: '', language: null })
  expect(await getSongDetail(8)).toBeNull()
  expect(await getSongAuthors()).toHaveLength(2)
  await expect(getSongsByAuthor('甲')).rejects.toThrow(/^API \/api\/hymns\/songs.* failed: HTTP 503$/)

  // Neither call may send a request: the count has to stay the same.
  const before = service.questions.length
  expect(await getSimilarSongs(1)).toEqual([])
  expect(await getSongDetail('7/../artists' as unknown as number)).toBeNull()
  expect(service.questions).toHaveLength(before)
})

test('a search that hangs is given up, and the next one has a thread of its own', async () => {
  // The pattern below asks for thirty times "a" and then a "b" that these lyrics lack, so matching
  // tries a vast number of splits.
  songs.push(songRow(5, { title: '长', lyrics: 'a'.repeat(3000) }))
  await syncSongs().finally(() => songs.pop())
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  try {
    const hanging = searchSongs(`${'%a'.repeat(30)}%b`)
    const behind = searchSongs('恩典')
    // Attached before the clock moves, so that neither rejection goes unhandled.
    const ended = Promise.allSettled([hanging, behind])
    vi.advanceTimersByTime(20_000)
    expect(await ended).toMatchObject([
      { reason: { message: 'Song search worker timed out' } },
      { reason: { message: 'Worker disposed' } },
    ])
  } finally {
    vi.useRealTimers()
  }
  expect(await ids(searchSongs('恩典'))).toEqual([2, 1])
})

// Offset 0 spoils the start of the file, which is needed to open it; 5000 spares that, and the
// damage shows when later pages are read.
test.each([
  ['from its first page', 0],
  ['somewhere inside', 5000],
])('songs that are damaged %s are fetched anew', async (_name, from) => {
  initSongSync()
  // Closing the last connection moves the write-ahead log into the file. Otherwise intact pages
  // from the log could hide the damage.
  closeAllDbs()
  const file = openSync(getSongsDbPath(), 'r+')
  writeSync(file, Buffer.alloc(20_000, 'damage'), 0, 20_000, from)
  closeSync(file)
  await searchSongs('恩典').catch(() => 'the first who meets the damage')
  await vi.waitFor(async () => expect(await ids(searchSongs('恩典'))).toEqual([2, 1]))
  // Their search data comes along without being asked for.
  await vi.waitFor(async () => expect(await ids(semanticSearchSongs('清晨的歌', 2))).toEqual([1]))
  // The sync runs in the background and must end before its databases are closed.
  await vi.waitFor(() => expect(getSyncStatus().syncing).toBe(false))
  closeSongDbs()
})
