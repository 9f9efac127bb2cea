/*
 * Drives the download queue against a real HTTP server on the loopback address and checks the file
 * on disk, the requests sent and the progress told. A test calls begin() for a queue with its own
 * destination, puts scripted replies into `answers` and enqueues through start(); the server takes
 * a reply for each request and logs the request in `requests`. Both arrays are shared and reset
 * before each test, so the tests can't run side by side.
 */
import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { DownloadProgress } from '../../bridge/records'
import { setUpTestFolder } from '../programs/programme.fixture'
import { DownloadManager } from './download-manager'

const { at } = setUpTestFolder()

/**
 * The bytes run from 0 to 250 and start over. Round offsets don't line up with that cycle, so a
 * piece stored at the wrong place shows in the comparison.
 */
const FILE = Buffer.from(Array.from({ length: 300_000 }, (_, i) => i % 251))
const md5 = createHash('md5').update(FILE).digest('hex')
const sha256 = createHash('sha256').update(FILE).digest('hex')

type Answer = (response: ServerResponse, request: IncomingMessage) => unknown

/** What the server does at each request of a test; its last answer goes on. */
let answers: Answer[] = []
let requests: string[] = []
const server = createServer((request, response) => {
  // Trimmed because a request without a Range header would end in a space: it reads '/file', a
  // resumed one '/file bytes=1000-'.
  requests.push(`${request.url} ${request.headers.range ?? ''}`.trim())
  const answer = answers.length > 1 ? answers.shift() : answers[0]
  answer?.(response, request)
})
/**
 * A function, because port 0 lets the system choose and the number is known only once the server
 * listens.
 */
const url = () => `http://127.0.0.1:${(server.address() as AddressInfo).port}/file`
beforeAll(() => new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve)))
afterAll(() => {
  server.closeAllConnections()
  server.close()
})
beforeEach(() => {
  answers = [whole]
  requests = []
})

const whole: Answer = (response) => response.writeHead(200, { 'Content-Length': FILE.length }).end(FILE)
const status =
  (code: number, headers = {}): Answer =>
  (response) =>
    response.writeHead(code, headers).end('not the file')
/**
 * Needs a Range header, as `from` is NaN without one. For 'bytes=1000-' it answers 'bytes
 * 1000-299999/300000' and sends 299,000 bytes.
 */
const rest: Answer = (response, { headers }) => {
  const from = Number(/\d+/.exec(headers.range ?? '')?.[0])
  const range = `bytes ${from}-${FILE.length - 1}/${FILE.length}`
  response.writeHead(206, { 'Content-Range': range, 'Content-Length': FILE.length - from })
  response.end(FILE.subarray(from))
}
const half: Answer = (response) => {
  response.writeHead(200, { 'Content-Length': FILE.length })
  response.write(FILE.subarray(0, 100_000), () => response.destroy())
}
/**
 * One byte arrives and the connection stays open; tests see from bytesDownloaded being 1 that the
 * transfer is under way.
 */
const never: Answer = (response) => void response.writeHead(200, { 'Content-Length': FILE.length }).write('a')

let count = 0
/** A queue with a destination of its own and the beginning of a file from an earlier run. */
async function begin(partial?: Buffer, idleTimeoutMs?: number) {
  // Retries wait 1 and 2 ms instead of seconds. An undefined idle timeout falls back to the
  // constructor's default of 30 seconds.
  const queue = new DownloadManager(1, idleTimeoutMs)
  const told: DownloadProgress[] = []
  queue.on('progress', (progress) => told.push(progress))
  const destPath = at('downloads', `${++count}`, 'file')
  if (partial) {
    // An empty buffer gets here too: it makes the folder, so that a test can put an old file
    // there, and leads to no range request.
    await mkdir(at('downloads', `${count}`), { recursive: true })
    await writeFile(`${destPath}.tmp`, partial)
  }
  const start = (more = {}) =>
    queue.enqueue({ id: 'a', url: url(), destPath, expectedChecksum: md5, ...more })
  return { queue, told, destPath, start }
}

