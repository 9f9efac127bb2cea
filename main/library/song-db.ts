import { existsSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { Database } from 'better-sqlite3-multiple-ciphers'
import type { SongMode } from '../../bridge/records'
import { closeDb, openDb } from '../db/gateway'
import { getUserDataPath } from '../own-folders'
import { disposeSongWorkers } from './song-workers'

export const SONGS_DB_FILENAME = 'synced-songs.db'
export const EMBEDDINGS_DB_FILENAME = 'synced-embeddings.db'

/** What a song has vectors for, in the order in which they are stored and searched. */
export const VEC_TYPES = ['summary', 'scenario', 'colloquial', 'lyrics'] as const

const DEFAULT_DIMENSIONS = 1024
/** What the vector extension can hold. */
const MOST_DIMENSIONS = 8192

const DB_DELETE_RETRY_ATTEMPTS = 12
const DB_DELETE_RETRY_DELAY_MS = 120

const METADATA_TABLE = 'CREATE TABLE IF NOT EXISTS sync_metadata (key TEXT PRIMARY KEY, value TEXT)'

const SONGS_SCHEMA = `
  CREATE TABLE IF NOT EXISTS hymns (
    id INTEGER PRIMARY KEY,
    source_id TEXT,
    title TEXT NOT NULL,
    title_alt TEXT,
    lyrics TEXT,
    lyrics_excerpt TEXT,
    lyrics_expanded TEXT,
    artist_name TEXT,
    composer_name TEXT,
    language TEXT DEFAULT 'zh',
    source_book TEXT,
    song_number TEXT,
    hymnal_refs TEXT,
    source TEXT,
    keywords TEXT,
    version INTEGER NOT NULL DEFAULT 0,
    updated_at TEXT
  );
  CREATE INDEX IF NOT EXISTS idx_hymns_artist ON hymns (artist_name);
  CREATE INDEX IF NOT EXISTS idx_hymns_version ON hymns (version);
  CREATE INDEX IF NOT EXISTS idx_hymns_title ON hymns (title);
  CREATE INDEX IF NOT EXISTS idx_hymns_language ON hymns (language);
  ${METADATA_TABLE};
`

export const getSongsDbPath = () => join(getUserDataPath(), SONGS_DB_FILENAME)
export const getEmbeddingsDbPath = () => join(getUserDataPath(), EMBEDDINGS_DB_FILENAME)

export function ensureSongsDb(): void {
  replaceIfDamaged(getSongsDbPath(), () => {
    const db = openDb(getSongsDbPath(), false)
    // Searches read on while a sync writes.
    db.pragma('journal_mode = WAL')
    db.exec(SONGS_SCHEMA)
    if (!hasKeywords(db)) fetchKeywords(db)
  })
}

const hasKeywords = (db: Database) =>
  db.prepare("SELECT 1 FROM pragma_table_info('hymns') WHERE name = 'keywords'").get() !== undefined

/** A copy that an earlier version made has none: the next sync, which is due now, brings every song once more. */
const fetchKeywords = (db: Database) =>
  db.transaction(() => {
    db.exec(`
      ALTER TABLE hymns ADD COLUMN keywords TEXT;
      DELETE FROM sync_metadata WHERE key IN ('songs_version', 'songs_cursor_id', 'last_sync_at')`)
  })()

/** An existing file keeps its vector tables and with them their dimension. */
export function ensureEmbeddingsDb(dimensions = DEFAULT_DIMENSIONS): void {
  checkDimensions(dimensions)
  replaceIfDamaged(getEmbeddingsDbPath(), () => {
    const db = openDb(getEmbeddingsDbPath(), false, true)
    db.pragma('journal_mode = WAL')
    if (!hasTable(db, 'vec_summary')) {
      db.transaction(() => {
        for (const type of VEC_TYPES)
          db.exec(`CREATE VIRTUAL TABLE vec_${type} USING vec0(embedding float[${dimensions}])`)
        db.exec(`
          CREATE TABLE embedding_map (
            hymn_id INTEGER NOT NULL,
            vec_type TEXT NOT NULL,
            vec_rowid INTEGER NOT NULL,
            PRIMARY KEY (hymn_id, vec_type)
          );
          CREATE INDEX idx_embedding_map_rowid ON embedding_map (vec_type, vec_rowid);
        `)
      })()
    }
    db.exec(METADATA_TABLE)
  })
}

/** The number becomes part of a statement, which takes no parameter in its place. */
export function checkDimensions(dimensions: unknown): asserts dimensions is number {
  if (!Number.isInteger(dimensions) || Number(dimensions) < 1 || Number(dimensions) > MOST_DIMENSIONS)
    throw new Error(`[SongSync] Invalid vector dimension from server: ${dimensions}`)
}

/** The dimension of the vectors in the file; null when none can be read. */
export function getTableDimensions(): number | null {
  try {
    const table = openEmbeddingsDb()
      ?.prepare<[], string>("SELECT sql FROM sqlite_master WHERE name = 'vec_summary'")
      .pluck()
      .get()
    return Number(/float\[(\d+)\]/i.exec(table ?? '')?.[1]) || null
  } catch {
    return null
  }
}

let fetchSongsAnew = () => {}

/** What to do when the songs had to be thrown away. */
export function onSongsLost(fetchAnew: () => void): void {
  fetchSongsAnew = fetchAnew
}

/** Both files are copies: one that can't be read is thrown away, and a sync fills a new one. */
function replaceIfDamaged(dbPath: string, prepare: () => void): void {
  try {
    prepare()
  } catch (error) {
    if (!isDamage(error)) throw error
    discard(dbPath)
    prepare()
  }
}

function discard(dbPath: string): void {
  console.warn(`[SongSync] ${dbPath} is damaged and begins anew`)
  removeDbFiles(dbPath)
  if (dbPath === getSongsDbPath()) fetchSongsAnew()
}

/** For damage that shows only where a search reads. */
export function discardDamagedSongData(): void {
  for (const dbPath of [getSongsDbPath(), getEmbeddingsDbPath()]) {
    if (existsSync(dbPath) && !isSound(dbPath)) discard(dbPath)
  }
}

function isSound(dbPath: string): boolean {
  try {
    return openDb(dbPath, true, true).pragma('quick_check(1)', { simple: true }) === 'ok'
  } catch {
    return false
  }
}

/** Also for failures that a worker thread has reported in words. */
export function isDamage(error: unknown): boolean {
  const { code = '', message = '' } = (error ?? {}) as { code?: string; message?: string }
  return /^SQLITE_(NOTADB|CORRUPT)/.test(code) || /malformed|not a database/.test(message)
}

/** Takes a database away with its companions, once nobody reads it any more. */
function removeDbFiles(dbPath: string): void {
  disposeSongWorkers()
  closeDb(dbPath)
  for (const ending of ['', '-wal', '-shm']) rmSync(dbPath + ending, { force: true })
}

/** Patient: threads that read the file need a moment to let go of it, and virus scanners take theirs. */
export async function deleteDbFiles(dbPath: string, remove = removeDbFiles): Promise<void> {
  for (let attempt = 1; ; attempt += 1) {
    try {
      checkpointAndCloseDb(dbPath)
      return remove(dbPath)
    } catch (error) {
      if (!isRetryableDeleteError(error) || attempt === DB_DELETE_RETRY_ATTEMPTS) throw error
      await wait(DB_DELETE_RETRY_DELAY_MS * attempt)
    }
  }
}

export const isRetryableDeleteError = (error: unknown) =>
  ['EBUSY', 'EPERM'].includes((error as NodeJS.ErrnoException).code ?? '')

function checkpointAndCloseDb(dbPath: string): void {
  try {
    if (existsSync(dbPath)) openDb(dbPath, false).pragma('wal_checkpoint(TRUNCATE)')
  } catch {
    // What isn't taken in is deleted all the same.
  } finally {
    closeDb(dbPath)
  }
}

export const openSongsDb = () => (existsSync(getSongsDbPath()) ? openDb(getSongsDbPath()) : null)

export const openEmbeddingsDb = () =>
  existsSync(getEmbeddingsDbPath()) ? openDb(getEmbeddingsDbPath(), true, true) : null

export const getSongCount = () =>
  openSongsDb()?.prepare<[], number>('SELECT COUNT(*) FROM hymns').pluck().get() ?? 0

export function hasEmbeddings(): boolean {
  try {
    return openEmbeddingsDb()?.prepare('SELECT 1 FROM embedding_map LIMIT 1').get() !== undefined
  } catch {
    return false
  }
}

export function getMetadata(dbPath: string, key: string): string | null {
  try {
    if (!existsSync(dbPath)) return null
    const read = openDb(dbPath).prepare<[string], string>('SELECT value FROM sync_metadata WHERE key = ?')
    return read.pluck().get(key) ?? null
  } catch {
    return null
  }
}

export function setMetadata(dbPath: string, key: string, value: string): void {
  openDb(dbPath, false)
    .prepare('INSERT OR REPLACE INTO sync_metadata (key, value) VALUES (?, ?)')
    .run(key, value)
}

/** How far a sync has come: the last row that was taken over. */
export interface SyncCursor {
  readonly version: number
  readonly id: number
}

const START: SyncCursor = { version: 0, id: 0 }

/** A cursor that makes no sense is set back to the beginning; rows that come again replace themselves. */
export function getCursor(dbPath: string, versionKey: string, idKey: string): SyncCursor {
  const [version, id] = [getMetadata(dbPath, versionKey), getMetadata(dbPath, idKey)]
  const cursor = { version: Number.parseInt(version || '0', 10), id: Number.parseInt(id || '0', 10) }
  const fault =
    (version === null) !== (id === null)
      ? 'Inconsistent'
      : Number.isNaN(cursor.version) || Number.isNaN(cursor.id)
        ? 'Invalid'
        : null
  if (!fault) return cursor
  console.warn(
    `[SongSync] ${fault} sync cursor metadata detected, reset to 0: ${versionKey}=${version}, ${idKey}=${id}.`,
  )
  setCursor(dbPath, versionKey, idKey, START)
  return START
}

export function setCursor(dbPath: string, versionKey: string, idKey: string, cursor: SyncCursor): void {
  openDb(dbPath, false).transaction(() => {
    setMetadata(dbPath, versionKey, String(cursor.version))
    setMetadata(dbPath, idKey, String(cursor.id))
  })()
}

/** Where songs are searched: in the copy on this computer, until somebody chooses otherwise. */
export function getSongMode(): SongMode {
  try {
    ensureSongsDb()
    return getMetadata(getSongsDbPath(), 'mode') === 'online' ? 'online' : 'offline'
  } catch {
    return 'offline'
  }
}

export function setSongMode(mode: SongMode): void {
  ensureSongsDb()
  setMetadata(getSongsDbPath(), 'mode', mode)
}

const hasTable = (db: Database, name: string) =>
  db.prepare('SELECT 1 FROM sqlite_master WHERE name = ?').get(name) !== undefined
