/*
 * Runs ensureResourceInSpace against an HTTP server on the loopback, which plays both the platform
 * and its storage. Each test sets replies in `answers`, places files, then checks the returned
 * reference, the error or the calls kept in `requests`. What the tested module remembers outlives
 * a single test, so cases keep apart by file content or space id, while replies and recorded calls
 * start afresh.
 */
import { createHash } from 'node:crypto'
import { truncate } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { CloudResourceRef } from '../../bridge/records'
import { setUpTestFolder } from '../programs/programme.fixture'
import { ensureResourceInSpace } from './space-resources'

const { media } = setUpTestFolder()

/** What the platform answers, by path; the storage takes everything. */
let answers: Record<string, unknown>
let requests: { readonly call: string; readonly body: string }[]
const platform = createServer(async (request, response) => {
  const { pathname } = new URL(request.url ?? '', address())
  requests.push({ call: `${request.method} ${request.url}`, body: await text(request) })
  // Looked up without the query, so a token in the address plays no part. A path with no entry
  // gets 200 and {}, which lets uploads succeed; 'refused' gives 403 with a text that repeats the
  // upload token.
  const answer = answers[pathname]
  response.statusCode = answer === 'refused' ? 403 : 200
  response.end(answer === 'refused' ? 'no permit-1 for you' : JSON.stringify(answer ?? {}))
})
/**
 * Port 0 lets the system choose, so the address is known only once listening has begun.
 */
const address = () => `http://127.0.0.1:${(platform.address() as AddressInfo).port}`
beforeAll(() => new Promise<void>((resolve) => platform.listen(0, '127.0.0.1', resolve)))
afterAll(() => void platform.close())
beforeEach(() => {
  requests = []
  answers = {
    '/api/resources/upload-shared': {
      action: 'upload',
      signedUrl: `${address()}/storage/v1/object/upload/sign/space-resources/x?token=permit-1`,
      token: 'permit-1',
    },
    '/api/resources/confirm-upload': { fileId: 'file-1' },
  }
})

/**
 * The slash at the end must not double in the requested paths.
 */
const place = (path: string, space: string) =>
  ensureResourceInSpace(path, space, 'image', 'login', `${address()}/`)
const calls = () => requests.map(({ call }) => call)

test('a file is sent once, and every space gets a reference of its own', async () => {
  const path = await media('湖 #1.JPG')
  const content = 'content of 湖 #1.JPG'
  const checksum = createHash('md5').update(content).digest('hex')
  const storagePath = `${checksum.slice(0, 2)}/${checksum}.JPG`
  const size = Buffer.byteLength(content)

  const ref = await place(path, 'one')
  expect(ref).toEqual({
    bucket: 'space-resources',
    checksum,
    ext: '.JPG',
    fileId: 'file-1',
    spaceId: 'one',
    size,
    filename: '湖 #1.JPG',
  })
  // The signed address ends in x, yet the bytes go to a path built from the checksum and the
  // extension as it was written.
  expect(calls()).toEqual([
    'POST /api/resources/upload-shared',
    `PUT /storage/v1/object/upload/sign/space-resources/${storagePath}?token=permit-1`,
    'POST /api/resources/confirm-upload',
  ])
  expect(JSON.parse(requests[0].body)).toEqual({
    checksum,
    ext: '.JPG',
    size,
    mimeType: 'image/jpeg',
    spaceId: 'one',
  })
  expect(requests[1].body).toBe(content)

  requests = []
  // The very same object, without a call: within 30 seconds of the first placing, the platform
  // isn't asked whether it still has the file.
  expect(await place(path, 'one')).toBe(ref)
  expect(calls()).toEqual([])
  // Another space is another key, so the file is announced again; 'exists' spares the PUT but not
  // the confirmation.
  answers['/api/resources/upload-shared'] = { action: 'exists' }
  answers['/api/resources/confirm-upload'] = { fileId: 'file-2' }
  expect(await place(path, 'two')).toMatchObject({ fileId: 'file-2', spaceId: 'two' })
  expect(calls()).toEqual(['POST /api/resources/upload-shared', 'POST /api/resources/confirm-upload'])
})

test.each([
  ['content', (ref: CloudResourceRef) => ({ missing: [ref.checksum] })],
  [
    'file, though another space has its content',
    ({ fileId }: CloudResourceRef) => ({ missing: [], gone: [fileId] }),
  ],
])('a %s that a restored platform no longer has is placed again', async (what, lost) => {
  const path = await media('雪山.jpg')
  const ref = await place(path, what)
  // Only the clock is faked, so network timers run on. One minute outlasts the 30 seconds in which
  // a space isn't asked again.
  vi.useFakeTimers({ toFake: ['Date'] })
  vi.setSystemTime(Date.now() + 60_000)
  const again = () => place(path, what)
  answers['/api/resources/resolve'] = { resolved: {}, missing: [] }
  expect(await again()).toBe(ref)

  vi.setSystemTime(Date.now() + 60_000)
  answers['/api/resources/resolve'] = { resolved: {}, ...lost(ref) }
  answers['/api/resources/confirm-upload'] = { fileId: 'file-3' }
  // Placing a new file must not renew the expired period, or the next call would return the old
  // reference unasked.
  await place(await media('新照片.jpg'), what)
  expect(await again()).toMatchObject({ fileId: 'file-3' })
  vi.useRealTimers()
})

test('a film has the time that a poor line needs for it', async () => {
  const path = await media('长片.mp4')
  const size = 20_000_000
  await truncate(path, size)
  const nobody = 'http://127.0.0.1:1/storage/v1/object/upload/sign/space-resources/x'
  answers['/api/resources/upload-shared'] = { action: 'upload', signedUrl: nobody, token: 'permit-1' }
  const patience = vi.spyOn(AbortSignal, 'timeout')
  await expect(place(path, 'one')).rejects.toThrow('上传资源失败')
  // One megabit a second is 125 bytes a millisecond: 20,000,000 bytes need 160,000 ms, more than
  // the usual 120,000.
  const bytesInMs = 1_000_000 / 8 / 1000
  expect(Math.max(...patience.mock.calls.flat())).toBeGreaterThan(size / bytesInMs)
})

test.each([
  ['/api/resources/upload-shared', /^upload-shared 失败: 403 no permit-1 for you$/],
  ['/api/resources/confirm-upload', /^确认上传失败: 403 /],
  // People send this one away, and the permission is still good.
  [
    'storage',
    /^上传资源失败: no … for you\nsignedUrl=http:[^?]+x\nbaseUrl=.*upload=error status=403 code=$/s,
  ],
])('a refusal of %s says where and why', async (path, message) => {
  // The lengths 28, 29 and 7 give each case content of its own.
  const file = await media(`refused/${path.length}.pdf`)
  const checksum = createHash('md5').update(`content of refused/${path.length}.pdf`).digest('hex')
  const storage = `/storage/v1/object/upload/sign/space-resources/${checksum.slice(0, 2)}/${checksum}.pdf`
  // The storage is refused by the object's full path, which is why the checksum is worked out
  // beforehand.
  answers[path === 'storage' ? storage : path] = 'refused'
  await expect(place(file, 'one')).rejects.toThrow(message)
})
