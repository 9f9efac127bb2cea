/*
 * Runs the storage services over HTTP. Tests reserve a place for a file, send its bytes either
 * with one PUT to the signed address or in pieces by the tus protocol, and confirm them as a
 * version; reading goes through a download address asked for anew. The services, the signed-in
 * person and the address of their personal space are made once and shared, so each test reserves
 * places of its own. Where time matters the clock is moved by fake timers, which have to be taken
 * back before the next test.
 */
import { randomBytes } from 'node:crypto'
import { readdir } from 'node:fs/promises'
import { request } from 'node:http'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import * as tus from 'tus-js-client'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type Person, type ServicesForTest, startServicesForTest } from '../people.fixture'

const HOUR_MS = 60 * 60 * 1000
/**
 * A PATCH without this content type is expected to answer 403 below, even when its offset is
 * right.
 */
const CHUNK = { 'Content-Type': 'application/offset+octet-stream' }

let services: ServicesForTest
let lydia: Person
let space: string

beforeAll(async () => {
  services = await startServicesForTest()
  lydia = await services.signIn('lydia@example.org')
  space = `/api/spaces/${(await lydia.call('GET', '/api/spaces')).body.personal[0].id}`
})
afterAll(() => services.dispose())

/**
 * Returns the server's answer together with two helpers bound to it. The status isn't looked at
 * here, so a refused reservation shows only later, through fields that are undefined.
 */
async function reserve(size: number, name = 'film.mp4') {
  const { body } = await lydia.call('POST', `${space}/files/upload-url`, { name, type: 'video', size })
  return {
    ...body,
    // Names the announced size, not what was really sent, so a test can send less and see the
    // confirmation refused.
    confirm: () =>
      lydia.call('POST', `${space}/files/${body.fileId}/versions`, {
        version: body.version,
        storagePath: body.storagePath,
        size,
      }),
    read: async () => {
      const { url } = (await lydia.call('GET', `${space}/files/${body.fileId}/download`)).body
      return Buffer.from(await (await fetch(url)).arrayBuffer())
    },
  }
}

test('what a file’s history holds is never written over, and what waits to be confirmed outlives a deletion', async () => {
  const send = async (bytes: string) => {
    // The length counts characters, which equals the bytes sent only as long as the text is ASCII.
    const place = await reserve(bytes.length)
    const put = (body: string) => fetch(place.signedUrl, { method: 'PUT', body })
    await put(bytes)
    return { ...place, put }
  }
  const kept = await send('first')
  const waiting = await send('later')
  await kept.confirm()
  // The answer to this second PUT doesn't matter; what counts is that the next read still gives
  // 'first'.
  await kept.put('other')
  expect(String(await kept.read())).toBe('first')
  // At this moment the bytes of the other file are there but no version names them yet. The
  // deletion must not take them along.
  await lydia.call('DELETE', `${space}/files/${kept.fileId}`)
  expect((await waiting.confirm()).status).toBe(200)
})

test('a client of the open protocol sends a file in pieces', async () => {
  const film = randomBytes(700_000)
  const place = await reserve(film.length)
  await new Promise<void>((resolve, reject) => {
    // A stream doesn't tell its length, so the size and a finite piece size have to be given.
    // 700,000 bytes go as 300,000 with the creation, then 300,000, then 100,000.
    new tus.Upload(Readable.from([film]), {
      endpoint: place.resumableEndpoint,
      uploadSize: film.length,
      chunkSize: 300_000,
      uploadDataDuringCreation: true,
      headers: { 'x-signature': place.token },
      metadata: { contentType: 'video/mp4' },
      onSuccess: () => resolve(),
      onError: reject,
    }).start()
  })
  expect((await place.confirm()).status).toBe(200)
  expect((await place.read()).equals(film)).toBe(true)
})

test('what came before a broken line counts, also when the permission has run out meanwhile', async () => {
  const film = randomBytes(200_000)
  const place = await reserve(film.length)
  const headers = { 'Tus-Resumable': '1.0.0', 'x-signature': place.token }
  const created = await fetch(place.resumableEndpoint, {
    method: 'POST',
    headers: { ...headers, 'Upload-Length': String(film.length) },
  })
  const address = created.headers.get('location') as string
  // Gives the status and the offset as a pair; the offset is null when the answer has no such
  // header.
  const ask = async (method: string, more = {}, body?: Buffer) => {
    const answer = await fetch(address, {
      method,
      headers: { ...headers, ...more },
      body: body && new Uint8Array(body),
    })
    return [answer.status, answer.headers.get('upload-offset')]
  }

  // The line breaks after a part; the client comes back while the server still waits for the rest.
  const broken = request(address, {
    method: 'PATCH',
    headers: { ...headers, ...CHUNK, 'Upload-Offset': '0' },
  })
  broken.on('error', () => {})
  // The callback tells that the bytes were handed on, not that the server has stored them. The
  // request is never ended, so the server goes on waiting for the rest.
  await new Promise((resolve) => broken.write(film.subarray(0, 70_000), resolve))
  // Asks again until the server itself reports 70,000 bytes. Hanging up earlier could lose some of
  // them and make the offset uncertain.
  const offset = await vi.waitFor(async () => {
    const [, received] = await ask('HEAD')
    expect(received).toBe('70000')
    return 70_000
  })
  broken.destroy()

  // Only the date is faked, so the timers that connections rely on keep running.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 25 * HOUR_MS })
  try {
    // Offset 5 is not the 70,000 that the server has, so nothing is taken.
    expect(await ask('PATCH', { ...CHUNK, 'Upload-Offset': '5' }, film)).toEqual([409, null])
    expect(await ask('PATCH', { 'Upload-Offset': String(offset) }, film)).toEqual([403, null])
    const rest = film.subarray(offset)
    // 70,000 bytes from before the break and 130,000 now make the announced 200,000, although a
    // new PUT with the same permission is refused as expired just below.
    expect(await ask('PATCH', { ...CHUNK, 'Upload-Offset': String(offset) }, rest)).toEqual([204, '200000'])
    const refused = await fetch(place.signedUrl, { method: 'PUT', body: 'late' })
    expect([refused.status, await refused.json()]).toMatchObject([400, { message: 'jwt expired' }])
  } finally {
    // Stands in finally so that a failed expectation doesn't leave the moved clock to the tests
    // after it.
    vi.useRealTimers()
  }
  expect((await place.confirm()).status).toBe(200)
  // Whoever has sent it can't take it back from everybody.
  await ask('DELETE')
  expect((await place.read()).equals(film)).toBe(true)
})

