/*
 * Starts the local services on a temporary folder with a handful of songs and talks to them over
 * HTTP, as the program does that keeps a copy of the catalogue. The tests share the folder and the
 * services variable, and some stop the services and start them again, so later tests meet what
 * earlier ones left behind. The helpers read the address and the key from that variable at the
 * time of each call, which is why they go on working after a restart.
 */
import { cp, mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { json } from 'node:stream/consumers'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type LocalServices, startLocalServices } from '../..'
import { startServicesForTest } from '../../people.fixture'

/** Few enough to know which one a question is after. */
const songFiles = [
  'amazing-grace.en',
  'amazing-grace.zh',
  'blessed-assurance.en',
  'blessed-assurance.zh',
  'holy-holy-holy.zh',
  'psalm-23.zh',
  'what-a-friend.en',
  'what-a-friend.zh',
  'when-i-survey.zh',
].map((name) => `${name}.txt`)
/**
 * Between 30000 and 39999, so that test processes running side by side seldom want the same port:
 * process 12345 takes 32345.
 */
const PORT = 30_000 + (process.pid % 10_000)

let folder: string
let shippedSongs: string
let services: LocalServices

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'selvane-songs-'))
  shippedSongs = join(folder, 'shipped')
  const resources = join(import.meta.dirname, '../../../resources/songs')
  for (const name of songFiles) await cp(join(resources, name), join(shippedSongs, name))
  services = await startLocalServices({ folder, port: PORT, songFolder: shippedSongs })
})

afterAll(async () => {
  // The services come first, since their database lies in the folder that is removed next.
  await services.stop()
  await rm(folder, { recursive: true })
})

/**
 * A body makes it a POST, none a GET. The key's default is worked out anew at each call, so it
 * belongs to the services that run now.
 */
async function call(path: string, body?: object, key = services.webServiceKey) {
  const response = await fetch(services.webServiceUrl + path, {
    method: body ? 'POST' : 'GET',
    headers: { 'x-api-key': key, 'Content-Type': 'application/json' },
    body: body ? JSON.stringify(body) : undefined,
  })
  return { status: response.status, ...JSON.parse(await response.text()) }
}

const search = async (query: string, search_mode = 'full', artist_names?: string[]) =>
  (await call('/api/hymns/search', { query, search_mode, top_k: 3, artist_names })).results.map(
    ({ title }: { title: string }) => title,
  )

/** The whole catalogue in small pages, as a copy of it is made. */
async function readAll(since = { version: 0, id: 0 }) {
  const rows = []
  let more = true
  while (more) {
    const { data, pagination } = await call(
      `/sync/songs?since_version=${since.version}&since_id=${since.id}&limit=4`,
    )
    rows.push(...data)
    // Version and id together mark where the last page ended. The final pair is handed back, so
    // that a later call can ask only for what has come since.
    since = { version: pagination.next_version, id: pagination.next_id }
    more = pagination.has_more
  }
  return { rows, since }
}

test('songs are given to the program with the key and to people who are signed in, and to nobody else', async () => {
  expect(await call('/sync/songs', undefined, 'guessed')).toMatchObject({
    status: 401,
    error: '服务密钥无效',
  })
  const others = await startServicesForTest()
  const { call: callAsLydia } = await others.signIn('lydia@example.org')
  expect((await callAsLydia('GET', '/sync/songs')).status).toBe(200)
  await others.dispose()
})

test.each([
  ['儿子离家出走后回头', '奇异恩典'],
  ['心里很焦虑，担子太重', '有友如耶稣'],
  ['受难节纪念主受苦', '仰望奇妙十架'],
  ['三位一体', '圣哉 圣哉 圣哉'],
  ['丧礼上唱的，走过黑暗也不害怕', '耶和华是我的牧者'],
  ['sure that I am saved', 'Blessed Assurance'],
  ['worries and loneliness', 'What a Friend We Have in Jesus'],
])('"%s" finds %s', async (query, title) => {
  expect(await search(query)).toContain(title)
})

test('words in a title come before those in the lyrics, and authors can be chosen', async () => {
  expect(await search('grace', 'keyword')).toEqual(['Amazing Grace', '奇异恩典'])
  expect((await search('恩典'))[0]).toBe('奇异恩典')
  expect(await search('耶稣', 'full', ['以撒·华滋'])).toEqual(['仰望奇妙十架'])
})

