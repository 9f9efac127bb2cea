import Database from 'better-sqlite3-multiple-ciphers'
import { getLoadablePath } from 'sqlite-vec'
import { getResourceDbKey } from './cipher-key'
import { isDatabaseDebug, logDatabase, logStatements } from './debug-log'

interface CachedDb {
  readonly db: Database.Database
  vecLoaded: boolean
}

const MAX_CACHED_DBS = 8

/** The open connections of this thread, the one unused for longest first. Each worker thread has its own. */
const dbCache = new Map<string, CachedDb>()

/**
 * The connection for a file and mode, opened when needed. Ask again for every operation and never keep it over
 * a wait: when a ninth file is opened, the connection unused for longest is closed and throws from then on.
 */
export function openDb(dbPath: string, readonly = true, enableVec = false): Database.Database {
  const key = getCacheKey(dbPath, readonly)
  let cached = dbCache.get(key)
  logDatabase(
    'PATH',
    dbPath,
    `(${readonly ? 'readonly' : 'readwrite'}, ${cached ? 'cached' : 'new connection'})`,
  )

  if (cached) {
    if (enableVec && !cached.vecLoaded) {
      cached.db.loadExtension(getLoadablePath())
      cached.vecLoaded = true
    }
    dbCache.delete(key)
  } else {
    if (dbCache.size >= MAX_CACHED_DBS) closeEntry(dbCache.keys().next().value)
    cached = { db: connect(dbPath, readonly, enableVec), vecLoaded: enableVec }
  }
  dbCache.set(key, cached)
  return isDatabaseDebug ? logStatements(cached.db) : cached.db
}

/** Needed before a database file is deleted, replaced or reset. */
export function closeDb(dbPath: string): void {
  closeEntry(getCacheKey(dbPath, true))
  closeEntry(getCacheKey(dbPath, false))
}

export function closeAllDbs(): void {
  for (const { db } of dbCache.values()) {
    try {
      if (!db.readonly) db.pragma('wal_checkpoint(TRUNCATE)')
    } catch {
      // The log is taken in at the next opening instead.
    }
    db.close()
  }
  dbCache.clear()
}

function getCacheKey(dbPath: string, readonly: boolean): string {
  return `${dbPath}::${readonly ? 'ro' : 'rw'}`
}

function closeEntry(key: string | undefined): void {
  if (key === undefined) return
  dbCache.get(key)?.db.close()
  dbCache.delete(key)
}

function connect(dbPath: string, readonly: boolean, enableVec: boolean): Database.Database {
  const db = new Database(dbPath, { readonly })
  try {
    db.pragma(`key='${getResourceDbKey()}'`)
    if (enableVec) db.loadExtension(getLoadablePath())
    return db
  } catch (error) {
    db.close()
    throw error
  }
}
