/*
 * Serves the songs to callers who page through rows and vectors to keep a copy, and to those who
 * look up authors, single songs or search results. The routes share one catalogue, which the first
 * request that needs it reads from the files and indexes by word; it is then held as long as the
 * router lives, and the vector sets draw on the same function. Paging walks the catalogue by
 * version and id, so its order matters, while small mappers give a song the shape each answer
 * needs.
 */
import { Router } from 'express'
import type { QueryOf } from '../../../bridge/platform/route'
import { songs as rows, type SongRow } from '../../../bridge/platform/songs'
import { say } from '../../../bridge/say'
import { requireServiceKey } from '../../access'
import { Refusal } from '../../http'
import type { Domain, Platform } from '../../platform'
import { serve } from '../../serve'
import { type CatalogueSong, readCatalogue, schema } from './catalogue'
import { type Hit, searchByMeaning, searchByWords } from './search'
import { createVectorSets, schema as vectorSchema } from './vector-sets'
import { type SongWords, withMeanings, writeWordIndex } from './word-index'

const LARGEST_PAGE = 500

/** The song catalogue: whole, for those who keep a copy, and as a search for those who ask each time. */
function openRoutes(platform: Platform): Router {
  // The files are read when somebody first asks: the program's start doesn't wait for them.
  let catalogue: readonly CatalogueSong[] | undefined
  const songs = () => {
    if (catalogue) return catalogue
    catalogue = readCatalogue(platform)
    writeWordIndex(platform.database, catalogue.map(toSongWords))
    return catalogue
  }
  const vectors = createVectorSets(platform.database, songs)

  const router = Router()
  // Express runs handlers in the order they were added, so the key check has to stand before the
  // routes it guards.
  router.use(['/sync', '/api/hymns'], requireServiceKey(platform))

  serve(router, rows.page, ({ query }) => pageOf(songs(), query, toRow))
  serve(router, rows.vectors, async ({ query }) => {
    // A single row is asked for to learn which model there is.
    if (query.limit === 1) await vectors.prepare()
    const set = vectors.setFor(query.model)
    const page = pageOf(songs(), query, (song) => {
      const { summary, scenario, colloquial, lyrics } = set.of(song)
      return {
        song_id: song.id,
        version: song.version,
        summary_vector: summary,
        scenario_vector: scenario,
        colloquial_vector: colloquial,
        lyrics_vector: lyrics,
      }
    })
    const { model, dimensions } = vectors.best()
    // The caller names the model its copy was made with. Vectors of different models can't be
    // compared, so with another name, or none, it is told to fetch everything again.
    const model_info = {
      dimensions,
      current_model: model,
      requires_full_resync: query.model !== model,
    }
    return { model_info, ...page }
  })
  serve(router, rows.vectorOf, async ({ body: { text } }) => ({ embedding: await vectors.embed(text) }))

  serve(router, rows.authors, () => {
    const counts = new Map<string, number>()
    for (const { author } of songs()) counts.set(author, (counts.get(author) ?? 0) + 1)
    // Without a comparer, sort turns each pair into text such as 'Anna,2', so the authors come in
    // the order of their UTF-16 code units.
    return [...counts].sort().map(([artist_name, song_count]) => ({ artist_name, song_count }))
  })
  serve(router, rows.ofAuthor, ({ query: { artist, size = 100 } }) => ({
    items: songs()
      .filter(({ author }) => author === artist)
      .sort((one, other) => (one.title < other.title ? -1 : 1))
      .slice(0, size)
      .map((song) => ({ ...toItem(song), lyrics_excerpt: excerptOf(song) })),
  }))
  serve(router, rows.song, ({ params }) => {
    const song = songs().find(({ id }) => String(id) === params.songId)
    if (!song) throw new Refusal(404, say('song-missing'))
    // toItem already gives the id as hymn_id and the author as artist_name, so both are taken out
    // of the row before the rest is joined to it.
    const { id: _, artist_name: __, ...row } = toRow(song)
    return { ...toItem(song), ...row }
  })
  serve(router, rows.search, async ({ body: { query, search_mode, top_k, artist_names } }) => {
    const authors = artist_names?.length ? artist_names : undefined
    const among = songs().filter(({ author }) => !authors || authors.includes(author))
    // The word index isn't told of the chosen authors; searchByWords looks each found id up in
    // `among` and drops those that aren't there.
    let found = searchByWords(platform.database, among, query)
    if (search_mode !== 'keyword') {
      const { vectorsOf, wanted } = await vectors.ask(query)
      const byMeaning = searchByMeaning(among, vectorsOf, wanted)
      found = withMeanings(found, byMeaning, ({ song, via }) => ({ id: song.id, via }))
    }
    return { results: found.slice(0, top_k || 50).map(toResult) }
  })
  return router
}

