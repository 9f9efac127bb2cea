import type { Database } from 'better-sqlite3-multiple-ciphers'

/** Which state of its file a connection's plain words were made from. */
const madeFrom = new WeakMap<Database, number>()

/** Makes the plain words beside an open database when there are none yet, or others have changed the file since. */
export function keepWords(db: Database, write: () => void): void {
  const state = db.pragma('data_version', { simple: true }) as number
  if (madeFrom.get(db) === state) return
  write()
  madeFrom.set(db, state)
}
