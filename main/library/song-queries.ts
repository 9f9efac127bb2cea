import type { Database } from 'better-sqlite3-multiple-ciphers'
import { toPlainPattern } from '../../bridge/plain-words'
import type { SongAuthor, SongInfo } from '../../bridge/records'
import {
  BY_KEYWORD,
  findByNearWords,
  SONG_PLACES,
  type SongWords,
  toPlaceParameters,
  toPlainParts,
  writeWordIndex,
} from '../../services/web/songs/word-index'
import { openDb } from '../db/gateway'
import { keepWords } from './kept-words'

/**
 * In KiB; only what is read takes room. All vectors of a large catalogue have to fit in, or they are decrypted again for
 * every question.
 */
const PAGES_KEPT = 'cache_size = -400000'
/** More neighbours are refused by the vector extension. */
const MOST_NEIGHBOURS = 4096
/** Room for the song itself and for vectors whose song is gone. */
const SPARE_NEIGHBOURS = 8
const MOST_EXACT_HITS = 100

/** How much each kind of vector counts, in the order in which they are asked. */
const VEC_WEIGHTS = { summary: 0.3, scenario: 0.35, colloquial: 0.2, lyrics: 0.15 } as const

export interface AuthorsQuery {
  readonly lang?: string
  readonly songsDbPath: string
}

export type SearchQuery =
  | {
      readonly kind: 'exact'
      readonly keyword: string
      readonly lang?: string
      readonly artistNames?: readonly string[]
      readonly songsDbPath: string
    }
  | {
      readonly kind: 'semantic'
      readonly embedding: readonly number[]
      readonly topK: number
      readonly artistNames?: readonly string[]
      readonly songsDbPath: string
      readonly embeddingsDbPath: string
    }

export interface SimilarityQuery {
  readonly songId: number
  readonly topK: number
  readonly songsDbPath: string
  readonly embeddingsDbPath: string
}

const SONG_COLUMNS = 'id, title, artist_name AS artistName, language, lyrics_excerpt AS lyricsExcerpt'

/** Both hold for every song when nothing is chosen. */
const IN_LANGUAGE = '(@lang IS NULL OR language = @lang)'
const BY_AUTHORS = '(@authors IS NULL OR artist_name IN (SELECT value FROM json_each(@authors)))'

const toAuthors = (artistNames: readonly string[] = []) =>
  artistNames.length > 0 ? JSON.stringify(artistNames) : null

export function loadSongAuthors({ lang, songsDbPath }: AuthorsQuery): SongAuthor[] {
  return read(songsDbPath)
    .prepare<object, SongAuthor>(
      `SELECT artist_name AS name, COUNT(*) AS songCount FROM hymns
       WHERE artist_name IS NOT NULL AND ${IN_LANGUAGE} GROUP BY artist_name ORDER BY artist_name`,
    )
    .all({ lang: lang ?? null })
}

export function getSongsByAuthor(db: Database, artistName: string, lang?: string): SongInfo[] {
  return db
    .prepare<object, SongInfo>(
      `SELECT ${SONG_COLUMNS} FROM hymns WHERE artist_name = @artistName AND ${IN_LANGUAGE} ORDER BY title`,
    )
    .all({ artistName, lang: lang ?? null })
}

export const searchSongs = (query: SearchQuery) =>
  query.kind === 'exact' ? searchByKeyword(query) : searchByMeaning(query)

/** Songs with the words themselves. "%" and "_" stand for any letters and any one. */
function searchByKeyword({
  keyword,
  lang,
  artistNames,
  songsDbPath,
}: Extract<SearchQuery, { kind: 'exact' }>): SongInfo[] {
  const words = toPlainPattern(keyword)
  if (!words) return []
  const db = read(songsDbPath)
  keepWords(db, () => writeWordIndex(db, readWords(db)))
  const chosen = { lang: lang ?? null, authors: toAuthors(artistNames) }
  const found = db
    .prepare<object, SongInfo>(
      `SELECT ${SONG_COLUMNS}, iif(place >= ${BY_KEYWORD}, 'keyword', NULL) AS matchedVia
       FROM ${SONG_PLACES} JOIN hymns USING (id)
       WHERE place IS NOT NULL AND ${IN_LANGUAGE} AND ${BY_AUTHORS}
       ORDER BY place, words, id LIMIT ${MOST_EXACT_HITS}`,
    )
    .all({ ...toPlaceParameters(words), ...chosen })
  if (found.some(({ matchedVia }) => !matchedVia) || /[%_]/.test(words)) return found
  const byKeyword = found.map(({ id }) => ({ id, via: 'keyword' as const }))
  const near = findByNearWords(db, toPlainParts(keyword), byKeyword)
  return db
    .prepare<object, SongInfo>(
      `SELECT ${SONG_COLUMNS}, iif(via = 'keyword', via, NULL) AS matchedVia
       FROM (SELECT key AS place, value ->> 'id' AS id, value ->> 'via' AS via FROM json_each(@near)) JOIN hymns USING (id)
       WHERE ${IN_LANGUAGE} AND ${BY_AUTHORS} ORDER BY place LIMIT ${MOST_EXACT_HITS}`,
    )
    .all({ near: JSON.stringify(near), ...chosen })
}

