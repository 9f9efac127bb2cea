/*
 * Sends uploads and versions to running services over HTTP and checks when a space of 100 bytes
 * refuses them. A second connection to the same database sets the quota and ages waiting uploads,
 * so no test has to wait. The tests share one space and what earlier ones left in it, so their
 * order matters.
 */
import Database from 'better-sqlite3-multiple-ciphers'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { UploadPermission as Place } from '../../bridge/platform/files'
import { type Person, type ServicesForTest, startServicesForTest } from '../people.fixture'

let services: ServicesForTest
let lydia: Person
let database: Database.Database
let files: string
let spaceId: string

beforeAll(async () => {
  services = await startServicesForTest()
  lydia = await services.signIn('lydia@example.org')
  spaceId = (await lydia.call('GET', '/api/spaces')).body.personal[0].id
  files = `/api/spaces/${spaceId}/files`
  database = new Database(`${services.folder}/platform.db`)
  // Small enough that a few dozen bytes decide each case.
  database.prepare('UPDATE spaces SET quota_bytes = 100').run()
})
afterAll(async () => {
  database.close()
  await services.dispose()
})

const film = (size: number, fileId?: string) =>
  lydia.call('POST', `${files}/upload-url`, { name: 'film.mp4', type: 'video', size, fileId })
/**
 * The digit stands for the picture: the same one again is another try, a different one a rival for
 * the room.
 */
const picture = (size: number, digit: string) =>
  lydia.call('POST', '/api/resources/upload-shared', { checksum: digit.repeat(32), size, spaceId })

test.each([
  ['films', () => film(60), (size: number, { fileId }: { fileId: string }) => film(size, fileId), film],
  [
    'pictures',
    () => picture(60, 'a'),
    (size: number) => picture(size, 'a'),
    (size: number) => picture(size, 'b'),
  ],
])(
  '%s that have arrived and were never confirmed take room, but not for ever',
  async (_name, first, again, next) => {
    const { body } = await first()
    await fetch(body.signedUrl, { method: 'PUT', body: 'x'.repeat(60) })
    // Nothing is sent for the 40, so that permission takes no room: 60 + 40 just fits into 100, 60
    // + 41 doesn't.
    expect([(await next(40)).status, (await next(41)).body.code]).toEqual([200, 'no-room'])
    // Its second try takes its place.
    const second = await again(100, body)
    expect(second.status).toBe(200)
    // What has arrived counts now: 90 + 41 is over 100.
    await fetch(second.body.signedUrl, { method: 'PUT', body: 'x'.repeat(90) })
    expect((await next(41)).body.code).toBe('no-room')
    // An hour in milliseconds, well past the ten minutes for which an unconfirmed upload holds its
    // room.
    database.prepare('UPDATE objects SET stored_at = stored_at - 3600000').run()
    expect((await next(100)).status).toBe(200)
    expect(database.prepare('SELECT count(*) FROM objects').pluck().get()).toBe(0)
  },
)

test.each([
  ['at one go', ({ signedUrl }: Place) => fetch(signedUrl, { method: 'PUT', body: 'x'.repeat(60) })],
  [
    'in pieces',
    ({ resumableEndpoint, token }: Place) =>
      fetch(resumableEndpoint, {
        method: 'POST',
        headers: { 'Tus-Resumable': '1.0.0', 'Upload-Length': '60', 'x-signature': token },
      }),
  ],
])(
  'of many films that are sent %s together, only one finds the room that there is for one',
  async (_how, send) => {
    // Whatever earlier cases left waiting is now old enough to make way.
    database.prepare('UPDATE objects SET stored_at = 0').run()
    database.prepare('UPDATE incoming_objects SET heard_at = 0').run()
    // All ten get their permission, as it takes no room. That is decided when an upload begins: 60
    // fits, 60 + 60 doesn't.
    const places = await Promise.all(Array.from({ length: 10 }, async () => (await film(60)).body as Place))
    const answers = await Promise.all(places.map(send))
    expect(answers.filter(({ ok }) => ok)).toHaveLength(1)
    expect(await answers.find(({ ok }) => !ok)?.json()).toMatchObject({ code: 'no-room' })
  },
)

test('an earlier version comes back where there is room for it', async () => {
  const place = (await lydia.call('POST', `${files}/upload-url`, { name: 'a.qz', type: 'qz', size: 1 })).body
  const file = `${files}/${place.fileId}`
  const content = { program: [], title: 'x'.repeat(30) }
  // The size claimed is 1, but the content alone is 55 bytes as JSON. Two versions need at least
  // 110, too much for 100 and little enough for 200.
  const saved = { version: place.version, content, meta: {}, refs: [], size: 1 }
  expect((await lydia.call('POST', `${file}/versions`, saved)).status).toBe(200)
  const restore = async () => (await lydia.call('POST', `${file}/rollback`, { version: 1 })).status
  expect(await restore()).toBe(413)
  database.prepare('UPDATE spaces SET quota_bytes = 200').run()
  expect(await restore()).toBe(200)
})
