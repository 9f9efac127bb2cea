// How soon a song is found among 20,000, and whether the editor's window notices the search.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import Database from 'better-sqlite3-multiple-ciphers'
import { closeAllDbs, openDb } from '../../main/db/gateway'
import {
  ensureEmbeddingsDb,
  ensureSongsDb,
  getEmbeddingsDbPath,
  getSongsDbPath,
  setCursor,
  setMetadata,
  VEC_TYPES,
} from '../../main/library/song-db'
import { disposeSongWorkers, searchWorker, storingWorker } from '../../main/library/song-workers'
import { setDataFolders } from '../../main/own-folders'
import { DIMENSIONS } from '../../services/web/songs/vectors'
import { Selvane } from '../../tests/support/selvane'
import { setup } from '../../tests/support/sign-in-once'
import { amount, type BenchRow, median } from './figures'

const SONGS = amount(20_000, 200)
const ROUNDS = amount(25)
/** with their search data in one answer */
const STORED = amount(1000, 10)
/**
 * Words of two, one and three letters that the catalogue contains, and a sentence that no song
 * has, so that a search without a result is timed as well.
 */
const KEYWORDS = ['恩典', '光照', '星', '没有这样的一句', '你的爱']

export async function benchSongs(): Promise<BenchRow[]> {
  const folder = await mkdtemp(join(tmpdir(), 'selvane-bench-'))
  const forget = await setup()
  // Comes before the catalogue is written, since the paths of our databases are asked for from
  // there on.
  setDataFolders({ userData: folder })
  const plain = new Database(join(folder, 'plain.db'))
  try {
    writeCatalogue(plain)
    const rows = [await benchKeywords(plain), await benchMeaning(), await benchStoring(folder)]
    // The workers and the open databases are given up before benchWindow starts the whole app on
    // the same folder.
    disposeSongWorkers()
    closeAllDbs()
    return [...rows, await benchWindow(folder)]
  } finally {
    // Done again for the case that a step above failed. After a good run this is the second call,
    // so both functions have to bear being called with nothing left to close.
    disposeSongWorkers()
    closeAllDbs()
    // plain.db lies in the folder, so it is closed before that is removed.
    plain.close()
    setDataFolders({})
    forget()
    await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}

async function benchKeywords(plain: Database.Database): Promise<BenchRow> {
  // A pattern that begins with % can't use an index, so SQLite reads through the songs. That is
  // the yardstick for our own search.
  const scan = plain.prepare(
    'SELECT * FROM hymns WHERE title LIKE @pattern OR lyrics LIKE @pattern ORDER BY title LIMIT 100',
  )
  const times = { ours: [] as number[], plain: [] as number[] }
  // The rounds from -5 to -1 warm up both sides and use each of the five keywords once. From 0 on
  // the times count; in 25 rounds each keyword comes five times.
  for (let round = -5; round < ROUNDS; round += 1) {
    const keyword = KEYWORDS[Math.abs(round) % KEYWORDS.length]
    const ours = await time(() => searchWorker.ask({ kind: 'exact', keyword, songsDbPath: getSongsDbPath() }))
    const scanned = await time(() => scan.all({ pattern: `%${keyword}%` }))
    if (round < 0) continue
    times.ours.push(ours)
    times.plain.push(scanned)
  }
  return {
    what: 'a keyword among 20,000 songs',
    ours: `${median(times.ours).toFixed(0)} ms`,
    yardstick: `plain SQLite scan ${median(times.plain).toFixed(0)} ms`,
    aim: 'no slower',
  }
}

async function benchMeaning(): Promise<BenchRow> {
  const times: number[] = []
  // Three rounds to warm up, then those that count. Each has a new random vector, made before the
  // clock starts, so no answer can be reused from an earlier round.
  for (let round = -3; round < ROUNDS; round += 1) {
    const query = {
      kind: 'semantic',
      embedding: randomVector(),
      topK: 50,
      songsDbPath: getSongsDbPath(),
      embeddingsDbPath: getEmbeddingsDbPath(),
    } as const
    const taken = await time(() => searchWorker.ask(query))
    if (round >= 0) times.push(taken)
  }
  return {
    what: 'a meaning among 20,000 songs',
    ours: `${median(times).toFixed(0)} ms`,
    yardstick: '50 ms',
    aim: 'below it',
  }
}

/** Answers with a file, in a process of its own: what that takes isn't the app's. */
const SERVICE = `
  const answer = (_request, response) => require('fs').createReadStream(process.argv[1]).pipe(response)
  const server = require('http').createServer(answer)
  server.listen(0, '127.0.0.1', () => console.log(server.address().port))`

/** Whoever turns a page meanwhile waits for as long as the main process is held up. */
async function benchStoring(folder: string): Promise<BenchRow> {
  // One vector serves for all songs and types: the time to store it is of interest here, not what
  // a search would find.
  const vector = randomVector()
  // The ids follow those of the catalogue: after 20,000 songs, 1000 new ones run from 20,001 to
  // 21,000. Nothing that writeCatalogue stored is met again.
  const data = Array.from({ length: STORED }, (_, index) => ({
    song_id: SONGS + 1 + index,
    version: 2,
    ...Object.fromEntries(VEC_TYPES.map((type) => [`${type}_vector`, vector])),
  }))
  // Says that this one answer is the whole of it, and names the last song in it as the place
  // reached.
  const pagination = { has_more: false, next_version: 2, next_id: SONGS + STORED }
  const answer = join(folder, 'answer.json')
  await writeFile(answer, JSON.stringify({ data, pagination }))
  // With -e there is no script path among the arguments, so the file's path is argv[1] in the
  // service. Its output is piped because the port is read from there.
  const service = spawn(process.execPath, ['-e', SERVICE, answer], { stdio: ['ignore', 'pipe', 'inherit'] })
  // The system chooses a free port, and the service prints it only once it listens. Waiting for
  // that line therefore also makes sure that a request can be answered.
  const [port] = await once(service.stdout, 'data')
  const request = {
    method: 'GET',
    path: '/',
    server: `http://127.0.0.1:${String(port).trim()}`,
    headers: {},
    patience: 60_000,
  } as const
  const after = { version: 0, id: 0 }
  // Watches the event loop of this process, which stands in for the main process while the worker
  // stores. The longest delay comes in nanoseconds, hence the division by a million below.
  const delay = monitorEventLoopDelay({ resolution: 1 })
  delay.enable()
  const stored = storingWorker.ask({ entity: 'embeddings', request, after, dbPath: getEmbeddingsDbPath() })
  // The service is stopped when storing fails, too, and the error still gets through.
  await stored.finally(() => service.kill())
  delay.disable()
  return {
    what: `longest wait for a key while the search data of ${STORED} songs is stored`,
    ours: `${(delay.max / 1e6).toFixed(0)} ms`,
    yardstick: 'one picture 16 ms',
    aim: 'at most two',
  }
}

/** Searches without a pause, and looks how often the window has to wait for its next picture. */
async function benchWindow(userData: string): Promise<BenchRow> {
  const program = await Selvane.startSignedIn({ userData })
  try {
    const page = await program.editor()
    // One after the other in the same window, never at once, or the searches would disturb the
    // idle count as well.
    const [searching, idle] = [
      await page.evaluate(countPictures, KEYWORDS),
      await page.evaluate(countPictures, []),
    ]
    return {
      what: 'late pictures in the window while songs are searched',
      ours: `${searching.late} of ${searching.all}`,
      yardstick: `without a search ${idle.late} of ${idle.all}`,
      aim: 'no more',
    }
  } finally {
    await program.quit()
  }
}

/** Runs in the page, for five seconds. */
async function countPictures(keywords: readonly string[]): Promise<{ late: number; all: number }> {
  const end = performance.now() + 5000
  const gaps: number[] = []
  // Each frame asks for the next and notes its distance from the one before. The first frame after
  // the end is still noted, then the chain stops.
  const watch = (last: number) =>
    requestAnimationFrame((now) => {
      gaps.push(now - last)
      if (now < end) watch(now)
    })
  watch(performance.now())
  while (performance.now() < end) {
    // Without keywords the loop below has nothing to await. This pause gives the page its turn;
    // otherwise the loop would block it for the full five seconds and no picture could appear.
    if (keywords.length === 0) await new Promise((resolve) => setTimeout(resolve, 100))
    // Both kinds of search run at once for a keyword, and the next keyword waits for both.
    for (const keyword of keywords)
      await Promise.all([church.searchSongs(keyword), church.hybridSearchSongs(keyword)])
  }
  // At 60 pictures a second they come 16.7 ms apart. One left out makes a gap of 33.3 ms, which
  // still passes; two left out make 50 ms, which counts as late.
  return { late: gaps.filter((gap) => gap > 34).length, all: gaps.length }
}

/**
 * Takes tasks with and without a promise: awaiting a plain value, as from the SQLite scan, costs
 * next to nothing.
 */
async function time(task: () => unknown): Promise<number> {
  const start = performance.now()
  await task()
  return performance.now() - start
}

const WORDS =
  '恩典 慈爱 光照 黑夜 早晨 星光 大地 海洋 歌唱 赞美 你的爱 道路 平安 喜乐 羔羊 宝座 永远 应许 活水 高山'.split(
    ' ',
  )
const pick = () => WORDS[Math.floor(Math.random() * WORDS.length)]
const line = () => `${pick()}${pick()} ${pick()}${pick()}`
const randomVector = () => Array.from({ length: DIMENSIONS }, () => Math.random() - 0.5)

/** The same songs into our own databases and into a plain one. */
function writeCatalogue(plain: Database.Database): void {
  ensureSongsDb()
  ensureEmbeddingsDb(DIMENSIONS)
  const songs = openDb(getSongsDbPath(), false)
  const vectors = openDb(getEmbeddingsDbPath(), false, true)
  plain.exec('CREATE TABLE hymns (id INTEGER PRIMARY KEY, title TEXT, lyrics TEXT, artist_name TEXT)')
  const insert = 'INSERT INTO hymns (id, title, lyrics, artist_name) VALUES (?, ?, ?, ?)'
  const statements = [songs.prepare(insert), plain.prepare(insert)]
  // A table's name can't be bound as a parameter, so each type has its own statement, in the order
  // of VEC_TYPES. The loop below relies on that order when it picks one by index.
  const insertVector = VEC_TYPES.map((type) =>
    vectors.prepare(`INSERT INTO vec_${type} (embedding) VALUES (?)`),
  )
  const map = vectors.prepare('INSERT INTO embedding_map VALUES (?, ?, ?)')

  // One transaction for each database. Otherwise every insert would be committed by itself, which
  // takes far longer with so many rows.
  for (const db of [songs, plain, vectors]) db.exec('BEGIN')
  for (let id = 1; id <= SONGS; id += 1) {
    const lyrics = Array.from({ length: 24 }, line).join('\n')
    // The same values go into both databases, or the two keyword searches couldn't be compared.
    // The id makes each title unique, and the remainder spreads the songs over 300 artists.
    for (const statement of statements) statement.run(id, `${line()} ${id}`, lyrics, `作者 ${id % 300}`)
    for (const [index, type] of VEC_TYPES.entries()) {
      const vector = Buffer.from(new Float32Array(randomVector()).buffer)
      // The vector is inserted first, as its row id is needed here: the map leads from that row
      // back to the song and the type.
      map.run(id, type, insertVector[index].run(vector).lastInsertRowid)
    }
  }
  for (const db of [songs, plain, vectors]) db.exec('COMMIT')
  setMetadata(getSongsDbPath(), 'last_sync_at', new Date().toISOString())
  // Puts the cursor on the last song at version 1; the songs that benchStoring adds carry version
  // 2.
  setCursor(getEmbeddingsDbPath(), 'embeddings_version', 'embeddings_cursor_id', { version: 1, id: SONGS })
}
