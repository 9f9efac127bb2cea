/*
 * Checks how a request to the platform is put together and how good replies, refusals and silence
 * come back to the caller. `fetch` is one mock that a test primes before it asks, so nothing
 * leaves the machine. Where `platformFetch` and `requestPlatform` differ, both get the same reply
 * and the two results are compared.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { platformFetch, requestPlatform } from './platform-fetch'

const send = vi.fn<typeof fetch>()

beforeEach(() => {
  // The two slashes are on purpose: joined with `/api/spaces?from=1`, a single one may remain.
  vi.stubGlobal('environment', { platformApiUrl: 'https://cloud.test//' })
  vi.stubGlobal('fetch', send)
})

afterEach(() => vi.unstubAllGlobals())

/**
 * Primes one reply, and one request uses it up. A `Response` body can be read only once, so a test
 * that asks twice calls this twice.
 */
const answer = (body: string | null, status = 200, statusText = '') =>
  send.mockResolvedValueOnce(new Response(body, { status, statusText }))

test('a request goes to the joined address with the token and as JSON, whatever headers were given', async () => {
  answer('{"files":[]}')
  const options = {
    token: 'abc',
    method: 'PATCH',
    body: '{}',
    headers: { 'content-type': 'text/plain', 'x-a': '1' },
  }
  expect(await platformFetch('/api/spaces?from=1', options)).toEqual({ files: [] })

  // The signal is made anew for each request and is taken out. What is left is compared exactly,
  // so a `token` handed on to `fetch` would fail the test.
  const [address, { headers, signal: _signal, ...init } = {}] = send.mock.lastCall ?? []
  expect(address).toBe('https://cloud.test/api/spaces?from=1')
  expect(init).toEqual({ method: 'PATCH', body: '{}' })
  expect(Object.fromEntries(headers as Headers)).toEqual({
    authorization: 'Bearer abc',
    'content-type': 'application/json',
    'x-a': '1',
  })
})

// The last two columns are the messages of `platformFetch` and `requestPlatform`. For `{"code":7}`
// the first finds no `error` and builds `HTTP 403`, while the second falls back to the status
// text.
test.each([
  ['the text meant for people', '{"error":"没有权限"}', '没有权限', '没有权限'],
  ['JSON without a text', '{"code":7}', 'HTTP 403', 'Forbidden'],
  ['a web page', '<h1>No</h1>', 'Forbidden', 'Forbidden'],
])('a refusal with %s', async (_name, body, forScreens, forLocks) => {
  answer(body, 403, 'Forbidden')
  await expect(platformFetch('api/spaces')).rejects.toMatchObject({ message: forScreens, code: 'no-right' })
  answer(body, 403, 'Forbidden')
  await expect(requestPlatform('api/spaces', 'abc')).rejects.toMatchObject({ message: forLocks, status: 403 })
})

test('only `requestPlatform` takes replies that are empty or plain text', async () => {
  answer('')
  expect(await requestPlatform('api/lock', 'abc')).toBeNull()
  answer('released')
  expect(await requestPlatform('api/lock', 'abc')).toBe('released')
  for (const body of ['', '<h1>Hotel Wi-Fi</h1>']) {
    answer(body)
    await expect(platformFetch('api/lock')).rejects.toThrow('服务返回了无效数据，请稍后重试')
  }
})

test('a platform that takes a request and never answers is given up, but a long programme gets its time', async () => {
  vi.useFakeTimers()
  const silent = (_address: unknown, { signal }: RequestInit = {}) =>
    new Promise<Response>((_resolve, reject) =>
      signal?.addEventListener('abort', () => reject(signal.reason)),
    )
  const failed = vi.fn()
  // Without a body the wait is 15,000 ms. Five million characters add 5,000,000 / 50 = 100,000 ms,
  // so the second request ends at 115,000: still open after 20,000, given up by 120,000.
  for (const body of [undefined, 'x'.repeat(5_000_000)]) {
    send.mockImplementationOnce(silent)
    platformFetch('api/spaces', { body }).catch(failed)
  }
  await vi.advanceTimersByTimeAsync(20_000)
  expect(failed.mock.calls).toMatchObject([[{ code: 'no-answer', message: '连接超时，请检查网络后重试' }]])
  await vi.advanceTimersByTimeAsync(100_000)
  expect(failed).toHaveBeenCalledTimes(2)
  vi.useRealTimers()
})

test('a platform that isn’t there is told in words for people', async () => {
  send.mockRejectedValueOnce(new TypeError('Failed to fetch'))
  await expect(platformFetch('api/spaces')).rejects.toMatchObject({
    code: 'no-answer',
    message: '无法连接到服务器，请检查网络连接',
  })
})
