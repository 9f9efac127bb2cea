/*
 * Uploads a film to test services that drop connections, then downloads it to see that it arrived
 * whole. The services, the signed-in person and the token are set up once, before the test.
 */
import { randomBytes } from 'node:crypto'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type Person, type ServicesForTest, startServicesForTest } from '../../services/people.fixture'
import { setDataFolders } from '../own-folders'
import { ensureResourceInSpace } from './space-resources'

const MIB = 1024 ** 2

/**
 * The mocked sign-in reads the token only when asked, so it can be filled in after the person has
 * signed in.
 */
const world = vi.hoisted(() => ({ token: '' }))
vi.mock('../cloud/auth', () => ({ getAccessToken: async () => world.token }))

let services: ServicesForTest
let person: Person
beforeAll(async () => {
  services = await startServicesForTest()
  person = await services.signIn('lydia@example.org')
  world.token = person.token
  setDataFolders({ userData: services.folder })
})
afterAll(() => services.dispose())

test('a background film gets into a space over a line that breaks', async () => {
  const path = join(services.folder, 'film.mp4')
  await writeFile(path, randomBytes(13 * MIB))
  const space = (await person.call('GET', '/api/spaces')).body.personal[0].id
  const pieces = '/storage/v1/upload/resumable/sign'
  // Covers the start of a resumable upload, its pieces and the plain signed upload, so breaks are
  // set up whichever way the film takes.
  for (const way of [pieces, `${pieces}/*`, '/storage/v1/object/upload/sign/*/*/*']) {
    await services.control.fail({ path: way, drop: true, times: 2 })
  }
  const { fileId } = await ensureResourceInSpace(path, space, 'video', person.token, services.url)
  const { body } = await person.call('GET', `/api/spaces/${space}/files/${fileId}/download`)
  expect((await (await fetch(body.url)).arrayBuffer()).byteLength).toBe(13 * MIB)
})
