import type { Database } from 'better-sqlite3-multiple-ciphers'
import { closeDb, openDb } from '../db/gateway'

/** A new library has these of its own: how new its tables are, and that no catalogue has been fetched yet. */
const OWN_TABLES = ['db_version', 'sync_state']

type Row = Readonly<Record<string, unknown>>

/** Takes over into a new library what can still be read of a damaged one. */
export function rescueRows(damagedPath: string, library: Database): void {
  try {
    const damaged = openDb(damagedPath)
    const tables = damaged
      .prepare<[], { name: string; sql: string }>(
        `SELECT name, sql FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite_%'`,
      )
      .all()
      .filter(({ name }) => !OWN_TABLES.includes(name))
    library.transaction(() => {
      for (const { name, sql } of tables) {
        library.exec(sql.replace(/^CREATE TABLE (?!IF )/i, 'CREATE TABLE IF NOT EXISTS '))
        const columns = library.prepare<[string], string>('SELECT name FROM pragma_table_info(?)').pluck()
        copyRows(damaged, library, name, columns.all(name))
      }
    })()
  } catch (error) {
    console.error('[resources] nothing could be taken over from the damaged library:', error)
  } finally {
    closeDb(damagedPath)
  }
}

function copyRows(from: Database, to: Database, table: string, columns: readonly string[]): void {
  for (const row of readableRows(from, table)) {
    const names = Object.keys(row).filter((name) => columns.includes(name))
    const places = names.map((name) => `@${name}`)
    to.prepare(`INSERT OR REPLACE INTO "${table}" (${names}) VALUES (${places})`).run(row)
  }
}

/** Reading ends at a damaged place, so what lies behind it is read from the other end. */
function readableRows(db: Database, table: string): Row[] {
  const rows: Row[] = []
  for (const order of ['ASC', 'DESC']) {
    try {
      const all = db.prepare<[], Row>(`SELECT * FROM "${table}" ORDER BY rowid ${order}`)
      for (const row of all.iterate()) rows.push(row)
      return rows
    } catch {
      // What was read so far counts.
    }
  }
  return rows
}
