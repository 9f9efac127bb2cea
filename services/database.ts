import { statSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3-multiple-ciphers'
import { keepSums, type Sum } from './sums'

export type PlatformDatabase = Database.Database

/** A column that tables of an older version lack. */
export interface AddedColumn {
  readonly table: string
  readonly column: string
  readonly type: string
  /** gives it its value in the rows that are there */
  readonly fill?: string
  /** Rows are looked up by it. */
  readonly isSearched?: boolean
}

/** Whoever went on with an empty one in its place would lose all that it holds. */
export class DamagedDatabase extends Error {}

export const databaseOf = (folder: string) => join(folder, 'platform.db')

/** Whether a platform has been here. A first start that was cut off leaves an empty file. */
export const hasDatabase = (folder: string) =>
  (statSync(databaseOf(folder), { throwIfNoEntry: false })?.size ?? 0) > 0

/** What is done with a platform must not begin a new one: its disk may be missing, or somebody else's folder meant. */
export function requirePlatform(folder: string): void {
  if (!hasDatabase(folder))
    throw new Error(`there is no platform in ${folder}: PLATFORM_FOLDER has to say where it lies`)
}

export function openDatabase(
  folder: string,
  schemas: readonly string[],
  added: readonly AddedColumn[] = [],
  sums: readonly Sum[] = [],
): PlatformDatabase {
  const path = databaseOf(folder)
  return namingDamage(path, () => prepare(path, schemas, added, sums))
}

/** Reads every page: damage in the middle would otherwise show only to the person whose file it is. */
export function requireSound(database: PlatformDatabase): void {
  namingDamage(database.name, () => {
    const found = String(database.pragma('quick_check(1)', { simple: true }))
    if (found !== 'ok')
      throw new DamagedDatabase(`the database ${database.name} is damaged: ${found.split('\n').at(-1)}`)
  })
}

/** Tells damage from other failures, which may pass. */
export function namingDamage<T>(path: string, work: () => T): T {
  try {
    return work()
  } catch (error) {
    const { code, message } = error as { code?: string; message: string }
    if (!/^SQLITE_(NOTADB|CORRUPT)/.test(code ?? '')) throw error
    throw new DamagedDatabase(`the database ${path} is damaged: ${message}`, { cause: error })
  }
}

function prepare(
  path: string,
  schemas: readonly string[],
  added: readonly AddedColumn[],
  sums: readonly Sum[],
): PlatformDatabase {
  const database = new Database(path)
  try {
    database.pragma('journal_mode = WAL')
    // What was answered has to outlive a power cut.
    database.pragma('synchronous = FULL')
    database.pragma('foreign_keys = ON')
    database.exec('CREATE TABLE IF NOT EXISTS settings (name TEXT PRIMARY KEY, value TEXT NOT NULL)')
    for (const schema of schemas) database.exec(schema)
    for (const column of added) addColumn(database, column)
    keepSums(database, sums)
    return database
  } catch (error) {
    database.close()
    throw error
  }
}

function addColumn(database: PlatformDatabase, added: AddedColumn): void {
  const { table, column, type, fill, isSearched } = added
  const columns = database.prepare('SELECT name FROM pragma_table_info(?)').pluck().all(table)
  if (!columns.includes(column)) {
    database.transaction(() => {
      database.exec(`ALTER TABLE ${table} ADD COLUMN ${column} ${type}`)
      if (fill) database.exec(fill)
    })()
  }
  if (isSearched) database.exec(`CREATE INDEX IF NOT EXISTS ${table}_by_${column} ON ${table} (${column})`)
}

export function readSetting(database: PlatformDatabase, name: string): string | undefined {
  return database.prepare('SELECT value FROM settings WHERE name = ?').pluck().get(name) as string | undefined
}

export function writeSetting(database: PlatformDatabase, name: string, value: string): void {
  database
    .prepare(
      'INSERT INTO settings (name, value) VALUES (?, ?) ON CONFLICT (name) DO UPDATE SET value = excluded.value',
    )
    .run(name, value)
}
