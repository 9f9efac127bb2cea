/*
 * Reports what the databases of songs and of vectors hold, and empties them. The status is put
 * together from the cursors, counts and file sizes of both, and a failure turns into an empty
 * status. A reset runs as an exclusive sync and deletes the files; where a file is held open, its
 * tables are emptied in place instead.
 */
import { existsSync, statSync } from 'node:fs'
import type { SongSyncStatus } from '../../bridge/records'
import { closeDb, openDb } from '../db/gateway'
import {
  deleteDbFiles,
  ensureEmbeddingsDb,
  ensureSongsDb,
  getCursor,
  getEmbeddingsDbPath,
  getMetadata,
  getSongCount,
  getSongMode,
  getSongsDbPath,
  isRetryableDeleteError,
  openEmbeddingsDb,
  VEC_TYPES,
} from './song-db'
import { getCurrentSyncTarget, runExclusiveSync } from './song-sync'

/**
 * The same object is handed out after every failure, so a caller must not change it.
 */
const NOTHING: SongSyncStatus = {
  mode: 'offline',
  songVersion: 0,
  songCursorId: 0,
  embeddingVersion: 0,
  embeddingCursorId: 0,
  embeddingModel: '',
  totalSongs: 0,
  totalEmbeddings: 0,
  songsDbSizeBytes: 0,
  embeddingsDbSizeBytes: 0,
  totalDbSizeBytes: 0,
  lastSyncAt: null,
  syncing: false,
  syncingTarget: null,
}

/** What the two databases hold. Never fails: what can't be read counts as not there. */
export function getSyncStatus(): SongSyncStatus {
  try {
    // Comes first, so that there is a songs database to read from. The vectors may be missing:
    // without their file the cursor is simply 0 and 0.
    ensureSongsDb()
    const [songsPath, embeddingsPath] = [getSongsDbPath(), getEmbeddingsDbPath()]
    const songs = getCursor(songsPath, 'songs_version', 'songs_cursor_id')
    const hasVectorFile = existsSync(embeddingsPath)
    const vectors = hasVectorFile
      ? getCursor(embeddingsPath, 'embeddings_version', 'embeddings_cursor_id')
      : { version: 0, id: 0 }
    const [songsSize, embeddingsSize] = [getFileSizeBytes(songsPath), getFileSizeBytes(embeddingsPath)]
    // Asked once, so that `syncing` and `syncingTarget` can't contradict each other.
    const syncingTarget = getCurrentSyncTarget()
    return {
      mode: getSongMode(),
      songVersion: songs.version,
      songCursorId: songs.id,
      embeddingVersion: vectors.version,
      embeddingCursorId: vectors.id,
      embeddingModel: getMetadata(embeddingsPath, 'embedding_model') ?? '',
      totalSongs: getSongCount(),
      totalEmbeddings: countSongsWithVectors(),
      songsDbSizeBytes: songsSize,
      embeddingsDbSizeBytes: embeddingsSize,
      totalDbSizeBytes: songsSize + embeddingsSize,
      lastSyncAt: getMetadata(songsPath, 'last_sync_at'),
      syncing: syncingTarget !== null,
      syncingTarget,
    }
  } catch (error) {
    console.error('[SongSync] The status of the song data cannot be read:', error)
    return NOTHING
  }
}

/** Forgets all songs and vectors; the next sync begins at the beginning. */
export async function resetSongSyncData(): Promise<void> {
  if (getCurrentSyncTarget()) throw new Error('[SongSync] Cannot reset sync data while sync is in progress')
  // Held for as long as it takes: a sync would write into a file that is about to go.
  await runExclusiveSync('songs', async () => {
    // An error that isn't about a held file ends the reset here, before the vectors are touched.
    await deleteOrEmpty(getSongsDbPath(), 'songs', resetSongsDbInPlace)
    await deleteOrEmpty(getEmbeddingsDbPath(), 'embeddings', resetEmbeddingsDbInPlace)
  })
}

/** Some systems don't delete a file that anybody has open, a virus scanner for example. */
async function deleteOrEmpty(dbPath: string, name: string, resetInPlace: () => void): Promise<void> {
  try {
    await deleteDbFiles(dbPath)
  } catch (error) {
    if (!isRetryableDeleteError(error)) throw error
    console.warn(`[SongSync] Failed to delete ${name} db on Windows, fallback to in-place reset:`, error)
    resetInPlace()
  }
}

/**
 * The metadata goes with the songs: a cursor left behind would let the next sync pass over what
 * was deleted.
 */
export function resetSongsDbInPlace(): void {
  empty(getSongsDbPath(), ensureSongsDb, ['hymns', 'sync_metadata'])
}

export function resetEmbeddingsDbInPlace(): void {
  const vectorTables = VEC_TYPES.map((type) => `vec_${type}`)
  empty(getEmbeddingsDbPath(), ensureEmbeddingsDb, ['embedding_map', 'sync_metadata', ...vectorTables])
}

/**
 * `ensure` runs before the deletions because they fail on a missing table. Table names can't be
 * bound as parameters and go into the SQL as they are, so they have to come from fixed lists like
 * the two above.
 */
function empty(dbPath: string, ensure: () => void, tables: readonly string[]): void {
  closeDb(dbPath)
  ensure()
  const db = openDb(dbPath, false, true)
  for (const table of tables) db.exec(`DELETE FROM ${table}`)
  closeDb(dbPath)
  ensure()
}

/**
 * A song with several rows in the map counts once. A failure gives 0 here, so that the rest of the
 * status is still reported.
 */
function countSongsWithVectors(): number {
  try {
    const count = openEmbeddingsDb()?.prepare<[], number>('SELECT COUNT(DISTINCT hymn_id) FROM embedding_map')
    return count?.pluck().get() ?? 0
  } catch {
    return 0
  }
}

/** What was written last may still lie in the log beside it. */
const getFileSizeBytes = (path: string) =>
  [path, `${path}-wal`].reduce(
    (size, file) => size + (statSync(file, { throwIfNoEntry: false })?.size ?? 0),
    0,
  )
