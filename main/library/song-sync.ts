import type { Database } from 'better-sqlite3-multiple-ciphers'
import type { SongSyncProgress, SongSyncTarget } from '../../bridge/records'
import { closeDb, openDb } from '../db/gateway'
import {
  checkDimensions,
  deleteDbFiles,
  ensureEmbeddingsDb,
  ensureSongsDb,
  getCursor,
  getEmbeddingsDbPath,
  getMetadata,
  getSongCount,
  getSongMode,
  getSongsDbPath,
  getTableDimensions,
  onSongsLost,
  type SyncCursor,
  setCursor,
  setMetadata,
  VEC_TYPES,
} from './song-db'
import { needsSignIn, syncFetch } from './web-service'

export type ReportProgress = (progress: SongSyncProgress) => void

interface Pagination {
  readonly has_more: boolean
  readonly next_version: number
  readonly next_id: number
}

interface Page<Row> {
  readonly data: readonly Row[]
  readonly pagination: Pagination
}

type SongRow = Readonly<Record<(typeof SONG_COLUMNS)[number], string | number | null | undefined>>

type Vector = readonly number[] | string | null | undefined

interface VectorRow extends Readonly<Record<`${(typeof VEC_TYPES)[number]}_vector`, Vector>> {
  readonly song_id: number
  readonly version: number
}

interface ModelInfo {
  readonly dimensions?: number
  readonly current_model: string
  readonly requires_full_resync: boolean
}

const SONGS_PER_PAGE = 500
const VECTORS_PER_PAGE = 100

const INITIAL_SYNC_DELAY_MS = 5000
const SYNC_INTERVAL_MS = 6 * 60 * 60 * 1000

const SONG_COLUMNS = [
  'id',
  'source_id',
  'title',
  'title_alt',
  'lyrics',
  'lyrics_excerpt',
  'lyrics_expanded',
  'artist_name',
  'composer_name',
  'language',
  'source_book',
  'song_number',
  'hymnal_refs',
  'source',
  'version',
  'updated_at',
] as const

let currentSyncTarget: SongSyncTarget | null = null
let syncTimers: readonly NodeJS.Timeout[] = []

export const getCurrentSyncTarget = () => currentSyncTarget

/** What is new in the catalogue since the last time, page by page; a run that breaks off loses no page. */
export async function syncSongs(onProgress?: ReportProgress): Promise<{ synced: number }> {
  ensureSongsDb()
  const dbPath = getSongsDbPath()
  const synced = await readPages<SongRow>({
    entity: 'songs',
    start: getCursor(dbPath, 'songs_version', 'songs_cursor_id'),
    fetchPage: ({ version, id }) =>
      syncFetch(`/sync/songs?since_version=${version}&since_id=${id}&limit=${SONGS_PER_PAGE}`),
    getId: ({ id }) => id,
    store(rows, cursor) {
      storeSongs(openDb(dbPath, false), rows)
      setCursor(dbPath, 'songs_version', 'songs_cursor_id', cursor)
    },
    report: (count) => onProgress?.({ phase: 'songs', progress: -1, detail: `已同步 ${count} 首歌曲` }),
  })
  setMetadata(dbPath, 'last_sync_at', new Date().toISOString())
  console.log(`[SongSync] Songs synced: ${synced} new/updated`)
  return { synced }
}

