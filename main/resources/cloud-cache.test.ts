/*
 * Tests the cache of referenced files against a small HTTP server: fetching once, damaged bytes,
 * unusable references and trimming. The tests share the cache folder and the list of requests and
 * need their order, because the file fetched by the first is the one that the last expects to
 * survive as in use.
 */
import { createHash } from 'node:crypto'
import { readdir, readFile, utimes, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { CloudResourceRef } from '../../bridge/records'
import { setUpTestFolder } from '../programs/programme.fixture'
import { downloadCloudResource, enforceCloudCacheLimit, resolveCloudResourceFromCache } from './cloud-cache'

const { at, media } = setUpTestFolder()

const requests: string[] = []
/**
 * Plays both steps of a download: /lake.jpg gives the bytes, and any other address gives JSON that
 * points there. Each request is noted with its authorization, if it has one.
 */
const platform = createServer((request, response) => {
  requests.push(`${request.url} ${request.headers.authorization ?? ''}`.trim())
  if (request.url === '/lake.jpg') response.end('a lake')
  else response.end(JSON.stringify({ url: `${address()}/lake.jpg` }))
})
const address = () => `http://127.0.0.1:${(platform.address() as AddressInfo).port}`
beforeAll(() => new Promise<void>((resolve) => platform.listen(0, '127.0.0.1', resolve)))
afterAll(() => void platform.close())

const refTo = (content: string, more: Partial<CloudResourceRef> = {}): CloudResourceRef => ({
  bucket: 'space-resources',
  checksum: createHash('md5').update(content).digest('hex'),
  ext: '.jpg',
  fileId: 'f/1',
  spaceId: 's',
  ...more,
})

test('a referenced file is fetched once and then found here', async () => {
  const ref = refTo('a lake')
  expect(await resolveCloudResourceFromCache(ref)).toBeNull()
  const path = await downloadCloudResource(ref, 'token', `${address()}/`)
  expect(await readFile(path, 'utf8')).toBe('a lake')
  // The slash in the file id is encoded, so it stays one part of the path, and the token goes to
  // the platform but not to the address of the file.
  expect(requests).toEqual(['/api/spaces/s/files/f%2F1/download Bearer token', '/lake.jpg'])
  expect(await downloadCloudResource(ref, 'token', address())).toBe(path)
  expect(await resolveCloudResourceFromCache(ref)).toBe(path)
  expect(requests).toHaveLength(2)
})

test('other bytes than those asked for are not kept', async () => {
  const before = await readdir(at('user-data', 'cloud-cache'))
  // The server sends 'a lake' here too, which doesn't have the checksum of 'a river'.
  await expect(downloadCloudResource(refTo('a river'), 'token', address())).rejects.toThrow(
    '下载数据校验失败',
  )
  expect(await readdir(at('user-data', 'cloud-cache'))).toEqual(before)
})

test.each([
  { checksum: '../../../etc/passwd', ext: '' },
  { ext: '/../../secret' },
  { spaceId: '..' },
  { fileId: undefined },
])('a reference like %o leads nowhere', async (fields) => {
  // The first two cases can't become a cache path. The last two could, but no such file is cached,
  // so they give null as well.
  const ref = refTo('nothing', fields)
  const asked = requests.length
  expect(await resolveCloudResourceFromCache(ref)).toBeNull()
  await expect(downloadCloudResource(ref, 'token', address())).rejects.toThrow('云端资源引用无效')
  expect(requests).toHaveLength(asked)
})

test('old files go first when the cache is too large, but none that is in use', async () => {
  const folder = at('user-data', 'cloud-cache')
  const inUse = (await readdir(folder))[0]
  // Far older than a year, so only its being in use can save this file.
  await utimes(at('user-data', 'cloud-cache', inUse), 1, 1)
  const now = Date.now() / 1000
  for (const [name, days] of [
    ['expired', 366],
    ['older', 3],
    ['old', 2],
    ['new', 1],
  ] as const) {
    await media(`user-data/cloud-cache/${name}`)
    await writeFile(at('user-data', 'cloud-cache', name), Buffer.alloc(100))
    await utimes(at('user-data', 'cloud-cache', name), now, now - days * 24 * 60 * 60)
  }
  vi.stubEnv('SELVANE_CLOUD_CACHE_MAX_BYTES', '290')
  // The expired file goes by age. The other three and the 6 bytes in use make 306, above 290, so
  // trimming aims at 232: without 'older' 206 are left, and it stops. The two calls share one run.
  await Promise.all([enforceCloudCacheLimit(), enforceCloudCacheLimit()])
  vi.unstubAllEnvs()
  expect((await readdir(folder)).sort()).toEqual([inUse, 'new', 'old'].sort())
})
