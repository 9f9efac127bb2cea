/*
 * Puts questions through `ask` with the global `fetch` replaced by one mock, so the real routes
 * and the reading of answers run and just the network is made up. The tests share that mock: the
 * stub is taken back after each, but an implementation set without `Once` stays until another one
 * takes its place.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type Asker, ask, isAccepted, unlessRefused } from './ask'
import { files, spaces } from './files'
import { teams } from './teams'

const fetched = vi.fn<typeof fetch>()
const person: Asker = {
  server: 'https://cloud.test//',
  headers: { Authorization: 'Bearer abc' },
  patience: 15_000,
}
const askForSpaces = (asker = person) => ask(asker, spaces.list, {})

beforeEach(() => vi.stubGlobal('fetch', fetched))
afterEach(() => vi.unstubAllGlobals())

const answer = (body: string, status = 200) => fetched.mockResolvedValueOnce(new Response(body, { status }))

test('a question goes to its route, in the name of whoever asks', async () => {
  answer('{"file":{"id":"f1","name":"b"}}')
  // The blank must arrive as `%20`, and the two slashes behind the server's address as one.
  const place = { spaceId: 's 1', fileId: 'f1' }
  expect(await ask(person, files.rename, place, { name: 'b' })).toEqual({ file: { id: 'f1', name: 'b' } })
  expect(fetched.mock.lastCall).toMatchObject([
    'https://cloud.test/api/spaces/s%201/files/f1',
    { method: 'PATCH', body: '{"name":"b"}', headers: { Authorization: 'Bearer abc' } },
  ])
})

test.each([
  ['the text meant for people', '{"error":"没有权限"}', '没有权限'],
  ['JSON without a text', '{"code":7}', 'HTTP 403'],
  ['a web page', ' <h1>No</h1>', 'HTTP 403'],
])('a refusal with %s', async (_name, body, message) => {
  answer(body, 403)
  await expect(askForSpaces()).rejects.toMatchObject({ message, code: 'no-right', status: 403 })
})

test('a server that has a name is told by it, and people hear what it means', async () => {
  // With a `serverName` the server's own text stays out of the message, which names the path
  // instead.
  answer('{"error":"unread"}', 503)
  await expect(askForSpaces({ ...person, serverName: 'API' })).rejects.toMatchObject({
    message: 'API /api/spaces failed: HTTP 503',
    said: { code: 'service-unavailable' },
  })
})

test('what isn’t the server’s own answer is no answer', async () => {
  // All come with status 200: the first and the last aren't JSON, and `null` is JSON but no
  // record.
  for (const body of ['', 'null', '<h1>Hotel Wi-Fi</h1>']) {
    answer(body)
    await expect(askForSpaces()).rejects.toMatchObject({
      code: 'no-answer',
      message: '服务返回了无效数据，请稍后重试',
    })
  }
  fetched.mockRejectedValueOnce(new TypeError('Failed to fetch'))
  await expect(askForSpaces()).rejects.toMatchObject({
    code: 'no-answer',
    message: '无法连接到服务器，请检查网络连接',
  })
})

test('what is deleted is gone, whatever the server says to that', async () => {
  const member = { teamId: 't', userId: 'u' }
  // None of these holds a record, so `send` accepts them only because the route tells by status.
  for (const body of ['', 'null', 'deleted', '<p>deleted</p>']) {
    answer(body)
    await expect(ask(person, teams.removeMember, member)).resolves.toEqual({})
  }
  answer('', 403)
  await expect(ask(person, teams.removeMember, member)).rejects.toMatchObject({ code: 'no-right' })
})

test('where the reply doesn’t matter, only a refusal and silence count', async () => {
  // An empty body makes `send` fail with `no-answer`, but the failure carries status 200, and
  // `isAccepted` goes by that.
  answer('')
  expect(await isAccepted(askForSpaces())).toBe(true)
  answer('{}', 409)
  expect(await isAccepted(askForSpaces())).toBe(false)
  answer('{}', 409)
  expect(await unlessRefused(askForSpaces())).toBeUndefined()
  // Not `Once`, as two questions follow. Such a failure has no status, so both helpers pass it on.
  fetched.mockRejectedValue(new TypeError('Failed to fetch'))
  await expect(isAccepted(askForSpaces())).rejects.toThrow('无法连接')
  await expect(unlessRefused(askForSpaces())).rejects.toThrow('无法连接')
})

test('a server that takes a question and never answers is given up, but a long programme gets its time', async () => {
  vi.useFakeTimers()
  fetched.mockImplementation(
    (_address, { signal } = {}) =>
      new Promise((_resolve, reject) => signal?.addEventListener('abort', () => reject(signal.reason))),
  )
  const failed = vi.fn()
  // The time allowed is the patience plus a millisecond for every 8 bytes: 12 bytes give about 15
  // seconds, 800,011 bytes about 115. So one has failed after 20 seconds, and both after 120.
  for (const name of ['a', 'x'.repeat(800_000)]) {
    ask(person, files.rename, { spaceId: 's', fileId: 'f' }, { name }).catch(failed)
  }
  await vi.advanceTimersByTimeAsync(20_000)
  expect(failed.mock.calls).toMatchObject([[{ code: 'no-answer', message: '连接超时，请检查网络后重试' }]])
  await vi.advanceTimersByTimeAsync(100_000)
  expect(failed).toHaveBeenCalledTimes(2)
  vi.useRealTimers()
})

test('an answer that comes slowly is read to its end, and one that stops is given up', async () => {
  vi.useFakeTimers()
  const pieces = ['{"personal":"', '诗'.repeat(3), '"}'].map((piece) => new TextEncoder().encode(piece))
  const slowly =
    (last: number) =>
    (_address: unknown, { signal }: RequestInit = {}) => {
      const body = new ReadableStream({
        async start(stream) {
          // A `Response` made by hand knows nothing of the signal, so the stream itself has to
          // fail when the question is given up.
          signal?.addEventListener('abort', () => stream.error(signal.reason))
          for (const piece of pieces.slice(0, last)) {
            await new Promise((resolve) => setTimeout(resolve, 10_000))
            // In the middle of a character.
            for (const part of [piece.slice(0, 4), piece.slice(4)]) stream.enqueue(part)
          }
          if (last === pieces.length) stream.close()
        },
      })
      return Promise.resolve(new Response(body))
    }
  // The first answer takes 30 seconds, but is never silent for longer than 10. The second stops
  // after 20 and is given up 15 later, before the 40 are over.
  fetched.mockImplementationOnce(slowly(3)).mockImplementationOnce(slowly(2))
  const both = Promise.allSettled([askForSpaces(), askForSpaces()])
  await vi.advanceTimersByTimeAsync(40_000)
  expect(await both).toMatchObject([
    { status: 'fulfilled', value: { personal: '诗诗诗' } },
    { status: 'rejected', reason: { code: 'no-answer' } },
  ])
  vi.useRealTimers()
})