/** The vectors that find a song by its meaning. Those of another model are of no use and are replaced as a whole. */
export async function syncEmbeddings(
  onProgress?: ReportProgress,
): Promise<{ synced: number; fullResync: boolean }> {
  const dbPath = getEmbeddingsDbPath()
  const fetchPage = (cursor: SyncCursor, model: string, limit: number) =>
    syncFetch<Page<VectorRow> & { readonly model_info: ModelInfo }>(
      `/sync/embeddings?since_version=${cursor.version}&since_id=${cursor.id}` +
        `&model=${encodeURIComponent(model)}&limit=${limit}`,
    )

  const storedModel = getMetadata(dbPath, 'embedding_model') ?? ''
  const { model_info } = await fetchPage({ version: 0, id: 0 }, storedModel, 1)
  if (!model_info) throw new Error('Sync API /sync/embeddings: the answer is not the expected JSON')
  const { dimensions = 1024, current_model: model, requires_full_resync: fullResync } = model_info
  // Before anything is deleted for it.
  checkDimensions(dimensions)
  if (fullResync || getTableDimensions() !== dimensions) {
    console.log(`[SongSync] Full embedding resync required (model: ${model}, dim: ${dimensions})`)
    await deleteDbFiles(dbPath)
  }
  ensureEmbeddingsDb(dimensions)
  setMetadata(dbPath, 'embedding_model', model)
  setMetadata(dbPath, 'embedding_dimensions', String(dimensions))

  const synced = await readPages<VectorRow>({
    entity: 'embeddings',
    start: getCursor(dbPath, 'embeddings_version', 'embeddings_cursor_id'),
    fetchPage: (cursor) => fetchPage(cursor, model, VECTORS_PER_PAGE),
    getId: ({ song_id }) => song_id,
    store(rows, cursor) {
      storeVectors(openDb(dbPath, false, true), rows)
      setCursor(dbPath, 'embeddings_version', 'embeddings_cursor_id', cursor)
    },
    report: (count) => onProgress?.({ phase: 'embeddings', progress: -1, detail: `已同步 ${count} 首向量` }),
  })
  console.log(`[SongSync] Embeddings synced: ${synced} new/updated`)
  return { synced, fullResync }
}

interface Reading<Row> {
  readonly entity: 'songs' | 'embeddings'
  readonly start: SyncCursor
  readonly fetchPage: (cursor: SyncCursor) => Promise<Page<Row>>
  readonly getId: (row: Row) => unknown
  readonly store: (rows: readonly Row[], cursor: SyncCursor) => void
  readonly report: (count: number) => void
}

/** Answers how many rows came. Each page is checked whole before anything of it is written. */
async function readPages<Row extends { readonly version?: unknown }>({
  entity,
  start,
  fetchPage,
  getId,
  store,
  report,
}: Reading<Row>): Promise<number> {
  let cursor = start
  let count = 0
  for (;;) {
    const { data, pagination } = await fetchPage(cursor)
    if (!Array.isArray(data) || !pagination)
      throw new Error(`Sync API /sync/${entity}: the answer is not the expected JSON`)
    assertSafeCursorPagination(data, pagination, getId, entity)
    if (data.length === 0) return count
    const next = { version: pagination.next_version, id: pagination.next_id }
    // A service that gives the same page again and again would never let the sync end.
    if (next.version < cursor.version || (next.version === cursor.version && next.id <= cursor.id))
      throw new Error(
        `[SongSync] Invalid ${entity} pagination from server: (${next.version}, ${next.id}) does not lie after (${cursor.version}, ${cursor.id}).`,
      )
    store(data, next)
    cursor = next
    count += data.length
    report(count)
    if (!pagination.has_more) return count
  }
}

/** A cursor that isn't the page's last row would leave songs out, unnoticed and for good. */
export function assertSafeCursorPagination<Row extends { readonly version?: unknown }>(
  rows: readonly Row[],
  { has_more, next_version, next_id }: Pagination,
  getId: (row: Row) => unknown,
  entityName: string,
): void {
  const last = rows.at(-1)
  if (!last) {
    if (!has_more) return
    throw new Error(`[SongSync] Invalid ${entityName} pagination from server: has_more=true with empty page.`)
  }
  if (next_version === last.version && next_id === getId(last)) return
  throw new Error(
    `[SongSync] Invalid ${entityName} pagination from server: ` +
      `expected cursor (${last.version}, ${getId(last)}), but received (${next_version}, ${next_id}).`,
  )
}

function storeSongs(db: Database, rows: readonly SongRow[]): void {
  const insert = db.prepare(
    `INSERT OR REPLACE INTO hymns (${SONG_COLUMNS.join(', ')})
     VALUES (${SONG_COLUMNS.map(() => '?').join(', ')})`,
  )
  db.transaction(() => {
    for (const row of rows) {
      insert.run(SONG_COLUMNS.map((column) => row[column] ?? (column === 'version' ? 0 : null)))
    }
  })()
}

