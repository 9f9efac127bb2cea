import { renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3-multiple-ciphers'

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

/** A damaged database is kept aside and a new one begun: without any, nobody could sign in ever again. */
export function openDatabase(
  folder: string,
  schemas: readonly string[],
  added: readonly AddedColumn[] = [],
): PlatformDatabase {
  const path = join(folder, 'platform.db')
  try {
    return prepare(path, schemas, added)
  } catch (error) {
    if (!['SQLITE_NOTADB', 'SQLITE_CORRUPT'].includes((error as { code?: string }).code ?? '')) throw error
    const keptAs = `${path}.damaged`
    console.error(`[cloud] the database is damaged; it is kept as ${keptAs}`)
    renameSync(path, keptAs)
    for (const ending of ['-wal', '-shm']) rmSync(path + ending, { force: true })
    return prepare(path, schemas, added)
  }
}

function prepare(path: string, schemas: readonly string[], added: readonly AddedColumn[]): PlatformDatabase {
  const database = new Database(path)
  try {
    database.pragma('journal_mode = WAL')
    database.pragma('synchronous = NORMAL')
    database.pragma('foreign_keys = ON')
    database.exec('CREATE TABLE IF NOT EXISTS settings (name TEXT PRIMARY KEY, value TEXT NOT NULL)')
    for (const schema of schemas) database.exec(schema)
    for (const column of added) addColumn(database, column)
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
