/*
 * Answers the library's questions about songs: authors, songs of an author, searches, details and
 * similar songs. Nearly every question first looks at the stored mode: online it goes to the web
 * service, whose snake_case fields are renamed to the shared records, and offline to the databases
 * on this computer. Heavier offline questions run in workers, mostly through askOffline, which
 * throws a damaged copy away before it passes the error on. Searches by meaning also need a vector
 * for the question, and without one they fall back to the words themselves.
 */
import { songs } from '../../bridge/platform/songs'
import type { SongAuthor, SongDetail, SongInfo } from '../../bridge/records'
import { checkOllamaAvailability, generateEmbeddings, getOllamaBaseUrl } from '../../services/web/ollama'
import { withMeanings } from '../../services/web/songs/word-index'
import {
  discardDamagedSongData,
  getEmbeddingsDbPath,
  getSongMode,
  getSongsDbPath,
  hasEmbeddings,
  isDamage,
  openSongsDb,
} from './song-db'
import * as queries from './song-queries'
import { authorsWorker, searchWorker, similarityWorker } from './song-workers'
import { askWebService } from './web-service'

/** Asked anew for every question, so that a switch counts from the next one on. */
const isOnline = () => getSongMode() === 'online'
const isBlank = (text: string) => !text.trim()

export async function getSongAuthors(lang?: string): Promise<readonly SongAuthor[]> {
  // Offline, an error reaches the caller. Online, a failing web service leads to the local copy,
  // and if that fails too the answer is an empty list.
  if (!isOnline()) return askOffline(() => authorsWorker.ask({ lang, songsDbPath: getSongsDbPath() }))
  try {
    const authors = await askWebService(songs.authors, {})
    return authors.map(({ artist_name, name, song_count }) => ({
      name: artist_name || name || '',
      songCount: song_count,
    }))
  } catch (error) {
    console.error('[song.service] getSongAuthorsOnline failed, fallback to offline authors:', error)
  }
  try {
    return await authorsWorker.ask({ lang, songsDbPath: getSongsDbPath() })
  } catch (error) {
    console.error('[song.service] getSongAuthorsOffline fallback failed:', error)
    return []
  }
}

/**
 * The offline read happens on the calling thread, without a worker, and gives an empty list when
 * there is no database to open. Online, `lang` is not sent, at most 100 songs are asked for and a
 * failure is thrown to the caller.
 */
export async function getSongsByAuthor(artistName: string, lang?: string): Promise<readonly SongInfo[]> {
  if (!isOnline()) {
    const db = openSongsDb()
    return db ? queries.getSongsByAuthor(db, artistName, lang) : []
  }
  const { items } = await askWebService(songs.ofAuthor, { artist: artistName, size: 100 })
  return items.map((song) => ({
    id: song.hymn_id,
    title: song.title,
    artistName: song.artist_name || '',
    lyricsExcerpt: song.lyrics_excerpt,
  }))
}

export async function searchSongs(
  keyword: string,
  lang?: string,
  artistNames?: readonly string[],
): Promise<readonly SongInfo[]> {
  // A keyword of spaces alone ends here, before any worker or server is asked.
  if (isBlank(keyword)) return []
  if (isOnline()) return searchOnline(keyword, 'keyword', 100, artistNames)
  return searchOfflineExact(keyword, lang, artistNames)
}

export async function semanticSearchSongs(
  query: string,
  topK = 20,
  artistNames?: readonly string[],
): Promise<readonly SongInfo[]> {
  if (isBlank(query)) return []
  return isOnline()
    ? searchOnline(query, 'full', topK, artistNames)
    : searchOfflineByMeaning(query, topK, artistNames)
}

/** Songs with the words themselves first, then those that mean the same. */
export async function hybridSearchSongs(
  keyword: string,
  topK = 50,
  artistNames?: readonly string[],
): Promise<readonly SongInfo[]> {
  if (isBlank(keyword)) return []
  if (isOnline()) return searchOnline(keyword, 'full', topK, artistNames)
  // Both searches run side by side. A failing search by meaning counts as no hits, so the exact
  // ones still arrive, whereas a failing exact search rejects the whole answer.
  const [exact, byMeaning] = await Promise.all([
    searchOfflineExact(keyword, undefined, artistNames),
    searchOfflineByMeaning(keyword, topK, artistNames).catch(() => []),
  ])
  // Cut only after merging: with topK 50, 30 exact hits and 40 by meaning can give no more than 50
  // songs together.
  return withMeanings(exact, byMeaning, ({ id, matchedVia: via }) => ({ id, via })).slice(0, topK)
}

