/*
 * Sends pictures through the API as one person, confirms them and reads them back. The services
 * start once for all tests here, so stored objects pile up and each test needs content of its own.
 * `picture` returns the two steps of an upload: `send` brings the bytes, then `place` makes them a
 * file of the space.
 */
import { createHash } from 'node:crypto'
import { readdir, truncate } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Person, type ServicesForTest, startServicesForTest } from '../people.fixture'

let services: ServicesForTest
let lydia: Person
let spaceId: string

beforeAll(async () => {
  services = await startServicesForTest()
  lydia = await services.signIn('lydia@example.org')
  spaceId = (await lydia.call('GET', '/api/spaces')).body.personal[0].id
})
afterAll(() => services.dispose())

/** As a program brings a picture that a programme shows. */
function picture(bytes: string) {
  const checksum = createHash('md5').update(bytes).digest('hex')
  // `length` counts characters, not bytes, so the texts have to stay within ASCII.
  const announced = { checksum, ext: '.png', size: bytes.length, spaceId }
  return {
    async send() {
      const { body } = await lydia.call('POST', '/api/resources/upload-shared', announced)
      // Only when the server asks for the bytes. For content it already has, the action is
      // "exists".
      if (body.action === 'upload') await fetch(body.signedUrl, { method: 'PUT', body: bytes })
      return body.action
    },
    async place() {
      const placed = { checksum, spaceId, resourceName: 'dawn.png' }
      return (await lydia.call('POST', '/api/resources/confirm-upload', placed)).body.fileId
    },
  }
}

async function read(fileId: string) {
  const { url } = (await lydia.call('GET', `/api/spaces/${spaceId}/files/${fileId}/download`)).body
  return (await fetch(url)).text()
}

test('a picture that two windows confirm at the same moment stays', async () => {
  // The round is part of the text, so each race starts with content that is new to the server.
  for (let round = 0; round < 5; round++) {
    const bytes = `dawn over the lake, ${round}`
    const { send, place } = picture(bytes)
    await send()
    const [first, ...others] = await Promise.all([place(), place(), place()])
    expect(others).toEqual([first, first])
    expect(await read(first)).toBe(bytes)
  }
})

test('a picture that the disk has lost is asked for again, and earlier programmes show it again', async () => {
  const objects = join(services.folder, 'storage/objects')
  const before = await readdir(objects)
  const { send, place } = picture('dusk over the lake')
  await send()
  const fileId = await place()
  // Earlier tests left objects behind, so the new one is found by comparing with the list from
  // before.
  const [stored] = (await readdir(objects)).filter((name) => !before.includes(name))
  // The file stays, but empty: finding its name on the disk is not enough to call it whole.
  await truncate(join(objects, stored))

  expect(await send()).toBe('upload')
  expect(await place()).toBe(fileId)
  expect(await read(fileId)).toBe('dusk over the lake')
  expect(await send()).toBe('exists')
  // One more than before, not two: the emptied file has to go when its replacement comes.
  expect((await readdir(objects)).length).toBe(before.length + 1)
})

test('a file that is gone is told from its content, which another space may still have', async () => {
  const { send, place } = picture('noon over the lake')
  await send()
  const fileIds = [await place(), 'of a platform before its backup came back']
  const { body } = await lydia.call('POST', '/api/resources/resolve', { checksums: [], fileIds })
  // The file that exists appears in neither list.
  expect(body).toMatchObject({ missing: [], gone: [fileIds[1]] })
})
