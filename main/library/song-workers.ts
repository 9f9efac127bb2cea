/*
 * Creates the four workers that the song service and the sync share, each typed by what it is
 * asked and what rows it answers with. Disposing one therefore concerns everybody who uses it.
 */
import type { SongAuthor, SongInfo } from '../../bridge/records'
import { QueryWorker } from '../workers/query-worker'
import type { StoredPage, WantedPage } from './song-pages'
import type { AuthorsQuery, SearchQuery, SimilarityQuery } from './song-queries'

export const authorsWorker = new QueryWorker<AuthorsQuery, SongAuthor>(
  'song-authors-worker',
  15_000,
  'Song authors',
)
export const searchWorker = new QueryWorker<SearchQuery, SongInfo>(
  'song-search-worker',
  20_000,
  'Song search',
)
export const similarityWorker = new QueryWorker<SimilarityQuery, SongInfo>(
  'song-similarity-worker',
  30_000,
  'Similar songs',
)

/**
 * A sync disposes of this one after its last page, and the next sync asks the same instance again.
 */
export const storingWorker = new QueryWorker<WantedPage, StoredPage>(
  'song-storing-worker',
  60_000,
  'Song storing',
)

/** They keep the databases open, so they go before a file is deleted and when the program ends. */
export function disposeSongWorkers(): void {
  similarityWorker.dispose()
  searchWorker.dispose()
  authorsWorker.dispose()
  storingWorker.dispose()
}