test('an upload can be given up', async () => {
  const place = await reserve(10)
  const headers = { 'Tus-Resumable': '1.0.0', 'x-signature': place.token, 'Upload-Length': '10' }
  const { headers: created } = await fetch(place.resumableEndpoint, { method: 'POST', headers })
  const address = created.get('location') as string
  expect((await fetch(address, { method: 'DELETE', headers })).status).toBe(204)
  expect((await fetch(address, { method: 'HEAD', headers })).status).toBe(404)
  // Nothing was sent and the upload is gone, so the confirmation finds no object.
  expect((await place.confirm()).body.error).toBe('对象不存在')
})

test('a permission is for one object, of the size that was announced, until it is part of a file', async () => {
  const [first, second] = [await reserve(5), await reserve(5)]
  const put = async (address: string, body: string) => (await fetch(address, { method: 'PUT', body })).status
  // The token was made out for the first file, so it doesn't open the address of the second.
  expect(await put(first.signedUrl.replace(first.fileId, second.fileId), 'hello')).toBe(403)
  expect(await put(first.signedUrl.replace(/token=.*/, 'token=made.up.token'), 'hello')).toBe(403)
  // These are 8 bytes where 5 were announced. Too few bytes, as in the next line, are taken and
  // show only at the confirmation.
  expect(await put(first.signedUrl, 'too long')).toBe(413)
  expect(await put(first.signedUrl, 'hell')).toBe(200)
  expect((await first.confirm()).body.error).toBe('对象不完整：预期 5 字节，实际 4 字节')
  // Until a confirmation has succeeded the same address may be written again; after it, the same
  // PUT answers 409.
  expect(await put(first.signedUrl, 'hello')).toBe(200)
  expect((await first.confirm()).status).toBe(200)
  expect(await put(first.signedUrl, 'other')).toBe(409)
  expect((await first.read()).toString()).toBe('hello')
})

test('a video can be read from the middle, and its address ends after an hour', async () => {
  const place = await reserve(10, '主日 "开场".mp4')
  await fetch(place.signedUrl, {
    method: 'PUT',
    body: '0123456789',
    headers: { 'Content-Type': 'video/mp4' },
  })
  await place.confirm()
  const { url } = (await lydia.call('GET', `${space}/files/${place.fileId}/download`)).body
  // Both ends of a range count, so 4-6 is three bytes.
  const part = await fetch(url, { headers: { Range: 'bytes=4-6' } })
  expect([part.status, await part.text(), part.headers.get('content-type')]).toEqual([
    206,
    '456',
    'video/mp4',
  ])
  expect(part.headers.get('content-disposition')).toContain(encodeURIComponent('主日'))
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 2 * HOUR_MS })
  expect((await fetch(url)).status).toBe(400)
  vi.useRealTimers()
})

test('a film of which nobody sends the rest goes, also on a server that is switched off at night', async () => {
  const { resumableEndpoint, token } = await reserve(100)
  const headers = { 'Tus-Resumable': '1.0.0', 'Upload-Length': '100', 'x-signature': token }
  const { headers: told } = await fetch(resumableEndpoint, { method: 'POST', headers })
  // The last part of the upload's address is also the name of its file in the objects folder.
  const id = String(told.get('location')).split('/').at(-1)
  const kept = async () => (await readdir(join(services.folder, 'storage/objects'))).includes(String(id))
  expect(await kept()).toBe(true)
  // A week later it has just been switched on.
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'setInterval'], now: Date.now() + 8 * 24 * HOUR_MS })
  // Restarts while the timers are fake, so what the services plan at their start hangs on the fake
  // clock and the next line can let an hour pass at once. Eight days are one more than
  // UPLOAD_LIFETIME_MS.
  await services.restart()
  vi.advanceTimersByTime(HOUR_MS)
  vi.useRealTimers()
  // The deletion works on the real disk and may end after the timers have fired, hence the
  // polling.
  await expect.poll(kept).toBe(false)
})
