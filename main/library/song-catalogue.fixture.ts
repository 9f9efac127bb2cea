import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { json } from 'node:stream/consumers'
import { afterAll, afterEach, beforeAll, beforeEach, vi } from 'vitest'
import { startPlatform } from '../cloud/platform'
import { closeAllDbs } from '../db/gateway'
import { setDataFolders } from '../own-folders'
import { buildWorkerForTests } from '../workers/build.fixture'
import { disposeSongWorkers } from './song-workers'

/** What the web service answers: a status for a refusal, a text for a page that is no JSON, anything else as JSON. */
type Answer = number | string | object

export interface Question {
  readonly path: string
  readonly query: URLSearchParams
  readonly body?: Record<string, unknown>
}

/**
 * A web service that answers as the test tells it to, with an Ollama server under `/ollama`, and a fresh folder for the
 * databases.
 */
export function setUpSongCatalogue() {
  let answer: (question: Question) => Answer = () => 404
  const questions: string[] = []
  const server = createServer(async (request, response) => {
    const { pathname: path, searchParams: query } = new URL(request.url!, 'http://localhost')
    questions.push(request.url!)
    const body = request.method === 'POST' ? ((await json(request)) as Record<string, unknown>) : undefined
    const answered =
      path.startsWith('/ollama') || request.headers['x-api-key'] === 'the-key'
        ? answer({ path, query, body })
        : 401
    if (typeof answered === 'number') response.writeHead(answered).end()
    else response.end(typeof answered === 'string' ? answered : JSON.stringify(answered))
  })
  // On a busy machine a connection may lie idle for long, and would be closed just as it is used again.
  server.keepAliveTimeout = 60_000
  let folder = ''

  beforeAll(async () => {
    await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
    vi.stubEnv('PLATFORM_API_URL', `http://127.0.0.1:${(server.address() as AddressInfo).port}`)
    vi.stubEnv('WEB_SERVICE_KEY', 'the-key')
    vi.stubEnv('OLLAMA_BASE_URL', `${process.env.PLATFORM_API_URL}/ollama/`)
    await startPlatform('')
    await buildWorkerForTests('song-storing-worker')
  })
  afterAll(() => {
    server.closeAllConnections()
    server.close()
  })
  beforeEach(() => {
    folder = mkdtempSync(join(tmpdir(), 'selvane-songs-'))
    setDataFolders({ userData: folder })
    questions.length = 0
    for (const level of ['log', 'warn', 'error'] as const)
      vi.spyOn(console, level).mockImplementation(() => {})
  })
  afterEach(() => {
    disposeSongWorkers()
    closeAllDbs()
    setDataFolders({})
    rmSync(folder, { recursive: true })
    vi.restoreAllMocks()
  })

  return {
    /** what was asked, as path and query */
    questions: questions as readonly string[],
    answerWith(next: typeof answer) {
      answer = next
    },
  }
}

export const songRow = (id: number, fields: Readonly<Record<string, unknown>> = {}) => ({
  id,
  version: 1,
  title: `歌 ${id}`,
  ...fields,
})

type Row = { readonly version: number; readonly id?: number; readonly song_id?: number }

/** A page as the service gives it, with a cursor on its last row. */
export function pageOf(data: readonly Row[], has_more = false) {
  const last = data.at(-1)
  return {
    data,
    pagination: { has_more, next_version: last?.version ?? 0, next_id: last?.id ?? last?.song_id ?? 0 },
  }
}