test('a copy that is kept up to date gets what is new, and a mended song keeps its id', async () => {
  const first = await readAll()
  // A song that stood on two pages would make the set smaller than the list.
  expect(new Set(first.rows.map(({ id }) => id)).size).toBe(first.rows.length)
  const grace = first.rows.find(({ source_id }) => source_id === 'amazing-grace.zh')

  // The files change while the services are down, and the next start has to notice them.
  await services.stop()
  const own = join(folder, 'songs')
  await mkdir(own)
  const mended = await readFile(join(shippedSongs, 'amazing-grace.zh.txt'), 'utf8')
  // The same file name as a shipped song: the mended text takes its place and doesn't stand beside
  // it.
  await writeFile(join(own, 'amazing-grace.zh.txt'), mended.replace('声音甘美', '声音甜美'))
  // Title, author and language equal those of the shipped psalm. Under another file name and in
  // another folder it still counts as a song of its own.
  await cp(join(shippedSongs, 'psalm-23.zh.txt'), join(own, 'our-psalm.txt'))
  services = await startLocalServices({ folder, songFolder: shippedSongs })

  const { rows } = await readAll(first.since)
  expect(rows.map(({ source_id }) => source_id)).toEqual(['amazing-grace.zh', 'our-psalm'])
  expect(rows[0]).toMatchObject({ id: grace.id, lyrics: expect.stringContaining('声音甜美') })

  // The services have lost their database.
  await services.stop()
  await rm(join(folder, 'platform.db'))
  services = await startLocalServices({ folder, songFolder: shippedSongs })
  // The old position is used on purpose. A copy made before the loss must still be sent
  // everything, so the new versions have to lie beyond the old ones; the one additional row is
  // our-psalm.
  const again = await readAll(first.since)
  expect(again.rows).toHaveLength(first.rows.length + 1)
  // The id is the same without the old database, so it can't be a mere counter kept in there.
  expect(again.rows.find(({ source_id }) => source_id === 'amazing-grace.zh').id).toBe(grace.id)
})

test('an Ollama server on this computer reads the songs once and makes the better vectors', async () => {
  let textsRead = 0
  const ollama = createServer(async (request, response) => {
    if (request.url !== '/api/embed') return response.end('Ollama is running')
    const { input } = (await json(request)) as { input: string[] }
    // Counts texts, not requests, because one request carries several texts of a song.
    textsRead += input.length
    // Three numbers for each text, a length that tells these vectors from the counted ones. The 1
    // in the middle keeps every vector from being all zeros.
    response.end(JSON.stringify({ embeddings: input.map((text) => [text.includes('恩典') ? 1 : 0, 1, 0]) }))
  })
  await new Promise<void>((resolve) => ollama.listen(0, '127.0.0.1', resolve))
  const ask = async (model: string) => (await call(`/sync/embeddings?model=${model}&limit=1`)).model_info
  const dimensionsOfQuery = async () =>
    (await call('/sync/embedding/query', { text: '恩典' })).embedding.length

  const before = await ask('')
  expect(await dimensionsOfQuery()).toBe(before.dimensions)
  vi.stubEnv('OLLAMA_BASE_URL', `http://127.0.0.1:${(ollama.address() as AddressInfo).port}`)
  // Names the model that the caller still holds. The answer announces the better one, but the
  // caller's own stays noted as the one that questions are made for.
  const after = await ask(before.current_model)
  expect(after).toEqual({ dimensions: 3, current_model: 'qwen3-embedding:0.6B', requires_full_resync: true })
  // Until the new ones have been fetched, questions still have to fit the old ones.
  expect(await dimensionsOfQuery()).toBe(before.dimensions)
  // Asking for the new model by name is what switches the questions over, as the next check but
  // one shows.
  const { data } = await call(`/sync/embeddings?model=${after.current_model}&limit=100`)
  expect(data[0].summary_vector).toHaveLength(3)
  expect(await dimensionsOfQuery()).toBe(3)

  await services.stop()
  // The learned set is gone from memory now, but the noted model name is in the database, so a
  // question goes straight to the Ollama server.
  services = await startLocalServices({ folder, songFolder: shippedSongs })
  // The client needs a moment to see that its old connections are gone.
  await vi.waitFor(async () => expect(await dimensionsOfQuery()).toBe(3))
  // Taken after the questions above, since each of them is a text that the server reads as well.
  const readBefore = textsRead
  expect((await ask(after.current_model)).requires_full_resync).toBe(false)
  // The vectors are found again by model, song id and version, so no song is read a second time.
  expect(textsRead).toBe(readBefore)

  // It has been ended since: then counted words have to do.
  ollama.closeAllConnections()
  // The callback comes only when no connection is left, so those kept open had to be closed first.
  // The search below then fails to embed its question and falls back to counted words.
  await new Promise((resolve) => ollama.close(resolve))
  expect(await search('心里很焦虑，担子太重')).toContain('有友如耶稣')
})
