import { nullish, number, optional, picklist, string } from 'valibot'
import { atMost, count, listOf, wanted } from './fields'
import { get, post } from './route'

// Songs may come from another web service than ours: what the program can do without, a reply may leave out.

/** What comes behind a cursor, and the cursor behind it. */
export interface CataloguePage<Row> {
  readonly data: readonly Row[]
  readonly pagination: {
    readonly has_more: boolean
    readonly next_version: number
    readonly next_id: number
  }
}

type MaybeText = string | null

interface SongFacts {
  readonly lyrics?: MaybeText
  readonly lyrics_excerpt?: string
  readonly lyrics_expanded?: MaybeText
  readonly composer_name?: MaybeText
  readonly language?: MaybeText
  readonly source_book?: MaybeText
  readonly song_number?: MaybeText
  readonly hymnal_refs?: MaybeText
}

/** One song of the catalogue, for those who keep a copy. */
export interface SongRow extends SongFacts {
  readonly id: number
  readonly version: number
  readonly title: string
  readonly title_alt?: MaybeText
  readonly artist_name?: MaybeText
  readonly source_id?: MaybeText
  readonly source?: MaybeText
  /** what it is about and when it is sung, parted by semicolons */
  readonly keywords?: MaybeText
  /** ISO 8601 */
  readonly updated_at?: MaybeText
}

/** Numbers, or their JSON; nothing for a song without such a vector. */
export type SongVector = readonly number[] | string | null | undefined

/** What a song is about, as a language model sees it. */
export interface SongVectors {
  readonly song_id: number
  readonly version: number
  readonly summary_vector?: SongVector
  readonly scenario_vector?: SongVector
  readonly colloquial_vector?: SongVector
  readonly lyrics_vector?: SongVector
}

interface VectorModel {
  readonly dimensions?: number
  readonly current_model: string
  /** the asked model's vectors don't go together with the current one's */
  readonly requires_full_resync: boolean
}

interface SongItem {
  readonly hymn_id: number
  readonly title: string
  readonly artist_name?: MaybeText
}

interface FoundSong extends SongItem {
  readonly lyrics_preview?: string
  readonly ai_summary?: MaybeText
  /** 0 to 1 */
  readonly final_score?: number
  readonly matched_via?: string | readonly string[] | null
}

const page = { since_version: count, since_id: count, limit: count }

/** The song catalogue: whole, for those who keep a copy, and as a search for those who ask each time. */
export const songs = {
  page: get('/sync/songs', page).answers<CataloguePage<SongRow>>(),
  vectors: get('/sync/embeddings', { ...page, model: optional(string()) }).answers<
    CataloguePage<SongVectors> & { readonly model_info: VectorModel }
  >(),
  vectorOf: post('/sync/embedding/query', { text: wanted }).answers<{
    readonly embedding: readonly number[]
  }>(),

  authors:
    get('/api/hymns/artists').answers<
      readonly { readonly artist_name?: string; readonly name?: string; readonly song_count: number }[]
    >(),
  ofAuthor: get('/api/hymns/songs', { artist: string(), size: count }).answers<{
    readonly items: readonly (SongItem & Pick<SongFacts, 'lyrics_excerpt'>)[]
  }>(),
  song: get('/api/hymns/songs/:songId').answers<SongItem & SongFacts>(),
  search: post('/api/hymns/search', {
    query: wanted,
    search_mode: optional(picklist(['keyword', 'full']), 'full'),
    top_k: nullish(number()),
    artist_names: nullish(listOf(atMost(1000), 1000)),
  }).answers<{ readonly results: readonly FoundSong[] }>(),
}
