import { readFile } from 'node:fs/promises'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { openData } from '../app'
import { type Person, type ServicesForTest, startServicesForTest } from '../people.fixture'
import { syncFile } from './on-disk'

// The disk is slow, and whoever pulls the plug is quick.
vi.mock('./on-disk', async (original) => {
  const real = await original<typeof import('./on-disk')>()
  return { ...real, syncFile: vi.fn(real.syncFile) }
})

let services: ServicesForTest
let lydia: Person

beforeAll(async () => {
  services = await startServicesForTest()
  lydia = await services.signIn('lydia@example.org')
})
afterAll(() => services.dispose())

test('a file counts as received when its bytes lie on the disk', async () => {
  const space = `/api/spaces/${(await lydia.call('GET', '/api/spaces')).body.personal[0].id}`
  const film = { name: 'film.mp4', type: 'video', size: 6 }
  const { signedUrl, fileId, version, storagePath } = (
    await lydia.call('POST', `${space}/files/upload-url`, film)
  ).body
  const confirm = () =>
    lydia.call('POST', `${space}/files/${fileId}/versions`, { version, storagePath, size: 6 })

  let written = ''
  vi.mocked(syncFile).mockImplementationOnce(async (path) => {
    written = await readFile(path, 'utf8')
    expect((await confirm()).body.code).toBe('not-uploaded')
  })
  expect((await fetch(signedUrl, { method: 'PUT', body: 'a film' })).status).toBe(200)
  expect(written).toBe('a film')
  expect((await confirm()).status).toBe(200)
})

test('each answer of the database waits for the disk', () => {
  const database = openData(services.folder)
  const FULL = 2
  expect(database.pragma('synchronous', { simple: true })).toBe(FULL)
  database.close()
})
