import express, { type Request, Router } from 'express'
import { requireServiceKey } from '../../access'
import { Refusal, requiredText } from '../../http'
import type { Domain, Platform } from '../../platform'
import { type CatalogueSong, readCatalogue, schema } from './catalogue'
import { type Hit, searchByMeaning, searchByWords } from './search'
import { createVectorSets, schema as vectorSchema } from './vector-sets'

const LARGEST_PAGE = 500

/** The song catalogue: whole, for those who keep a copy, and as a search for those who ask each time. */
function openRoutes(platform: Platform): Router {
  // The files are read when somebody first asks: the program's start doesn't wait for them.
  let catalogue: readonly CatalogueSong[] | undefined
  const songs = () => {
    catalogue ??= readCatalogue(platform)
    return catalogue
  }
  const vectors = createVectorSets(platform.database, songs)

  const router = Router()
  router.use(['/sync', '/api/hymns'], requireServiceKey(platform), express.json())

  router.get('/sync/songs', (request, response) => {
    response.json(pageOf(songs(), request, toRow))
  })
  router.get('/sync/embeddings', async (request, response) => {
    // A single row is asked for to learn which model there is.
    if (request.query.limit === '1') await vectors.prepare()
    const set = vectors.setFor(request.query.model)
    const page = pageOf(songs(), request, (song) => {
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
    const model_info = {
      dimensions,
      current_model: model,
      requires_full_resync: request.query.model !== model,
    }
    response.json({ model_info, ...page })
  })
  router.post('/sync/embedding/query', async (request, response) => {
    response.json({ embedding: await vectors.embed(requiredText(request.body, 'text')) })
  })

  router.get('/api/hymns/artists', (_request, response) => {
    const counts = new Map<string, number>()
    for (const { author } of songs()) counts.set(author, (counts.get(author) ?? 0) + 1)
    response.json([...counts].sort().map(([artist_name, song_count]) => ({ artist_name, song_count })))
  })
  router.get('/api/hymns/songs', (request, response) => {
    const size = countFrom(request.query.size, 100)
    const items = songs()
      .filter(({ author }) => author === request.query.artist)
      .sort((one, other) => (one.title < other.title ? -1 : 1))
      .slice(0, size)
      .map((song) => ({ ...toItem(song), lyrics_excerpt: excerptOf(song) }))
    response.json({ items })
  })
  router.get('/api/hymns/songs/:id', (request, response) => {
    const song = songs().find(({ id }) => String(id) === request.params.id)
    if (!song) throw new Refusal(404, '歌曲不存在')
    const { id: _, artist_name: __, ...row } = toRow(song)
    response.json({ ...toItem(song), ...row })
  })
  router.post('/api/hymns/search', async (request, response) => {
    const query = requiredText(request.body, 'query')
    const { search_mode, top_k, artist_names } = request.body
    const authors = Array.isArray(artist_names) && artist_names.length > 0 ? artist_names : undefined
    const among = songs().filter(({ author }) => !authors || authors.includes(author))
    const found = searchByWords(among, query)
    if (search_mode !== 'keyword') {
      const known = new Set(found.map(({ song }) => song.id))
      const { vectorsOf, wanted } = await vectors.ask(query)
      const byMeaning = searchByMeaning(among, vectorsOf, wanted)
      found.push(...byMeaning.filter(({ song }) => !known.has(song.id)))
    }
    response.json({ results: found.slice(0, countFrom(top_k, 50)).map(toResult) })
  })
  return router
}

/** The songs after the cursor that the request names, and the cursor behind them. */
function pageOf<Row>(
  songs: readonly CatalogueSong[],
  { query }: Request,
  toRow: (song: CatalogueSong) => Row,
) {
  const [sinceVersion, sinceId] = [Number(query.since_version) || 0, Number(query.since_id) || 0]
  const limit = Math.min(countFrom(query.limit, LARGEST_PAGE), LARGEST_PAGE)
  const rest = songs.filter(
    ({ version, id }) => version > sinceVersion || (version === sinceVersion && id > sinceId),
  )
  const page = rest.slice(0, limit)
  const last = page.at(-1) ?? { version: sinceVersion, id: sinceId }
  return {
    data: page.map(toRow),
    pagination: { has_more: rest.length > limit, next_version: last.version, next_id: last.id },
  }
}

function toRow(song: CatalogueSong) {
  return {
    id: song.id,
    source_id: song.sourceId,
    title: song.title,
    title_alt: song.otherTitle,
    lyrics: song.lyrics,
    lyrics_excerpt: excerptOf(song),
    lyrics_expanded: song.lyricsAsSung,
    artist_name: song.author,
    composer_name: song.composer,
    language: song.language,
    source_book: song.source,
    song_number: song.number,
    hymnal_refs: null,
    source: [song.translator && `translated by ${song.translator}`, song.year].filter(Boolean).join(', '),
    version: song.version,
    updated_at: song.updatedAt,
  }
}

const toItem = ({ id, title, author }: CatalogueSong) => ({ hymn_id: id, title, artist_name: author })

const toResult = ({ song, score, via }: Hit) => ({
  ...toItem(song),
  lyrics_preview: excerptOf(song),
  ai_summary: song.summary,
  final_score: Math.min(score, 1),
  matched_via: via,
})

const excerptOf = ({ lyrics }: CatalogueSong) => lyrics.split('\n', 2).join(' ')

function countFrom(value: unknown, otherwise: number): number {
  const count = Math.floor(Number(value))
  return count > 0 ? count : otherwise
}

export const songs: Domain = { schema: schema + vectorSchema, openRoutes }