/** A song's new vectors take the place of all its old ones. */
function storeVectors(db: Database, rows: readonly VectorRow[]): void {
  const statements = VEC_TYPES.map((type) => ({
    type,
    insert: db.prepare(`INSERT INTO vec_${type} (embedding) VALUES (?)`),
    remove: db.prepare(
      `DELETE FROM vec_${type} WHERE rowid =
         (SELECT vec_rowid FROM embedding_map WHERE hymn_id = ? AND vec_type = '${type}')`,
    ),
  }))
  const forget = db.prepare('DELETE FROM embedding_map WHERE hymn_id = ?')
  const remember = db.prepare('INSERT INTO embedding_map (hymn_id, vec_type, vec_rowid) VALUES (?, ?, ?)')
  db.transaction(() => {
    for (const row of rows) {
      for (const { remove } of statements) remove.run(row.song_id)
      forget.run(row.song_id)
      for (const { type, insert } of statements) {
        const vector = vecToBuffer(row[`${type}_vector`])
        if (vector) remember.run(row.song_id, type, insert.run(vector).lastInsertRowid)
      }
    }
  })()
}

/** 32-bit floats, as the vector extension reads them; null for a song without such a vector. */
function vecToBuffer(vector: Vector): Buffer | null {
  const numbers: readonly number[] = typeof vector === 'string' ? JSON.parse(vector) : (vector ?? [])
  return numbers.length > 0 ? Buffer.from(new Float32Array(numbers).buffer) : null
}

/** One at a time: two would write over each other's place in the catalogue. */
export async function runExclusiveSync<T>(phase: SongSyncTarget, task: () => Promise<T>): Promise<T> {
  if (currentSyncTarget) {
    console.log(`[SongSync] ${phase} sync requested while ${currentSyncTarget} sync is in progress, skipping`)
    throw new Error(`当前正在同步${currentSyncTarget === 'songs' ? '歌曲' : '智能搜索数据'}，请稍后再试`)
  }
  currentSyncTarget = phase
  try {
    return await task()
  } finally {
    currentSyncTarget = null
  }
}

export const syncSongCatalog = (onProgress?: ReportProgress) =>
  runExclusiveSync('songs', async () => {
    onProgress?.({ phase: 'songs', progress: 0, detail: '开始同步歌曲曲库...' })
    await syncSongs(onProgress)
    onProgress?.({ phase: 'songs', progress: 100, detail: '歌曲曲库同步完成' })
  })

export const syncEmbeddingsCatalog = (onProgress?: ReportProgress) =>
  runExclusiveSync('embeddings', async () => {
    onProgress?.({ phase: 'embeddings', progress: 0, detail: '开始下载离线智能搜索数据...' })
    await syncEmbeddings(onProgress)
    onProgress?.({ phase: 'embeddings', progress: 100, detail: '离线智能搜索数据下载完成' })
  })

/** Whether the songs on this computer are missing or out of date. Who searches online needs none. */
export function shouldRunInitialSongSync(now = Date.now()): boolean {
  try {
    if (getSongMode() === 'online') return false
    const lastSync = Date.parse(getMetadata(getSongsDbPath(), 'last_sync_at') ?? '')
    return getSongCount() === 0 || Number.isNaN(lastSync) || now - lastSync >= SYNC_INTERVAL_MS
  } catch {
    return true
  }
}

/** Keeps the songs up to date by itself, beginning when the program's start is over. */
export function initSongSync(): void {
  onSongsLost(() => {
    // A sync that runs already fills the new file itself, or fails and is due again.
    if (currentSyncTarget !== 'songs') setImmediate(syncByItself, 'Repairing')
  })
  try {
    ensureSongsDb()
  } catch (error) {
    console.error('[SongSync] The song database cannot be opened:', error)
  }
  syncTimers = [
    setTimeout(syncWhenDue, INITIAL_SYNC_DELAY_MS),
    setInterval(syncByItself, SYNC_INTERVAL_MS, 'Periodic'),
  ]
  for (const timer of syncTimers) timer.unref()
}

const syncWhenDue = () => void (shouldRunInitialSongSync() && syncByItself('Initial'))

/** The first sync of a program without a key fails as long as nobody is signed in. */
export function syncSongsAfterSignIn(): void {
  if (needsSignIn()) syncWhenDue()
}

/** Nobody waits for it, so its failure is only written down. */
function syncByItself(occasion: string): void {
  syncSongCatalog().catch((error) => console.error(`[SongSync] ${occasion} sync failed:`, error))
}

export function closeSongDbs(): void {
  for (const timer of syncTimers) clearTimeout(timer)
  closeDb(getSongsDbPath())
  closeDb(getEmbeddingsDbPath())
}
