import { join } from 'node:path'
import Database from 'better-sqlite3-multiple-ciphers'

export type PlatformDatabase = Database.Database

export function openDatabase(folder: string, schemas: readonly string[]): PlatformDatabase {
  const database = new Database(join(folder, 'platform.db'))
  database.pragma('journal_mode = WAL')
  database.pragma('synchronous = NORMAL')
  database.pragma('foreign_keys = ON')
  database.exec('CREATE TABLE IF NOT EXISTS settings (name TEXT PRIMARY KEY, value TEXT NOT NULL)')
  for (const schema of schemas) database.exec(schema)
  return database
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