test.each([
  ['all goes well', undefined, [whole], ['/file']],
  ['the rest of a file is asked for', FILE.subarray(0, 1000), [rest], ['/file bytes=1000-']],
  ['the server knows no ranges', FILE.subarray(0, 1000), [whole], ['/file bytes=1000-']],
  ['the file was whole already', FILE, [status(416), whole], ['/file bytes=300000-', '/file']],
  [
    'the server sends another piece',
    FILE.subarray(0, 9),
    [status(206, { 'Content-Range': 'bytes 5-10/11' }), whole],
    ['/file bytes=9-', '/file'],
  ],
  ['the connection breaks', undefined, [half, rest], ['/file', '/file bytes=[1-9]\\d+-']],
  ['the server hiccups', undefined, [status(500), status(304), whole], ['/file', '/file', '/file']],
  [
    'the file has moved, and the new place fails once',
    undefined,
    [status(302, { Location: '/new' }), status(500), whole],
    ['/file', '/new', '/new'],
  ],
  ['what is here belongs to another file', Buffer.from('xx'), [rest, whole], ['/file bytes=2-', '/file']],
])('a file is whole in the end when %s', async (_case, partial, given, expected) => {
  const { queue, told, destPath, start } = await begin(partial)
  answers = [...given]
  await queue.waitForTask(start())
  expect((await readFile(destPath)).equals(FILE)).toBe(true)
  expect(existsSync(`${destPath}.tmp`)).toBe(false)
  // The entries are patterns, since how much of `half` arrives before the break isn't fixed. After
  // 'xx' the second request has no range because verify() deletes a partial file with the wrong
  // checksum.
  expect(requests).toEqual(expected.map((request) => expect.stringMatching(`^${request}$`)))
  expect(told.at(-1)).toMatchObject({ status: 'done', progress: 100, bytesDownloaded: FILE.length })
  expect(told.at(-1)?.totalBytes).toBe(FILE.length)
  expect(Math.max(...told.map(({ progress }) => progress))).toBe(100)
})

test.each<[string, Answer, object, string, number?]>([
  ['a missing file', status(404), {}, 'HTTP 404'],
  ['an endless redirect', status(302, { Location: '/file' }), {}, 'Too many redirects'],
  [
    'another file',
    whole,
    { expectedChecksum: md5.replace(/^./, 'x') },
    `Checksum mismatch: expected x${md5.slice(1)}, got ${md5}`,
  ],
  ['a checksum in capitals', whole, { expectedChecksum: sha256.toUpperCase() }, 'Checksum mismatch'],
  ['a server that falls silent', never, {}, 'Request timeout', 200],
])(
  '%s is given up after three attempts, and the old file stays',
  async (_case, answer, more, message, idleTimeoutMs) => {
    const { queue, told, destPath, start } = await begin(Buffer.alloc(0), idleTimeoutMs)
    await writeFile(destPath, 'old')
    answers = [answer]
    vi.mocked(console.warn).mockClear()
    await expect(queue.waitForTask(start(more))).rejects.toThrow(message)
    // The first two failures warn and retry, the third is reported as the error.
    expect(console.warn).toHaveBeenCalledTimes(2)
    expect(told.at(-1)).toMatchObject({ status: 'error', error: expect.stringContaining(message) })
    expect(await readFile(destPath, 'utf8')).toBe('old')
    // Asked after the end, waitForTask() answers from the stored error, no longer from an event.
    await expect(queue.waitForTask('a')).rejects.toThrow(message)
  },
)

test('two files come at a time, and a cancelled one leaves no trace', async () => {
  const { queue, told, destPath, start } = await begin(Buffer.alloc(0))
  await writeFile(destPath, 'old')
  answers = [never]
  start()
  // Each has its own destination: with a shared one they would wait for each other and not for the
  // limit of two.
  for (const id of ['b', 'c', 'd']) start({ id, destPath: `${destPath}-${id}` })
  await vi.waitFor(() => expect(requests).toHaveLength(2))
  await vi.waitFor(() => expect(queue.getTask('a')?.bytesDownloaded).toBe(1))
  expect(queue.getAllTasks().map(({ status }) => status)).toEqual([
    'downloading',
    'downloading',
    'pending',
    'pending',
  ])

  // A pending download is reported as cancelled at once; a running one, below, ends without an
  // event.
  queue.cancel('c')
  expect(told.filter(({ taskId }) => taskId === 'c')).toMatchObject([{ status: 'cancelled' }])
  const before = told.length
  queue.cancel('a')
  await vi.waitFor(() => expect(existsSync(`${destPath}.tmp`)).toBe(false))
  expect(told.slice(before).filter(({ taskId }) => taskId === 'a')).toEqual([])
  expect(await readFile(destPath, 'utf8')).toBe('old')
  await expect(queue.waitForTask('a')).rejects.toThrow('Download cancelled')
  // `d` may have moved up into the free place by now; cancel() takes it in either state.
  queue.cancel('b')
  queue.cancel('d')
})

test('a file asked for again right after its cancellation waits for the old transfer to clear up', async () => {
  const { queue, destPath, start } = await begin()
  answers = [never, whole]
  start()
  await vi.waitFor(() => expect(queue.getTask('a')?.bytesDownloaded).toBe(1))
  queue.cancel('a')
  // The destination stays in `running` until the old transfer has deleted its .tmp file. Started
  // earlier, the new one could lose its own .tmp to that deletion.
  await queue.waitForTask(start())
  expect((await readFile(destPath)).equals(FILE)).toBe(true)
})