export async function getSongDetail(songId: number): Promise<SongDetail | null> {
  // It becomes part of an address.
  if (!Number.isInteger(songId)) return null
  // Offline, a database error is thrown to the caller; online, every failure becomes null, just
  // like a song that isn't there.
  if (!isOnline()) return readSongDetail(songId)
  try {
    const song = await askWebService(songs.song, { songId: String(songId) })
    if (!song?.hymn_id) return null
    return {
      id: song.hymn_id,
      title: song.title,
      artistName: song.artist_name || '',
      lyrics: song.lyrics || '',
      lyricsExpanded: song.lyrics_expanded ?? null,
      composerName: song.composer_name ?? null,
      language: song.language ?? null,
      sourceBook: song.source_book ?? null,
      songNumber: song.song_number ?? null,
      hymnalRefs: song.hymnal_refs ?? null,
    }
  } catch {
    return null
  }
}

/** Only the copy on this computer knows them. */
export async function getSimilarSongs(songId: number, topK = 10): Promise<readonly SongInfo[]> {
  if (isOnline() || !hasEmbeddings()) return []
  try {
    // `await` keeps a rejection inside this try. askOffline has already dealt with a damaged file
    // by the time the catch turns the error into an empty list.
    return await askOffline(() => similarityWorker.ask({ songId, topK, ...databases() }))
  } catch (error) {
    console.error('[song.service] getSimilarSongsOffline failed, fallback to empty results:', error)
    return []
  }
}

/**
 * Cuts the ending /v1 or /v1/ off the base before asking; a base with more behind it, such as
 * /v1/models, stays as it is.
 */
export const checkOllamaStatus = (baseUrl = getOllamaBaseUrl()) =>
  checkOllamaAvailability(baseUrl.replace(/\/v1\/?$/, ''))

/** The question as a vector: from the web service, else from an Ollama server on this computer, else none. */
export async function generateQueryEmbedding(text: string): Promise<readonly number[] | null> {
  // The web service is asked in offline mode as well, since the stored vectors are of no help
  // without one for the question. No failure leaves this method: callers only have to handle null.
  try {
    return (await askWebService(songs.vectorOf, {}, { text })).embedding
  } catch {
    // The one on this computer may still answer.
  }
  try {
    return (await checkOllamaAvailability(getOllamaBaseUrl())) ? (await generateEmbeddings([text]))[0] : null
  } catch {
    return null
  }
}

/**
 * A function rather than a constant, so the paths are looked up for each question.
 */
const databases = () => ({ songsDbPath: getSongsDbPath(), embeddingsDbPath: getEmbeddingsDbPath() })

const searchOfflineExact = (keyword: string, lang?: string, artistNames?: readonly string[]) =>
  askOffline(() =>
    searchWorker.ask({ kind: 'exact', keyword, lang, artistNames, songsDbPath: getSongsDbPath() }),
  )

async function searchOfflineByMeaning(
  query: string,
  topK: number,
  artistNames?: readonly string[],
): Promise<readonly SongInfo[]> {
  // Without stored vectors there is nothing to compare with, so no vector is asked for either. If
  // the vectors are there but the question gets none, the exact search answers instead.
  if (!hasEmbeddings()) return []
  const embedding = await generateQueryEmbedding(query)
  if (!embedding) return searchOfflineExact(query, undefined, artistNames)
  return askOffline(() =>
    searchWorker.ask({ kind: 'semantic', embedding, topK, artistNames, ...databases() }),
  )
}

/** A damaged copy is noticed by whoever reads the damaged place; the catalogue then fills a new one. */
async function askOffline<Result>(ask: () => Promise<Result>): Promise<Result> {
  try {
    // A plain `return ask()` would let the rejection pass by this catch, and the damage would go
    // unnoticed. The question isn't repeated: the error goes on to the caller even after the files
    // were discarded.
    return await ask()
  } catch (error) {
    if (isDamage(error)) discardDamagedSongData()
    throw error
  }
}

function readSongDetail(songId: number): SongDetail | null {
  // The column aliases are the field names of SongDetail, so the row is returned as it is. Missing
  // lyrics become an empty text, other missing values stay null, and both a missing database and
  // an unknown id give null.
  const song = openSongsDb()
    ?.prepare<[number], SongDetail>(
      `SELECT id, title, artist_name AS artistName, COALESCE(lyrics, '') AS lyrics,
              lyrics_expanded AS lyricsExpanded, composer_name AS composerName, language,
              source_book AS sourceBook, song_number AS songNumber, hymnal_refs AS hymnalRefs
       FROM hymns WHERE id = ?`,
    )
    .get(songId)
  return song ?? null
}

async function searchOnline(
  query: string,
  mode: 'keyword' | 'full',
  topK: number,
  artistNames: readonly string[] = [],
): Promise<readonly SongInfo[]> {
  // An empty or absent list of artists leaves `artist_names` out altogether, because spreading
  // `false` adds no field. The service is then asked without that filter.
  const { results } = await askWebService(
    songs.search,
    {},
    {
      query,
      search_mode: mode,
      top_k: topK,
      ...(artistNames.length > 0 && { artist_names: [...artistNames] }),
    },
  )
  return results.map((song) => ({
    id: song.hymn_id,
    title: song.title,
    artistName: song.artist_name || '',
    lyricsExcerpt: song.lyrics_preview,
    aiSummary: song.ai_summary,
    finalScore: song.final_score,
    matchedVia: song.matched_via,
  }))
}
