import { damagedAnswer, type Question } from '../../bridge/platform/ask'
import { songs } from '../../bridge/platform/songs'
import type { SongSyncProgress, SongSyncTarget } from '../../bridge/records'
import { KnownFailure, type Said, say } from '../../bridge/say'
import { closeDb } from '../db/gateway'
import { logDetail } from '../log-detail'
import {
  checkDimensions,
  deleteDbFiles,
  discardDamagedSongData,
  ensureEmbeddingsDb,
  ensureSongsDb,
  getCursor,
  getEmbeddingsDbPath,
  getMetadata,
  getSongCount,
  getSongMode,
  getSongsDbPath,
  getTableDimensions,
  hasEmbeddings,
  isDamage,
  onSongsLost,
  type SyncCursor,
  setMetadata,
} from './song-db'
import { storingWorker } from './song-workers'
import { askWebService, isServedHere, needsSignIn, prepareRequest } from './web-service'

type ReportProgress = (progress: SongSyncProgress) => void

const SONGS_PER_PAGE = 500
const VECTORS_PER_PAGE = 100

const INITIAL_SYNC_DELAY_MS = 5000
const SYNC_INTERVAL_MS = 6 * 60 * 60 * 1000

let currentSyncTarget: SongSyncTarget | null = null
/** settles when the running sync has ended, well or not */
let currentSync: Promise<unknown> = Promise.resolve()
let syncTimers: readonly NodeJS.Timeout[] = []

export const getCurrentSyncTarget = () => currentSyncTarget

/** What is new in the catalogue since the last time, page by page; a run that breaks off loses no page. */
export async function syncSongs(onProgress?: ReportProgress): Promise<{ synced: number }> {
  ensureSongsDb()
  const dbPath = getSongsDbPath()
  const synced = await takePages({
    entity: 'songs',
    dbPath,
    start: getCursor(dbPath, 'songs_version', 'songs_cursor_id'),
    askFor: (cursor) => prepareRequest(songs.page, { ...behind(cursor), limit: SONGS_PER_PAGE }),
    report: (count) =>
      onProgress?.({ phase: 'songs', progress: -1, ...detail(say('songs-synced', { count })) }),
  })
  setMetadata(dbPath, 'last_sync_at', new Date().toISOString())
  logDetail(`[SongSync] Songs synced: ${synced} new/updated`)
  return { synced }
}

/** The vectors that find a song by its meaning. Those of another model are of no use and are replaced as a whole. */
export async function syncEmbeddings(
  onProgress?: ReportProgress,
): Promise<{ synced: number; fullResync: boolean }> {
  const dbPath = getEmbeddingsDbPath()
  const storedModel = getMetadata(dbPath, 'embedding_model') ?? ''
  const firstRow = { ...behind({ version: 0, id: 0 }), model: storedModel, limit: 1 }
  const { model_info } = await askWebService(songs.vectors, firstRow)
  if (!model_info) throw new KnownFailure(damagedAnswer({ serverName: 'Sync API', path: songs.vectors.path }))
  const { dimensions = 1024, current_model: model, requires_full_resync: fullResync } = model_info
  // Before anything is deleted for it.
  checkDimensions(dimensions)
  if (fullResync || getTableDimensions() !== dimensions) {
    logDetail(`[SongSync] Full embedding resync required (model: ${model}, dim: ${dimensions})`)
    await deleteDbFiles(dbPath)
  }
  ensureEmbeddingsDb(dimensions)
  setMetadata(dbPath, 'embedding_model', model)
  setMetadata(dbPath, 'embedding_dimensions', String(dimensions))

  const synced = await takePages({
    entity: 'embeddings',
    dbPath,
    start: getCursor(dbPath, 'embeddings_version', 'embeddings_cursor_id'),
    askFor: (cursor) => prepareRequest(songs.vectors, { ...behind(cursor), model, limit: VECTORS_PER_PAGE }),
    report: (count) =>
      onProgress?.({ phase: 'embeddings', progress: -1, ...detail(say('vectors-synced', { count })) }),
  })
  logDetail(`[SongSync] Embeddings synced: ${synced} new/updated`)
  return { synced, fullResync }
}

