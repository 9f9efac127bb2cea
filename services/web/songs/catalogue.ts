import { createHash } from 'node:crypto'
import type { Platform } from '../../platform'
import type { SongText } from './song-file'
import { readSongFolder } from './song-folder'

export const schema = `
  CREATE TABLE IF NOT EXISTS songs (
    id INTEGER PRIMARY KEY,
    source_id TEXT NOT NULL UNIQUE,
    fingerprint TEXT NOT NULL,
    version INTEGER NOT NULL,
    updated_at TEXT NOT NULL,
    song TEXT NOT NULL
  );
  CREATE INDEX IF NOT EXISTS songs_in_order ON songs (version, id);
`

export interface CatalogueSong extends SongText {
  readonly id: number
  readonly sourceId: string
  /** grows with every change of the catalogue, so that others can ask for what is new */
  readonly version: number
  readonly updatedAt: string
}

/**
 * Takes over what has changed in the song files since the last time. A song keeps its id as long as its file keeps
 * its name; among several folders the first one with a song wins.
 */
export function readCatalogue({ database, songFolders }: Platform): CatalogueSong[] {
  const songs = new Map<string, SongText>()
  for (const folder of songFolders) {
    const found = readSongFolder(folder)
    for (const problem of found.problems) console.warn(`[songs] ${folder}: ${problem}`)
    for (const [sourceId, song] of found.songs) if (!songs.has(sourceId)) songs.set(sourceId, song)
  }

  database.transaction(() => {
    const known = new Map(
      database.prepare<[], [string, string]>('SELECT source_id, fingerprint FROM songs').raw().all(),
    )
    const ids = new Set(database.prepare<[], number>('SELECT id FROM songs').pluck().all())
    const lastVersion = database.prepare<[], number>('SELECT MAX(version) FROM songs').pluck().get() ?? 0
    // By the clock, so that copies also hear of a catalogue that had to begin anew.
    const version = Math.max(lastVersion + 1, Date.now())
    const remove = database.prepare('DELETE FROM songs WHERE source_id = ?')
    const write = database.prepare(`
      INSERT INTO songs (id, source_id, fingerprint, version, updated_at, song) VALUES (?, ?, ?, ?, ?, ?)
      ON CONFLICT (source_id) DO UPDATE SET fingerprint = excluded.fingerprint, version = excluded.version,
        updated_at = excluded.updated_at, song = excluded.song`)
    const now = new Date().toISOString()

    for (const sourceId of known.keys()) if (!songs.has(sourceId)) remove.run(sourceId)
    for (const [sourceId, song] of songs) {
      const text = JSON.stringify(song)
      const fingerprint = createHash('sha256').update(text).digest('hex')
      if (known.get(sourceId) === fingerprint) continue
      write.run(known.has(sourceId) ? null : takeId(sourceId, ids), sourceId, fingerprint, version, now, text)
    }
  })()

  return database
    .prepare<[], { id: number; source_id: string; version: number; updated_at: string; song: string }>(
      'SELECT * FROM songs ORDER BY version, id',
    )
    .all()
    .map(({ id, source_id, version, updated_at, song }) => ({
      ...(JSON.parse(song) as SongText),
      id,
      sourceId: source_id,
      version,
      updatedAt: updated_at,
    }))
}

/**
 * A free number that follows from the file's name: a catalogue that had to begin anew gives its songs the old ones, and
 * no copy of it has a song twice. Short, since language models have to repeat it.
 */
function takeId(sourceId: string, taken: Set<number>): number {
  let id = createHash('sha256').update(sourceId).digest().readUIntBE(0, 3) + 1
  while (taken.has(id)) id += 1
  taken.add(id)
  return id
}
