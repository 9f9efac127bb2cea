/*
 * Checks how a person's avatar is uploaded, against services that start anew before each test and
 * are disposed of after it. A picture takes three steps in a fixed order: announce its checksum,
 * size and kind, send the bytes to the signed address that comes back, then choose the avatar
 * address in the profile. The helpers wrap one step each and upload runs them in a row, so a test
 * can also stop between steps or repeat one.
 */
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { readdir } from 'node:fs/promises'
import { request as httpRequest } from 'node:http'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { type ServicesForTest, startServicesForTest } from '../people.fixture'

const MIB = 1024 ** 2

let services: ServicesForTest
let lydia: Person

beforeEach(async () => {
  services = await startServicesForTest()
  lydia = await signIn('lydia@example.org')
})

afterEach(() => services.dispose())

type Person = Awaited<ReturnType<typeof signIn>>

async function signIn(email: string) {
  const { call } = await services.signIn(email)
  return {
    call,
    profile: async () => (await call('GET', '/api/user/me')).body,
    announce: (picture: Buffer) =>
      call('POST', '/api/user/avatar/upload-url', {
        checksum: createHash('sha256').update(picture).digest('hex'),
        ext: '.png',
        size: picture.length,
        mimeType: 'image/png',
      }),
    choose: (avatarUrl: string) => call('PATCH', '/api/user/me', { avatarUrl }),
  }
}

const send = (address: string, picture: Buffer) =>
  fetch(address, { method: 'PUT', headers: { 'Content-Type': 'image/png' }, body: new Uint8Array(picture) })

async function upload(person: Person, picture: Buffer): Promise<string> {
  const { body } = await person.announce(picture)
  expect((await send(body.signedUrl, picture)).status).toBe(200)
  expect((await person.choose(body.avatarUrl)).status).toBe(200)
  return body.avatarUrl
}

test('a picture becomes the avatar, also after a restart, and the next one takes its place', async () => {
  expect(await lydia.profile()).toMatchObject({ display_name: 'lydia', avatar_url: null })
  // The largest that the program offers to send.
  const first = Buffer.alloc(2 * MIB, 'first')
  const firstUrl = await upload(lydia, first)
  // The checksum matches the avatar already in use, so the answer carries no signed address and
  // the bytes need not travel again.
  expect((await lydia.announce(first)).body).toEqual({ action: 'keep', avatarUrl: firstUrl })

  await services.restart(18990)
  const { avatar_url } = await lydia.profile()
  expect(avatar_url.startsWith(services.url)).toBe(true)
  const shown = await fetch(avatar_url)
  expect(shown.headers.get('content-type')).toBe('image/png')
  expect(Buffer.from(await shown.arrayBuffer()).equals(first)).toBe(true)

  await upload(lydia, Buffer.from('second'))
  expect((await fetch(avatar_url)).status).toBe(404)
  // A recursive listing counts folders as well as files, so a first picture left behind would make
  // this more than two.
  expect(await readdir(join(services.folder, 'avatars'), { recursive: true })).toHaveLength(2)
})

test('an upload address takes the announced picture, whole and once', async () => {
  const picture = Buffer.from('a face')
  const { signedUrl, avatarUrl } = (await lydia.announce(picture)).body
  expect((await lydia.choose(avatarUrl)).status).toBe(400)
  // Five bytes arrive where six were announced. The refusal must not use up the address, as the
  // next line sends the whole picture to it and succeeds; after that a repeat gets 403.
  expect((await send(signedUrl, Buffer.from('a fac'))).status).toBe(400)
  expect((await send(signedUrl, picture)).status).toBe(200)
  expect((await send(signedUrl, picture)).status).toBe(403)
})

test('a picture that nobody has announced is refused before it comes', async () => {
  const request = httpRequest(`${services.url}/avatar-uploads/guessed`, {
    method: 'PUT',
    headers: { 'Content-Length': MIB },
  })
  // Sends the headers and holds back the body, so the answer has to come without a single byte of
  // the picture.
  request.flushHeaders()
  const [answer] = await once(request, 'response')
  expect(answer.statusCode).toBe(403)
  // Breaking off a request whose body is unfinished can raise an error event, which would throw
  // without a listener.
  request.on('error', () => {}).destroy()
})

test('nobody gets a picture that is not theirs', async () => {
  const hers = await upload(lydia, Buffer.from('her face'))
  const silas = await signIn('silas@example.org')
  const { id } = await silas.profile()
  for (const address of [hers, `https://example.org/${id}.png`, `${services.url}/avatars/${id}/..`]) {
    expect(await silas.choose(address)).toMatchObject({ status: 400 })
  }
  expect(await silas.profile()).toMatchObject({ avatar_url: null })
  expect((await fetch(hers)).status).toBe(200)
})

test.each([
  ['a path as its ending', { ext: '/../../x.png' }, 400],
  ['a checksum that is a path', { checksum: '../../platform' }, 400],
  ['a page as its kind', { ext: '.html' }, 400],
  ['a byte too many', { size: 2 * MIB + 1 }, 400],
])('refuses to take a picture with %s', async (_name, change, status) => {
  // The change is spread last and so replaces its one field, while the others keep a regular
  // shape: 'ab' 32 times gives 64 hex digits, the length of a SHA-256.
  const announced = { checksum: 'ab'.repeat(32), ext: '.png', size: 9, mimeType: 'image/png', ...change }
  expect(await lydia.call('POST', '/api/user/avatar/upload-url', announced)).toMatchObject({ status })
})
