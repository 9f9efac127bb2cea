/*
 * Drives a running set of services over HTTP as signed-in people do, for published backgrounds,
 * Bible versions and the backgrounds of a space. The services and Anna are made once and shared,
 * so what one test publishes or stores is still there for the next. The first test has to find no
 * published backgrounds, since it begins by expecting an empty catalogue. Contents are short
 * words, so that sizes and checksums can be reckoned from the text itself.
 */
import { createHash } from 'node:crypto'
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Person, type ServicesForTest, startServicesForTest } from '../people.fixture'

let services: ServicesForTest
let anna: Person

beforeAll(async () => {
  services = await startServicesForTest()
  anna = await services.signIn('anna@example.org')
})
afterAll(() => services.dispose())

const publish = async (path: string, content: string) => {
  // The services read the folder 'published' inside their own folder, so writing a file there is
  // all that publishing takes. The '..' after the file's name leads to the folder that holds it.
  const file = join(services.folder, 'published', path)
  await mkdir(join(file, '..'), { recursive: true })
  await writeFile(file, content)
}
const md5 = (text: string) => createHash('md5').update(text).digest('hex')

test('what is published comes with a version that rises with each change', async () => {
  const catalogue = async () => (await anna.call('GET', '/api/published-backgrounds/catalog')).body
  const empty = await catalogue()
  expect(empty.catalog).toEqual([])

  // Two pictures lie in the folder but only palms.jpg is described, so unknown.jpg must stay out
  // and the catalogue has one entry.
  await publish('image/summary.json', JSON.stringify([{ file: 'palms.jpg', chineseName: '棕枝' }]))
  await publish('image/palms.jpg', 'palms')
  await publish('image/unknown.jpg', 'not described')
  const first = await catalogue()
  const [palms] = first.catalog
  expect(first.catalog).toHaveLength(1)
  expect(palms).toMatchObject({
    type: 'image',
    filename: 'palms.jpg',
    checksum: md5('palms'),
    size: 5,
    metadata: { chineseName: '棕枝' },
  })
  // Leaving out the first three bytes of 'palms' gives 'ms'. The request carries no sign-in: the
  // address alone must be enough.
  const rest = await fetch(palms.downloadUrl, { headers: { Range: 'bytes=3-' } })
  expect([rest.status, await rest.text()]).toEqual([206, 'ms'])

  const presets = `/api/published-backgrounds/${palms.id}/style-presets`
  const preset = { name: '大字', canvas_width: 1920, canvas_height: 1080, is_default: true, style_config: {} }
  // Three saves leave two presets. The second is a default for the same canvas and takes that from
  // the first; the third bears the first one's name, so it replaces it and keeps its place at the
  // head of the list.
  await anna.call('POST', presets, preset)
  await anna.call('POST', presets, { ...preset, name: '小字' })
  const { body: stored } = await anna.call('POST', presets, {
    ...preset,
    is_default: false,
    description: 'x',
  })
  const second = await catalogue()
  expect(second.catalog[0].stylePresets).toMatchObject([
    { name: '大字', isDefault: false, description: 'x', canvasWidth: 1920 },
    { name: '小字', isDefault: true },
  ])
  expect((await anna.call('DELETE', `${presets}/${stored.id}`)).status).toBe(200)
  expect((await anna.call('DELETE', `${presets}/${stored.id}`)).status).toBe(404)
  // A Set drops repeated values, so this holds only if all four versions differ and already stand
  // in rising order. The deletion above must therefore have raised the version too.
  const versions = [empty, first, second, await catalogue()].map(({ version }) => version)
  expect(versions).toEqual([...new Set(versions)].sort())
  // Reading again without a change must not raise it.
  expect((await catalogue()).version).toBe(versions[3])
})

test('a Bible version is offered with what stands beside it', async () => {
  const manifest = async () => (await fetch(`${services.url}/api/resource-manifest`)).json()
  const before = (await manifest()) as { bible: { catalogVersion: number } }
  await publish('bible/WEB.db', 'words')
  // The description has the same name as the words it belongs to, with another ending. The size
  // expected below is that of WEB.db alone, five bytes.
  await publish('bible/WEB.json', JSON.stringify({ chineseName: '世界英文圣经', language: 'en' }))
  const { version, catalog } = (await (await fetch(`${services.url}/api/bible/catalog`)).json()) as {
    version: number
    catalog: { downloadUrl: string }[]
  }
  expect(version).toBeGreaterThan(before.bible.catalogVersion)
  expect(catalog).toMatchObject([{ code: 'WEB', filename: 'WEB.db', chineseName: '世界英文圣经', size: 5 }])
  expect(await (await fetch(services.url + catalog[0].downloadUrl)).text()).toBe('words')
})