/** The songs after the cursor that the request names, and the cursor behind them. */
function pageOf<Row>(
  songs: readonly CatalogueSong[],
  { since_version: sinceVersion = 0, since_id: sinceId = 0, limit = LARGEST_PAGE }: QueryOf<typeof rows.page>,
  toRow: (song: CatalogueSong) => Row,
) {
  // Songs changed in one reading share a version, so the id has to part them. With 1,200 songs of
  // one version, full pages hold 500, 500 and 200. Each cursor names the last song sent, which
  // works because readCatalogue sorts by version and then id.
  const rest = songs.filter(
    ({ version, id }) => version > sinceVersion || (version === sinceVersion && id > sinceId),
  )
  const page = rest.slice(0, Math.min(limit, LARGEST_PAGE))
  // An empty page hands the caller's own cursor back, so asking again later goes on from the same
  // place.
  const last = page.at(-1) ?? { version: sinceVersion, id: sinceId }
  return {
    data: page.map(toRow),
    pagination: { has_more: rest.length > page.length, next_version: last.version, next_id: last.id },
  }
}

const otherTitlesOf = ({ otherTitle, knownAs }: CatalogueSong) =>
  [otherTitle, ...knownAs].filter(Boolean).join('; ') || null

const keywordsOf = ({ themes, occasions, keywords }: CatalogueSong) => [
  ...new Set([...occasions, ...themes, ...keywords]),
]

const toSongWords = (song: CatalogueSong): SongWords => ({
  ...song,
  otherTitles: otherTitlesOf(song),
  keywords: keywordsOf(song),
})

function toRow(song: CatalogueSong): SongRow {
  return {
    id: song.id,
    source_id: song.sourceId,
    title: song.title,
    title_alt: otherTitlesOf(song),
    lyrics: song.lyrics,
    lyrics_excerpt: excerptOf(song),
    lyrics_expanded: song.lyricsAsSung,
    artist_name: song.author,
    composer_name: song.composer,
    language: song.language,
    source_book: song.source,
    song_number: song.number,
    hymnal_refs: null,
    keywords: keywordsOf(song).join('; '),
    source: [song.translator && `translated by ${song.translator}`, song.year].filter(Boolean).join(', '),
    version: song.version,
    updated_at: song.updatedAt,
  }
}

const toItem = ({ id, title, author }: CatalogueSong) => ({ hymn_id: id, title, artist_name: author })

/**
 * The weights of the four vectors add up to 1.45, so they don't hold a score by meaning to 1; a
 * 1.2 goes out as 1.
 */
const toResult = ({ song, score, via }: Hit) => ({
  ...toItem(song),
  lyrics_preview: excerptOf(song),
  ai_summary: song.summary,
  final_score: Math.min(score, 1),
  matched_via: via,
})

const excerptOf = ({ lyrics }: CatalogueSong) => lyrics.split('\n', 2).join(' ')

export const songs: Domain = { schema: schema + vectorSchema, openRoutes }