const readWords = (db: Database): SongWords[] =>
  db
    .prepare<[], Omit<SongWords, 'keywords'> & { keywords: string | null }>(
      'SELECT id, title, title_alt AS otherTitles, lyrics, artist_name AS author, keywords FROM hymns',
    )
    .all()
    .map((song) => ({ ...song, keywords: song.keywords?.split(/[;；]/) ?? [] }))

function searchByMeaning({
  embedding,
  topK,
  artistNames,
  songsDbPath,
  embeddingsDbPath,
}: Extract<SearchQuery, { kind: 'semantic' }>): SongInfo[] {
  const vectors = read(embeddingsDbPath, true)
  const wanted = Buffer.from(new Float32Array(embedding).buffer)
  const scores = new Map<number, number>()
  for (const [type, weight] of Object.entries(VEC_WEIGHTS)) {
    try {
      for (const { songId, distance } of findNeighbours(vectors, type, wanted, 2 * topK))
        scores.set(songId, (scores.get(songId) ?? 0) + weight * scoreFromDistance(distance))
    } catch {
      // Vectors of another model have another length: then this kind has nothing to say.
    }
  }
  const best = [...scores].sort(([, one], [, other]) => other - one).slice(0, topK)
  return readSongs(read(songsDbPath), best, artistNames)
}

/** The songs whose summary lies closest to that of this song. */
export function getSimilarSongs({
  songId,
  topK,
  songsDbPath,
  embeddingsDbPath,
}: SimilarityQuery): SongInfo[] {
  const vectors = read(embeddingsDbPath, true)
  const own = vectors
    .prepare<[number], Buffer>(
      `SELECT embedding FROM vec_summary
       WHERE rowid = (SELECT vec_rowid FROM embedding_map WHERE hymn_id = ? AND vec_type = 'summary')`,
    )
    .pluck()
    .get(songId)
  if (!own) return []

  const closest = new Map<number, number>()
  for (const neighbour of findNeighbours(vectors, 'summary', own, topK + SPARE_NEIGHBOURS)) {
    if (closest.size === topK) break
    if (neighbour.songId === songId || closest.has(neighbour.songId)) continue
    closest.set(neighbour.songId, scoreFromDistance(neighbour.distance))
  }

  const songs = read(songsDbPath)
  const author = songs
    .prepare<[number], string | null>('SELECT artist_name FROM hymns WHERE id = ?')
    .pluck()
    .get(songId)
  return readSongs(songs, [...closest]).map((song) => ({
    ...song,
    similarReason: buildSimilarReason(Boolean(author) && song.artistName === author, song.finalScore ?? 0),
  }))
}

/** Shown beside a similar song, in every interface language. */
export function buildSimilarReason(isSameAuthor: boolean, score: number): string {
  if (isSameAuthor) return score >= 0.8 ? '同作者风格接近，主题表达也很相近' : '同作者作品，整体风格比较接近'
  if (score >= 0.9) return '主题核心与情绪走向非常接近'
  if (score >= 0.8) return '主题表达与敬拜语境很接近'
  if (score >= 0.7) return '主题相近，适合作为搭配候选'
  return '语义内容相近，可作为相关候选'
}

interface Neighbour {
  readonly songId: number
  readonly distance: number
}

/** The closest vectors of a kind that belong to a song, the closest first. */
function findNeighbours(db: Database, type: string, wanted: Buffer, count: number): Neighbour[] {
  return db
    .prepare<[Buffer, number, string], Neighbour>(
      // Materialized and crossed: else the neighbours would be looked for anew for each song there is.
      `WITH found AS MATERIALIZED (SELECT rowid, distance FROM vec_${type} WHERE embedding MATCH ? AND k = ?)
       SELECT hymn_id AS songId, distance FROM found
       CROSS JOIN embedding_map ON vec_type = ? AND vec_rowid = found.rowid ORDER BY distance`,
    )
    .all(wanted, Math.min(count, MOST_NEIGHBOURS), type)
}

const scoreFromDistance = (distance: number) => 1 / (1 + distance)

/** In the given order; songs that the catalogue doesn't have are left out. */
function readSongs(
  db: Database,
  scores: readonly (readonly [songId: number, score: number])[],
  artistNames?: readonly string[],
): SongInfo[] {
  const authors = toAuthors(artistNames)
  const song = db.prepare<object, SongInfo>(
    `SELECT ${SONG_COLUMNS} FROM hymns WHERE id = @songId AND ${BY_AUTHORS}`,
  )
  return scores.flatMap(([songId, finalScore]) => {
    const row = song.get({ songId, authors })
    return row ? [{ ...row, finalScore }] : []
  })
}

function read(dbPath: string, hasVectors = false): Database {
  const db = openDb(dbPath, true, hasVectors)
  db.pragma(PAGES_KEPT)
  return db
}