const detail = ({ message, said }: Said) => ({ detail: message, said })

const behind = ({ version, id }: SyncCursor) => ({ since_version: version, since_id: id })

interface Taking {
  readonly entity: SongSyncTarget
  readonly dbPath: string
  readonly start: SyncCursor
  readonly askFor: (cursor: SyncCursor) => Promise<Question>
  readonly report: (count: number) => void
}

/**
 * Takes page after page and answers how many rows came. They are megabytes that would hold up a key press, so a thread of
 * its own fetches, reads and stores them.
 */
async function takePages({ entity, dbPath, start, askFor, report }: Taking): Promise<number> {
  let count = 0
  try {
    for (let after: SyncCursor | null = start; after; ) {
      const [page] = await storingWorker.ask({ entity, request: await askFor(after), after, dbPath })
      after = page.next
      count += page.count
      if (page.count > 0) report(count)
    }
    return count
  } finally {
    // The next sync is hours away.
    storingWorker.dispose()
  }
}

/** One at a time: two would write over each other's place in the catalogue. */
export async function runExclusiveSync<T>(phase: SongSyncTarget, task: () => Promise<T>): Promise<T> {
  if (currentSyncTarget) {
    logDetail(`[SongSync] ${phase} sync requested while ${currentSyncTarget} sync is in progress, skipping`)
    const target = say(currentSyncTarget === 'songs' ? 'songs' : 'search-data')
    throw new KnownFailure(say('sync-runs', { target }))
  }
  currentSyncTarget = phase
  const sync = task()
  currentSync = sync.catch(() => {})
  try {
    return await sync
  } finally {
    currentSyncTarget = null
  }
}

export const syncSongCatalog = (onProgress?: ReportProgress) =>
  runExclusiveSync('songs', async () => {
    onProgress?.({ phase: 'songs', progress: 0, ...detail(say('song-sync-begins')) })
    await syncSongs(onProgress)
    onProgress?.({ phase: 'songs', progress: 100, ...detail(say('song-sync-done')) })
  })

export const syncEmbeddingsCatalog = (onProgress?: ReportProgress) =>
  runExclusiveSync('embeddings', async () => {
    onProgress?.({ phase: 'embeddings', progress: 0, ...detail(say('search-data-sync-begins')) })
    await syncEmbeddings(onProgress)
    onProgress?.({ phase: 'embeddings', progress: 100, ...detail(say('search-data-sync-done')) })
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
    if (currentSyncTarget !== 'songs') void currentSync.then(() => setImmediate(syncByItself, 'Repairing'))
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

function syncWhenDue(): void {
  if (shouldRunInitialSongSync()) syncByItself('Initial')
  else if (getSongMode() === 'offline' && !hasEmbeddings()) void takeSearchDataAlong()
}

/** The first sync of a program without a key fails as long as nobody is signed in. */
export function syncSongsAfterSignIn(): void {
  if (needsSignIn()) syncWhenDue()
}

/** Nobody waits for it, so its failure is only written down. */
function syncByItself(occasion: string): void {
  syncSongCatalog()
    .then(takeSearchDataAlong)
    .catch((error) => {
      console.error(`[SongSync] ${occasion} sync failed:`, error)
      // Once: on a failing disk the new file would be damaged, too.
      if (isDamage(error) && occasion !== 'Repairing') discardDamagedSongData()
    })
}

/**
 * What finds songs by their meaning. Beside our own catalogue it is small and lies on this computer; that of another
 * service is fetched when somebody asks for it.
 */
export async function takeSearchDataAlong(): Promise<void> {
  if (!isServedHere()) return
  await syncEmbeddingsCatalog().catch((error) => console.error('[SongSync] No search data:', error))
}

export function closeSongDbs(): void {
  for (const timer of syncTimers) clearTimeout(timer)
  closeDb(getSongsDbPath())
  closeDb(getEmbeddingsDbPath())
}
