/*
 * Checks how edit locks are taken, renewed, released and read, with `fetch` replaced by a mock
 * that gets its replies one at a time. The calls run through the real request code, so addresses,
 * methods and bodies are checked as they would be sent. The reading of a lock record is also
 * tested directly, without a request.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import {
  acquireCloudFileLock,
  CloudFileLockedError,
  heartbeatCloudFileLock,
  normalizeCloudFileLock,
  releaseCloudFileLock,
} from './file-lock'

const send = vi.fn<typeof fetch>()
const expiresAt = '2025-06-08T09:15:00.000Z'

beforeEach(() => {
  vi.stubGlobal('environment', { platformApiUrl: 'https://cloud.test' })
  vi.stubGlobal('fetch', send)
})

afterEach(() => vi.unstubAllGlobals())

const answer = (body: unknown, status = 200) => send.mockResolvedValueOnce(Response.json(body, { status }))

test('someone else’s lock is told apart from every other refusal', async () => {
  const refusal = {
    error: '文件正在被其他人编辑',
    lock: { locked_by: { user_id: 'u2', display_name: '张三' }, expires_at: expiresAt },
  }
  // Status 403 and a readable lock are both needed for the special error.
  answer(refusal, 403)
  const error = await acquireCloudFileLock('s 1', 'f/1', 'abc', 'Booth').catch((failure) => failure)
  expect(error).toBeInstanceOf(CloudFileLockedError)
  expect(error).toMatchObject({
    message: refusal.error,
    lock: { lockedBy: { id: 'u2', displayName: '张三' } },
  })
  // Ids are escaped: the slash in `f/1` becomes `%2F` and so doesn't split the path.
  expect(send.mock.lastCall).toMatchObject([
    'https://cloud.test/api/spaces/s%201/files/f%2F1/lock',
    { method: 'POST', body: '{"deviceName":"Booth"}' },
  ])

  // Each case lacks one condition: the first has a lock but status 409, the second has 403 but no
  // lock. Both keep the original error with its status.
  for (const [body, status] of [[refusal, 409] as const, [{ error: '没有权限' }, 403] as const]) {
    answer(body, status)
    const other = await acquireCloudFileLock('s1', 'f1', 'abc', '').catch((failure) => failure)
    expect(other).not.toBeInstanceOf(CloudFileLockedError)
    expect(other).toMatchObject({ status })
  }
  // An empty device name is left out of the body rather than sent as an empty text.
  expect(send.mock.lastCall).toMatchObject([expect.anything(), { body: '{}' }])
})

test.each([
  ['a bare id', { lockedBy: 'u1', expiresAt }, { id: 'u1', displayName: '当前用户' }],
  [
    'a record without a name',
    { lock: { user: { id: 'u1' }, expiresAt } },
    { id: 'u1', displayName: '未知用户' },
  ],
  ['a record without an id', { profile: { displayName: '张三' }, expiresAt }, undefined],
  ['a holder without an expiry', { lockedBy: 'u1', expiresAt: '' }, undefined],
  ['nothing', null, undefined],
])('reads a lock held by %s', (_name, reply, lockedBy) => {
  // An unreadable lock gives null, which `?.` turns into the undefined of the table.
  expect(normalizeCloudFileLock(reply)?.lockedBy).toEqual(lockedBy)
})

test('a renewal needs a readable expiry, a release never fails', async () => {
  answer({ expires_at: expiresAt })
  expect(await heartbeatCloudFileLock('s1', 'f1', 'abc')).toEqual({ expiresAt })
  // A number is refused, since the expiry must be a text that isn't empty.
  answer({ expiresAt: 1749374100 })
  await expect(heartbeatCloudFileLock('s1', 'f1', 'abc')).rejects.toThrow('锁续租响应无效')

  // Even a request that never gets a reply ends in false instead of a rejection.
  send.mockRejectedValueOnce(new TypeError('Failed to fetch'))
  expect(await releaseCloudFileLock('s1', 'f1', 'abc')).toBe(false)
  answer({})
  expect(await releaseCloudFileLock('s1', 'f1', 'abc', true)).toBe(true)
  expect(send.mock.lastCall?.[1]).toMatchObject({ method: 'DELETE', keepalive: true })
})
