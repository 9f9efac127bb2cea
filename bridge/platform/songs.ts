import { array, nullish, number, optional, picklist, string } from 'valibot'
import { count, text } from './fields'
import { get, post } from './route'

/** What comes behind a cursor, and the cursor behind it. */
interface Page<Row> {
  readonly data: readonly Row[]
  readonly pagination: {
    readonly has_more: boolean
    readonly next_version: number
    readonly next_id: number
  }
}

/** One song of the catalogue, for those who keep a copy. */
export interface SongRow {
  readonly id: number
  readonly source_id: string
  readonly title: string
  readonly title_alt: string | null
  readonly lyrics: string
  readonly lyrics_excerpt: string
  readonly lyrics_expanded: string | null
  readonly artist_name: string
  readonly composer_name: string | null
  readonly language: string
  readonly source_book: string | null
  readonly song_number: string | null
  readonly hymnal_refs: string | null
  readonly source: string
  readonly version: number
  /** ISO 8601 */
  readonly updated_at: string
}

type Vector = readonly number[] | null

/** What a song is about, as a language model sees it. */
export interface SongVectors {
  readonly song_id: number
  readonly version: number
  readonly summary_vector: Vector
  readonly scenario_vector: Vector
  readonly colloquial_vector: Vector
  readonly lyrics_vector: Vector
}

export interface VectorModel {
  readonly dimensions: number
  readonly current_model: string
  /** the asked model's vectors don't go together with the current one's */
  readonly requires_full_resync: boolean
}

export interface SongItem {
  readonly hymn_id: number
  readonly title: string
  readonly artist_name: string
}

export interface FoundSong extends SongItem {
  readonly lyrics_preview: string
  readonly ai_summary: string | null
  /** 0 to 1 */
  readonly final_score: number
  readonly matched_via: string
}

const page = { since_version: count, since_id: count, limit: count }

/** The song catalogue: whole, for those who keep a copy, and as a search for those who ask each time. */
export const songs = {
  page: get('/sync/songs', page).answers<Page<SongRow>>(),
  vectors: get('/sync/embeddings', { ...page, model: optional(string()) }).answers<
    Page<SongVectors> & { readonly model_info: VectorModel }
  >(),
  vectorOf: post('/sync/embedding/query', { text }).answers<{ readonly embedding: readonly number[] }>(),

  authors:
    get('/api/hymns/artists').answers<
      readonly { readonly artist_name: string; readonly song_count: number }[]
    >(),
  ofAuthor: get('/api/hymns/songs', { artist: string(), size: count }).answers<{
    readonly items: readonly (SongItem & { readonly lyrics_excerpt: string })[]
  }>(),
  song: get('/api/hymns/songs/:songId').answers<SongItem & Omit<SongRow, 'id' | 'artist_name'>>(),
  search: post('/api/hymns/search', {
    query: text,
    search_mode: optional(picklist(['keyword', 'full']), 'full'),
    top_k: nullish(number()),
    artist_names: nullish(array(string())),
  }).answers<{ readonly results: readonly FoundSong[] }>(),
}
