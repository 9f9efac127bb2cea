/*
 * Describes the calls by which pages read Bible texts, find songs and have a service's songs
 * chosen. Each row joins a function type, which is gone at run time, to the constant that its
 * channel is named after; so a changed type must be matched by hand wherever the call is answered.
 * Long work is started by a request that doesn't carry its outcome, and news of it comes through a
 * push. A page should therefore subscribe to the arrangement's result before it starts one. All
 * three objects are spread into `church`, where a member of the same name in a later subject would
 * replace the earlier one.
 */
import type {
  ArrangementProgress,
  ArrangementResult,
  ArrangementStart,
  AvailableBible,
  BibleBook,
  BibleSearchResult,
  BibleVerseQuery,
  BibleVersion,
  ScriptureVerse,
  SongAuthor,
  SongDetail,
  SongInfo,
  SongMode,
  SongSyncProgress,
  SongSyncStatus,
  WorshipTemplate,
} from '../records'
import { push, request } from './rows'

/**
 * Versions are named by a string throughout. Optional arguments go by position: a search with an
 * offset but no limit still has to fill the limit's place with undefined.
 */
export const scripture = {
  getBibleVersions: request<() => readonly BibleVersion[]>('GET_BIBLE_VERSIONS'),
  getBibleBooks: request<(version: string) => readonly BibleBook[]>('GET_BIBLE_BOOKS'),
  getBibleVerses: request<(query: BibleVerseQuery) => readonly ScriptureVerse[]>('GET_BIBLE_VERSES'),
  getChapterVerses:
    request<(version: string, book: string, chapter: number) => readonly ScriptureVerse[]>(
      'GET_CHAPTER_VERSES',
    ),
  getBibleVersesByList:
    request<
      (version: string, book: string, chapter: number, verses: readonly number[]) => readonly ScriptureVerse[]
    >('GET_BIBLE_VERSES_BY_LIST'),
  searchBible:
    request<(version: string, keyword: string, limit?: number, offset?: number) => BibleSearchResult>(
      'SEARCH_BIBLE',
    ),
  getAvailableBibles: request<() => readonly AvailableBible[]>('GET_AVAILABLE_BIBLES'),
  /** the id of the download, which goes on; null for a version that the catalogue doesn't list */
  downloadBible: request<(version: string) => string | null>('DOWNLOAD_BIBLE'),
  deleteBible: request<(version: string) => boolean>('DELETE_BIBLE'),
}

/**
 * The searches all answer the same kind of list, but their second argument differs: a language for
 * `searchSongs`, a count for the semantic and hybrid ones. The sync requests answer nothing, so a
 * page follows them through the progress push or asks for the status.
 */
export const songs = {
  getSongAuthors: request<(language?: string) => readonly SongAuthor[]>('GET_SONG_AUTHORS'),
  getSongsByAuthor:
    request<(author: string, language?: string) => readonly SongInfo[]>('GET_SONGS_BY_AUTHOR'),
  searchSongs:
    request<(keyword: string, language?: string, authors?: readonly string[]) => readonly SongInfo[]>(
      'SEARCH_SONGS',
    ),
  getSongDetail: request<(songId: number) => SongDetail | null>('GET_SONG_DETAIL'),
  semanticSearchSongs:
    request<(query: string, count?: number, authors?: readonly string[]) => readonly SongInfo[]>(
      'SEMANTIC_SEARCH_SONGS',
    ),
  hybridSearchSongs:
    request<(keyword: string, count?: number, authors?: readonly string[]) => readonly SongInfo[]>(
      'HYBRID_SEARCH_SONGS',
    ),
  getSimilarSongs: request<(songId: number, count?: number) => readonly SongInfo[]>('GET_SIMILAR_SONGS'),
  checkOllamaStatus: request<(baseUrl?: string) => boolean>('CHECK_OLLAMA_STATUS'),
  getSongMode: request<() => SongMode>('GET_SONG_MODE'),
  setSongMode: request<(mode: SongMode) => void>('SET_SONG_MODE'),
  getSongSyncStatus: request<() => SongSyncStatus>('GET_SONG_SYNC_STATUS'),
  startSongSync: request<() => void>('START_SONG_SYNC'),
  startSongEmbeddingsSync: request<() => void>('START_SONG_EMBEDDINGS_SYNC'),
  resetSongSyncData: request<() => void>('RESET_SONG_SYNC_DATA'),
  onSongSyncProgress: push<[progress: SongSyncProgress]>('SONG_SYNC_PROGRESS'),
}

/** Songs for a whole service, chosen by a language model. Outcome and failure arrive as pushes. */
export const arrangement = {
  getWorshipTemplates: request<() => readonly WorshipTemplate[]>('GET_WORSHIP_TEMPLATES'),
  startArrangement: request<(start: ArrangementStart) => void>('START_ARRANGEMENT'),
  onArrangementProgress: push<[progress: ArrangementProgress]>('ARRANGEMENT_PROGRESS'),
  onArrangementResult: push<[result: ArrangementResult]>('ARRANGEMENT_RESULT'),
  cancelArrangement: request<() => void>('CANCEL_ARRANGEMENT'),
}
