/*
 * Answers song searches and look-ups from the song service, and starts the two synchronisations,
 * of the catalogue and of the embeddings. Both synchronisations share one reporter, which sends
 * their progress to the editor, while the calling page only learns how its own call ended.
 */
import type { songs } from '../../bridge/contract'
import type { Handlers } from '../../bridge/handlers'
import type { SongSyncProgress } from '../../bridge/records'
import { getSyncStatus, resetSongSyncData } from '../library/song-data'
import { getSongMode, setSongMode } from '../library/song-db'
import {
  checkOllamaStatus,
  getSimilarSongs,
  getSongAuthors,
  getSongDetail,
  getSongsByAuthor,
  hybridSearchSongs,
  searchSongs,
  semanticSearchSongs,
} from '../library/song-service'
import { syncEmbeddingsCatalog, syncSongCatalog, takeSearchDataAlong } from '../library/song-sync'
import { pushToEditor } from '../windows/current-editor'

/** Progress goes to the editor window, whichever window has asked. */
const report = (progress: SongSyncProgress) => void pushToEditor('onSongSyncProgress', progress)

export const songHandlers: Handlers<typeof songs> = {
  getSongAuthors: (_page, language) => getSongAuthors(language),
  getSongsByAuthor: (_page, author, language) => getSongsByAuthor(author, language),
  searchSongs: (_page, keyword, language, authors) => searchSongs(keyword, language, authors),
  getSongDetail: (_page, songId) => getSongDetail(songId),
  semanticSearchSongs: (_page, query, count, authors) => semanticSearchSongs(query, count, authors),
  hybridSearchSongs: (_page, keyword, count, authors) => hybridSearchSongs(keyword, count, authors),
  getSimilarSongs: (_page, songId, count) => getSimilarSongs(songId, count),
  // An empty address counts as none given, so it is passed on as undefined.
  checkOllamaStatus: (_page, baseUrl) => checkOllamaStatus(baseUrl || undefined),
  getSongMode,
  setSongMode: (_page, mode) => setSongMode(mode),
  getSongSyncStatus: getSyncStatus,
  async startSongSync() {
    // Awaited, so a failed catalogue sync reaches the page as an error and the next step doesn't
    // begin. The search data that follows is deliberately not waited for: the page has its answer
    // as soon as the catalogue is done, and a later failure there can't change it.
    await syncSongCatalog(report)
    void takeSearchDataAlong()
  },
  startSongEmbeddingsSync: () => syncEmbeddingsCatalog(report),
  resetSongSyncData,
}
