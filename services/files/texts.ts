import { setImmediate } from 'node:timers/promises'
import type { PlatformDatabase } from '../database'
import { isDiskFull } from '../http'

// Long texts are kept in pieces. Whoever fetches one gets them from the disk as they read, and holds nothing in the memory
// meanwhile, however slowly that goes.

/** The texts of a version, under the names of their columns. Short ones stand there. */
type Field = 'content' | 'meta'

/** Bytes. */
const PIECE = 64 * 1024
/** Letters that are written at one go, and keep nobody waiting. */
const AT_ONCE = 1024 ** 2
const LONGEST_TURN_MS = 20

export const textsSchema = `
  CREATE TABLE IF NOT EXISTS version_texts (
    version_id TEXT NOT NULL REFERENCES file_versions (id) ON DELETE CASCADE,
    field TEXT NOT NULL,
    place INTEGER NOT NULL,
    piece BLOB NOT NULL,
    UNIQUE (version_id, field, place)
  );
`

const isShort = (text: string) => Buffer.byteLength(text) <= PIECE

/** What stands in the column of a version. */
export const inColumn = (text: string | undefined): string | null => (text && isShort(text) ? text : null)

/** Keeps what the column has no room for. */
export function keepText(database: PlatformDatabase, versionId: string, field: Field, text?: string): void {
  if (text && !isShort(text)) keepPieces(database, versionId, field, Buffer.from(text))
}

/** Answers the place behind the last one. */
function keepPieces(
  database: PlatformDatabase,
  versionId: string,
  field: Field,
  bytes: Buffer,
  firstPlace = 0,
): number {
  const keep = database.prepare(
    'INSERT INTO version_texts (version_id, field, place, piece) VALUES (?, ?, ?, ?)',
  )
  let place = firstPlace
  for (let at = 0; at < bytes.length; at += PIECE) {
    keep.run(versionId, field, place++, bytes.subarray(at, at + PIECE))
  }
  return place
}

export function* inParts(text: string): Generator<string> {
  for (let at = 0; at < text.length; at += AT_ONCE) yield text.slice(at, at + AT_ONCE)
}

/** Keeps a text of any length that comes piece by piece. Others have their turn in between. */
export async function writeText(
  database: PlatformDatabase,
  versionId: string,
  field: Field,
  pieces: Iterable<string>,
): Promise<void> {
  let place = 0
  let waiting = ''
  let turnEnds = performance.now() + LONGEST_TURN_MS
  const write = () => {
    // Half of a sign that takes two letters waits for the other one.
    const half = /[\uD800-\uDBFF]$/.exec(waiting)?.[0] ?? ''
    const whole = waiting.slice(0, waiting.length - half.length)
    place = keepPieces(database, versionId, field, Buffer.from(whole), place)
    waiting = half
  }
  for (const piece of pieces) {
    waiting += piece
    // Making a piece may take longer than writing it.
    if (waiting.length < AT_ONCE && performance.now() < turnEnds) continue
    database.transaction(write)()
    await setImmediate()
    turnEnds = performance.now() + LONGEST_TURN_MS
  }
  database.transaction(write)()
}

/** Gives the texts of one version to another that has none. */
export const handOverTexts = (database: PlatformDatabase, from: string, to: string) =>
  database.prepare('UPDATE version_texts SET version_id = ? WHERE version_id = ?').run(to, from)

/** A text piece by piece, each read when it is wanted. A version that is deleted meanwhile ends in a failure. */
export function* readText(database: PlatformDatabase, versionId: string, field: Field): Generator<string> {
  partText(database, versionId, field)
  const whole = database
    .prepare<[string], string | null>(`SELECT ${field} FROM file_versions WHERE id = ?`)
    .pluck()
    .get(versionId)
  if (whole) return yield whole
  const count = database
    .prepare<[string, Field], number>('SELECT count(*) FROM version_texts WHERE version_id = ? AND field = ?')
    .pluck()
    .get(versionId, field)
  const read = database
    .prepare<[string, Field, number], Buffer>(
      'SELECT piece FROM version_texts WHERE version_id = ? AND field = ? AND place = ?',
    )
    .pluck()
  // A letter may lie on the border of two pieces.
  const decoder = new TextDecoder()
  for (let place = 0; place < (count ?? 0); place++) {
    const piece = read.get(versionId, field, place)
    if (!piece) throw new Error('The version was deleted while it was read')
    yield decoder.decode(piece, { stream: true })
  }
}

/** As it is sent: a version without such a text says so. */
export function* sendText(...text: Parameters<typeof readText>): Generator<string> {
  let isThere = false
  for (const piece of readText(...text)) {
    isThere = true
    yield piece
  }
  if (!isThere) yield 'null'
}

/** Earlier versions of the platform have kept each text whole. On a full disk it stays so. */
function partText(database: PlatformDatabase, versionId: string, field: Field): void {
  const find = database
    .prepare<[string], string>(
      `SELECT ${field} FROM file_versions WHERE id = ? AND octet_length(${field}) > ${PIECE}`,
    )
    .pluck()
  const text = find.get(versionId)
  if (!text) return
  try {
    database.transaction(() => {
      keepText(database, versionId, field, text)
      database.prepare(`UPDATE file_versions SET ${field} = NULL WHERE id = ?`).run(versionId)
    })()
  } catch (error) {
    if (!isDiskFull(error)) throw error
  }
}
