import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import type { Database } from 'better-sqlite3-multiple-ciphers'
import type { MetadataSource, ResourceType } from '../../bridge/records'
import { closeDb, openDb } from '../db/gateway'
import { getResourcePath } from '../own-folders'
import { rescueRows } from './rescue-library'
import { getUserResourceDbPath, getUserResourcePath } from './resource-paths'

/** A background that the user has imported. Lists and records are stored as JSON. */
export interface ResourceRow {
  readonly id: string
  readonly package_id: string
  readonly filename: string
  readonly type: ResourceType
  readonly local_path: string
  readonly thumbnail_path: string | null
  readonly mime_type: string | null
  readonly size: number | null
  readonly checksum: string | null
  readonly width: number | null
  readonly height: number | null
  /** seconds */
  readonly duration: number | null
  readonly created_at: number
  readonly updated_at: number
  readonly metadata_source: MetadataSource | null
  readonly name_zh: string | null
  readonly name_en: string | null
  readonly keywords_zh: string | null
  readonly keywords_en: string | null
  readonly text_colors: string | null
  readonly overlay_config: string | null
  readonly content_area: string | null
  readonly overall_score: number | null
  readonly usage_notes: string | null
  readonly season: string | null
  readonly purpose: string | null
  readonly tags: string | null
  readonly recommended_glass: string | null
  readonly recommended_text_style: string | null
}

export const readUserDb = () => openDb(getUserResourceDbPath())
export const writeUserDb = () => openDb(getUserResourceDbPath(), false)

/** Call this first in every operation on the library's tables: it makes and upgrades what isn't there yet. */
export function ensureUserResourceDb(): void {
  for (const type of ['image', 'video']) mkdirSync(join(getUserResourcePath(), type), { recursive: true })
  const damaged = setAsideWhenDamaged()
  const db = writeUserDb()
  const script = join(getResourcePath(), 'init-user-resources-db.sql')
  if (!hasTable(db, 'resources') && existsSync(script)) executeScript(db, script)
  runMigrations(getUserResourceDbPath())
  if (damaged) rescueRows(damaged, writeUserDb())
}

/** A library that can't be read would refuse backgrounds from then on; a new one takes them again. Answers the old one. */
function setAsideWhenDamaged(): string | undefined {
  if (isSound(writeUserDb())) return undefined
  const path = getUserResourceDbPath()
  closeDb(path)
  const keptAs = `${path}.damaged`
  console.error(`[resources] the background library is damaged; it is kept as ${keptAs}`)
  renameSync(path, keptAs)
  for (const ending of ['-wal', '-shm']) rmSync(path + ending, { force: true })
  return keptAs
}

/** Looked through to the last page once for each connection. */
const lookedThrough = new WeakSet<Database>()

function isSound(db: Database): boolean {
  try {
    // Later only its beginning, which fails when the whole file is damaged or another one.
    hasTable(db, 'resources')
    if (lookedThrough.has(db)) return true
    const isWhole = db.pragma('integrity_check(1)', { simple: true }) === 'ok'
    if (isWhole) lookedThrough.add(db)
    return isWhole
  } catch (error) {
    if (/^SQLITE_(NOTADB|CORRUPT)/.test((error as { code?: string }).code ?? '')) return false
    throw error
  }
}

/** Runs the upgrade scripts that are newer than the database. Each records its own number in `db_version`. */
export function runMigrations(dbPath: string): void {
  const folder = join(getResourcePath(), 'migrations')
  if (!existsSync(folder)) return
  const db = openDb(dbPath, false)
  if (!hasTable(db, 'db_version')) return
  const version = Number(db.prepare('SELECT max(version) FROM db_version').pluck().get()) || 1
  for (const name of readdirSync(folder).sort()) {
    const number = /^v(\d{3})-.*\.sql$/.exec(name)?.[1]
    if (Number(number) > version) executeScript(db, join(folder, name))
  }
}

export function loadFavoriteIds(): Set<string> {
  ensureUserResourceDb()
  const db = readUserDb()
  if (!hasTable(db, 'favorites')) return new Set()
  return new Set(db.prepare<[], string>('SELECT resource_id FROM favorites').pluck().all())
}

export function hasTable(db: Database, name: string): boolean {
  return db.prepare(`SELECT 1 FROM sqlite_master WHERE type = 'table' AND name = ?`).get(name) !== undefined
}

/** All of it or nothing: a half-run script would fail on its own first statement ever after. */
function executeScript(db: Database, path: string): void {
  const script = readFileSync(path, 'utf8')
  db.transaction(() => db.exec(script))()
}
