import type { Database } from 'better-sqlite3-multiple-ciphers'
import { damagedAnswer, type Question, send } from '../../bridge/platform/ask'
import type { CataloguePage, SongRow, SongVector, SongVectors } from '../../bridge/platform/songs'
import type { SongSyncTarget } from '../../bridge/records'
import { KnownFailure } from '../../bridge/say'
import { openDb } from '../db/gateway'
import { type SyncCursor, setCursor, VEC_TYPES } from './song-db'

/** A page of the catalogue that is to be fetched, and where it goes. */
export interface WantedPage {
  readonly entity: SongSyncTarget
  readonly request: Question
  /** behind which the page was asked for */
  readonly after: SyncCursor
  readonly dbPath: string
}

export interface StoredPage {
  readonly count: number
  /** null behind the last page */
  readonly next: SyncCursor | null
}

/** Each row is a song or its vectors, as the wanted entity says. */
type Page = CataloguePage<SongRow & SongVectors>

const SONG_COLUMNS = [
  'id',
  'source_id',
  'title',
  'title_alt',
  'lyrics',
  'lyrics_excerpt',
  'lyrics_expanded',
  'artist_name',
  'composer_name',
  'language',
  'source_book',
  'song_number',
  'hymnal_refs',
  'source',
  'keywords',
  'version',
  'updated_at',
] as const satisfies readonly (keyof SongRow)[]

/** The page is checked whole before anything of it is written, and its cursor is written with it. */
export async function takePage({ entity, request, after, dbPath }: WantedPage): Promise<StoredPage> {
  const { data, pagination } = (await send<Partial<Page>>(request)) ?? {}
  if (!Array.isArray(data) || !pagination) throw new KnownFailure(damagedAnswer(request))
  const idOf = entity === 'songs' ? 'id' : 'song_id'
  assertSafeCursorPagination(data, pagination, (row) => row[idOf], entity)
  if (data.length === 0) return { count: 0, next: null }

  const next = { version: pagination.next_version, id: pagination.next_id }
  // A service that gives the same page again and again would never let the sync end.
  if (next.version < after.version || (next.version === after.version && next.id <= after.id))
    throw new Error(
      `[SongSync] Invalid ${entity} pagination from server: (${next.version}, ${next.id}) does not lie after (${after.version}, ${after.id}).`,
    )
  const db = openDb(dbPath, false, entity === 'embeddings')
  db.transaction(() => {
    if (entity === 'songs') storeSongs(db, data)
    else storeVectors(db, data)
    setCursor(dbPath, `${entity}_version`, `${entity}_cursor_id`, next)
  })()
  return { count: data.length, next: pagination.has_more ? next : null }
}

/** A cursor that isn't the page's last row would leave songs out, unnoticed and for good. */
function assertSafeCursorPagination<Row extends { readonly version?: unknown }>(
  rows: readonly Row[],
  { has_more, next_version, next_id }: Page['pagination'],
  getId: (row: Row) => unknown,
  entityName: string,
): void {
  const last = rows.at(-1)
  if (!last) {
    if (!has_more) return
    throw new Error(`[SongSync] Invalid ${entityName} pagination from server: has_more=true with empty page.`)
  }
  if (next_version === last.version && next_id === getId(last)) return
  throw new Error(
    `[SongSync] Invalid ${entityName} pagination from server: ` +
      `expected cursor (${last.version}, ${getId(last)}), but received (${next_version}, ${next_id}).`,
  )
}

function storeSongs(db: Database, rows: readonly SongRow[]): void {
  const insert = db.prepare(
    `INSERT OR REPLACE INTO hymns (${SONG_COLUMNS.join(', ')})
     VALUES (${SONG_COLUMNS.map(() => '?').join(', ')})`,
  )
  for (const row of rows) {
    insert.run(SONG_COLUMNS.map((column) => row[column] ?? (column === 'version' ? 0 : null)))
  }
}

/** A song's new vectors take the place of all its old ones. */
function storeVectors(db: Database, rows: readonly SongVectors[]): void {
  const statements = VEC_TYPES.map((type) => ({
    type,
    insert: db.prepare(`INSERT INTO vec_${type} (embedding) VALUES (?)`),
    remove: db.prepare(
      `DELETE FROM vec_${type} WHERE rowid =
         (SELECT vec_rowid FROM embedding_map WHERE hymn_id = ? AND vec_type = '${type}')`,
    ),
  }))
  const forget = db.prepare('DELETE FROM embedding_map WHERE hymn_id = ?')
  const remember = db.prepare('INSERT INTO embedding_map (hymn_id, vec_type, vec_rowid) VALUES (?, ?, ?)')
  for (const row of rows) {
    for (const { remove } of statements) remove.run(row.song_id)
    forget.run(row.song_id)
    for (const { type, insert } of statements) {
      const vector = vecToBuffer(row[`${type}_vector`])
      if (vector) remember.run(row.song_id, type, insert.run(vector).lastInsertRowid)
    }
  }
}

/** 32-bit floats, as the vector extension reads them; null for a song without such a vector. */
function vecToBuffer(vector: SongVector): Buffer | null {
  const numbers: readonly number[] = typeof vector === 'string' ? JSON.parse(vector) : (vector ?? [])
  return numbers.length > 0 ? Buffer.from(new Float32Array(numbers).buffer) : null
}