test('a background is put into a space, told of to its members, and taken away', async () => {
  const [space] = (await anna.call('GET', '/api/spaces')).body.personal
  const list = `/api/spaces/${space.id}/backgrounds`
  // Goes the way a program goes: announce the file, send its content only if asked to, then name
  // it as a background. The first answer's action is kept beside the last answer's status and
  // body. The size is counted in letters, which equals bytes only for plain letters such as
  // 'lake'.
  const share = async (content: string, checksum: string) => {
    const file = { checksum, ext: '.jpg', size: content.length, mimeType: 'image/jpeg', spaceId: space.id }
    const { body } = await anna.call('POST', '/api/resources/upload-shared', file)
    if (body.action === 'upload') {
      await fetch(body.signedUrl, { method: 'PUT', body: content, headers: { 'content-type': 'image/jpeg' } })
    }
    const background = { checksum, filename: '湖.jpg', resourceType: 'user-background-image' }
    return { action: body.action, ...(await anna.call('POST', list, background)) }
  }
  // The content sent doesn't have the checksum that was announced. It must be refused, and must
  // not stand in the way of the right content that follows under the same checksum.
  expect(await share('other', md5('lake'))).toMatchObject({ status: 400 })
  const lake = await share('lake', md5('lake'))
  expect(await (await fetch(lake.body.downloadUrl)).text()).toBe('lake')
  // The content is known by now, so nothing is sent, yet a second background comes of it. That is
  // why the list below has two entries.
  expect((await share('lake', md5('lake'))).action).toBe('exists')
  const { resolved, missing } = (
    await anna.call('POST', '/api/resources/resolve', { checksums: [md5('lake'), md5('sea')] })
  ).body
  expect([Object.keys(resolved), missing]).toEqual([[md5('lake')], [md5('sea')]])

  const page = (await anna.call('GET', list)).body
  expect(page.catalog).toHaveLength(2)
  // The cursor contains an address with colons and slashes, so it is encoded before it goes into
  // the query.
  const since = `${list}?cursor=${encodeURIComponent(page.cursor)}`
  expect((await anna.call('GET', since)).body).toEqual({ catalog: [], cursor: page.cursor })
  // Describing a background counts as a change, so the old cursor now brings this one and not the
  // other.
  await anna.call('PATCH', `${list}/${lake.body.id}`, { metadata: { nameZh: '湖' } })
  expect((await anna.call('GET', since)).body.catalog).toMatchObject([
    { id: lake.body.id, filename: '湖.jpg', checksum: md5('lake'), metadata: { nameZh: '湖' } },
  ])

  // A laptop has addresses of its own, which end when it is signed out.
  const laptop = await services.signIn(anna.email)
  // The cursor was given to Anna's first device. For the laptop it counts as none, so the list
  // starts from the beginning, with addresses of the laptop's own.
  const [onLaptop] = (await laptop.call('GET', since)).body.catalog
  expect((await fetch(onLaptop.downloadUrl)).status).toBe(200)
  await laptop.call('POST', '/api/auth/device-revoke', { deviceToken: laptop.deviceToken })
  expect((await fetch(onLaptop.downloadUrl)).status).toBe(404)
  // The same files stay open to the device that is still signed in.
  expect((await fetch(lake.body.downloadUrl)).status).toBe(200)

  const stranger = await services.signIn('stranger@example.org')
  // A space that somebody may not see looks to them like one that doesn't exist.
  expect((await stranger.call('GET', list)).status).toBe(404)
  expect((await anna.call('DELETE', `${list}/${lake.body.id}`)).status).toBe(200)
  expect((await anna.call('DELETE', `${list}/${lake.body.id}`)).status).toBe(404)
  // Deleting ends the address too, though the device that it was given to is still signed in.
  expect((await fetch(lake.body.downloadUrl)).status).toBe(404)
})
