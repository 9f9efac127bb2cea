/*
 * Runs the catalogue code against a local test service and a test folder: syncing, fetching,
 * deleting, style presets and the backgrounds of a space. The tests build on each other and need
 * their order. The first leaves hill.jpg as the one published picture, and those after it work
 * with its row. Before each test Anna's token is put back and the service's controls are reset,
 * but the published files and the local database carry over, until the team test removes the
 * database file to play a second computer.
 */
import { cpSync, existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { CloudResource, ResourceMetadata, StylePresetDraft } from '../../bridge/records'
import { type Person, type ServicesForTest, startServicesForTest } from '../../services/people.fixture'
import { startPlatform } from '../cloud/platform'
import { closeAllDbs } from '../db/gateway'
import { resourcesFolder } from '../page-locations'
import { setUpTestFolder } from '../programs/programme.fixture'
import {
  clearAllCloudBackgrounds,
  deleteCloudResource,
  downloadCatalogResource,
  resetBrokenDownloads,
} from './catalog-downloads'
import { initResourceSync, stopResourceSync, syncResources } from './catalog-sync'
import {
  getCloudResource,
  getCloudResources,
  updateCloudResourceStatus,
  upsertCloudResources,
} from './cloud-rows'
import { downloadManager } from './download-manager'
import { getBackgroundResources } from './listing'
import { getResourceMetadata, updateResourceMetadata } from './metadata'
import {
  deleteSpaceBackground,
  saveSpaceBackgroundMetadata,
  syncAllSpaceBackgrounds,
  uploadUserBackground,
} from './space-backgrounds'
import { deleteStylePreset, saveStylePreset } from './style-presets'

const { at, media } = setUpTestFolder()
let services: ServicesForTest
let anna: Person

/**
 * Vitest moves vi.mock above the imports, so the object that the mock reads has to be hoisted as
 * well. Tests change the token to switch the person or to sign out.
 */
const signedIn = vi.hoisted(() => ({ token: null as string | null }))
vi.mock('../cloud/auth', () => ({ getAccessToken: async () => signedIn.token }))

/** A picture whose name says another kind. */
const ONE_PIXEL = Buffer.from('R0lGODlhAQABAAAAACw=', 'base64')

const published = (path: string) => join(services.folder, 'published', path)
/**
 * Rewrites the summary of this kind with just these names. Each file holds its own name as
 * content, so a test can tell by the bytes which one it got.
 */
const publish = (type: 'image' | 'video', ...names: readonly string[]) => {
  mkdirSync(published(type), { recursive: true })
  const summary = names.map((file) => ({ file, chineseName: `名 ${file}` }))
  writeFileSync(published(`${type}/summary.json`), JSON.stringify(summary))
  for (const name of names) writeFileSync(published(`${type}/${name}`), `content of ${name}`)
}
const listed = () =>
  getCloudResources().map(({ filename, downloadStatus }) => `${filename} ${downloadStatus}`)
const fetched = async (id: string): Promise<CloudResource> => {
  // The call only starts the task and returns its id. The row is read after the wait, since the
  // path and the final status come with the download.
  expect(downloadCatalogResource(id)).toBe(id)
  await downloadManager.waitForTask(id)
  return getCloudResource(id) as CloudResource
}

beforeAll(async () => {
  services = await startServicesForTest()
  anna = await services.signIn('anna@example.org')
  // The address is known only once the services run, and startPlatform is given nothing but a
  // folder, so the variable has to be set between the two.
  vi.stubEnv('PLATFORM_API_URL', services.url)
  await startPlatform(at('user-data'))
  const script = 'init-user-resources-db.sql'
  mkdirSync(dirname(at('resources', script)), { recursive: true })
  cpSync(join(resourcesFolder, script), at('resources', script))
})
beforeEach(async () => {
  signedIn.token = anna.token
  await services.control.reset()
})
afterAll(async () => {
  closeAllDbs()
  vi.unstubAllEnvs()
  await services.dispose()
})

test('the catalogue is copied once, follows what changes, and survives an answer that is none', async () => {
  publish('image', 'lake.jpg', 'hill.jpg')
  // Without a token only the Bibles are synced. The second run therefore finds their version
  // stored and has just the backgrounds to bring, and the third has nothing to do.
  expect(await syncResources(null)).toEqual({ backgroundsUpdated: false, bibleUpdated: true })
  expect(await syncResources(anna.token)).toEqual({ backgroundsUpdated: true, bibleUpdated: false })
  expect(listed()).toEqual(['hill.jpg available', 'lake.jpg available'])
  expect(await syncResources(anna.token)).toEqual({ backgroundsUpdated: false, bibleUpdated: false })

  // Gives the row something to lose: a fetched file and a name of the user's own. The shorter
  // catalogue below must remove lake.jpg and keep both.
  await fetched('published-image-hill')
  updateResourceMetadata('published-image-hill', { nameEn: 'Our hill' })
  rmSync(published('image/lake.jpg'))
  writeFileSync(published('image/summary.json'), JSON.stringify([{ file: 'hill.jpg', chineseName: '小山' }]))
  expect((await syncResources(anna.token)).backgroundsUpdated).toBe(true)
  expect(listed()).toEqual(['hill.jpg downloaded'])
  expect(getResourceMetadata('published-image-hill')).toMatchObject({ nameEn: 'Our hill' })

  const path = '/api/published-backgrounds/catalog'
  // The first answer fails by its status, the second is a success whose body has neither version
  // nor catalog. Both must leave the rows alone and report the failure.
  for (const answer of [{ status: 500 }, { status: 200, body: { ok: true } }]) {
    await services.control.fail({ path, ...answer })
    expect(await syncResources(anna.token)).toMatchObject({
      backgroundsUpdated: false,
      backgroundsFailed: true,
    })
  }
  // Now the Bible side gets the broken answer. The backgrounds were dealt with before it, so their
  // flag isn't raised.
  await services.control.fail({ path: '/api/resource-manifest', status: 200, body: '<html>' })
  expect(await syncResources(anna.token)).toEqual({ backgroundsUpdated: false, bibleUpdated: false })
  expect(listed()).toEqual(['hill.jpg downloaded'])
})

test('a background is fetched, deleted and fetched again, also after a run that ended in between', async () => {
  const id = 'published-image-hill'
  const { localPath } = await fetched(id)
  expect(readFileSync(localPath ?? '', 'utf8')).toBe('content of hill.jpg')
  // The second call finds nothing left to delete and says so with false.
  expect([deleteCloudResource(id), deleteCloudResource(id)]).toEqual([true, false])
  expect(existsSync(localPath ?? '')).toBe(false)

  // The state that a run leaves behind when it ends during a download: the row says 'downloading',
  // but no task is at work. Fetching has to start regardless.
  updateCloudResourceStatus(id, 'downloading')
  await fetched(id)
  // The row still says 'downloaded' while its file is missing, and resetBrokenDownloads has to
  // make it available again.
  rmSync(localPath ?? '')
  resetBrokenDownloads()
  expect(listed()).toEqual(['hill.jpg available'])
  expect(downloadCatalogResource('nobody')).toBeNull()
})

test('names from outside stay in their folder, and two files of one name don’t meet', async () => {
  const row = { ...(getCloudResource('published-image-hill') as CloudResource), checksum: null }
  // All three rows share the address of hill.jpg and differ in id and filename. The first two
  // names both come down to same.jpg, so the second file gets its id, without the slash, as an
  // addition: same-b2.jpg. Nothing usable is left of the third name.
  upsertCloudResources([
    { ...row, id: 'a/1', filename: '../../../same.jpg' },
    { ...row, id: 'b/2', filename: 'C:\\photos\\same.jpg' },
    { ...row, id: 'c', filename: '..' },
  ])
  const folder = at('user-data', 'user-resources', 'cloud', 'image')
  expect((await fetched('a/1')).localPath).toBe(join(folder, 'same.jpg'))
  expect((await fetched('b/2')).localPath).toBe(join(folder, 'same-b2.jpg'))
  // Needs no waiting: the status is 'error' by the time the call returns.
  downloadCatalogResource('c')
  expect(getCloudResource('c')?.downloadStatus).toBe('error')
})

test('clearing gives the room back, and the next sync brings the whole catalogue', async () => {
  const { localPath } = await fetched('published-image-hill')
  // Four rows: hill.jpg and the three that the test before added.
  expect(clearAllCloudBackgrounds()).toEqual({ cleared: 4 })
  expect([listed(), existsSync(localPath ?? '')]).toEqual([[], false])
  // The id of hill.jpg has no row any more, and that alone is enough for an update.
  expect((await syncResources(anna.token)).backgroundsUpdated).toBe(true)
  expect(listed()).toEqual(['hill.jpg available'])
})

test('a preset is kept on the platform and known here at once', async () => {
  const id = 'published-image-hill'
  const draft = (name: string): StylePresetDraft => ({
    name,
    is_default: false,
    canvas_width: 1920,
    canvas_height: 1080,
    style_config: { text: { fontSize: 64 } },
  })
  // Reads the local row anew at each call, so the expectations see what saving and deleting wrote
  // here, with no sync in between.
  const presets = () =>
    JSON.parse(getCloudResource(id)?.stylePresetsJson ?? '[]') as { id: string; name: string }[]
  const names = () => presets().map(({ name }) => name)
  await saveStylePreset(id, draft('大字'))
  await saveStylePreset(id, draft('小字'))
  expect(names()).toEqual(['大字', '小字'])

  await expect(deleteStylePreset(id, 'unknown')).rejects.toThrow('样式预设不存在')
  // When the platform fails to delete, the preset has to stay here too, or the two sides would
  // differ.
  await services.control.fail({
    method: 'DELETE',
    path: '/api/published-backgrounds/*/style-presets/*',
    status: 500,
  })
  await expect(deleteStylePreset(id, presets()[0])).rejects.toThrow('HTTP 500')
  expect(names()).toEqual(['大字', '小字'])
  // A preset that has another id now is found by its name.
  expect(
    await deleteStylePreset(id, { id: 'old', name: '小字', canvasWidth: 1920, canvasHeight: 1080 }),
  ).toBe(true)
  // A bare id is accepted as well as a whole preset.
  expect(await deleteStylePreset(id, presets()[0].id)).toBe(true)
  expect(names()).toEqual([])

  await saveStylePreset(id, draft('中字'))
  const [gone] = presets()
  // Deletes the preset directly on the platform, so the local copy is out of date. The call below
  // reports it as missing and still removes the local entry.
  await anna.call('DELETE', `/api/published-backgrounds/${id}/style-presets/${gone.id}`)
  await expect(deleteStylePreset(id, gone)).rejects.toThrow('样式预设不存在')
  expect(names()).toEqual([])

  signedIn.token = null
  await expect(saveStylePreset(id, draft('x'))).rejects.toThrow('请先登录')
})

test('a team’s background reaches the others, with what is written about it, until it is deleted', async () => {
  const { teamId, spaceId } = (await anna.call('POST', '/api/teams', { name: '敬拜团队' })).body
  const ben = await services.signIn('ben@example.org')
  await services.control.join(teamId, 'ben@example.org', 'editor')
  // This refusal goes by the extension, the next one by the content: the .jpg is turned down until
  // real picture bytes are written into it.
  await expect(uploadUserBackground(await media('a.gif'), spaceId)).rejects.toThrow('不支持的文件类型: .gif')
  const picture = await media('主堂.jpg')
  await expect(uploadUserBackground(picture, spaceId)).rejects.toThrow('这不是图片文件')
  writeFileSync(picture, ONE_PIXEL)
  const { id, resourceType } = await uploadUserBackground(picture, spaceId)
  expect(resourceType).toBe('user-background-image')
  const metadata = { nameZh: '主堂' } as ResourceMetadata
  expect(await saveSpaceBackgroundMetadata(id, spaceId, metadata)).toBe(true)

  // Ben sits at another computer.
  closeAllDbs()
  // With the database file gone, none of Anna's rows are left, so whatever Ben sees must have come
  // from the service. The connections are closed first because an open one would hold on to the
  // removed file.
  rmSync(at('user-data', 'user-resources.db'))
  signedIn.token = ben.token
  await syncAllSpaceBackgrounds(ben.token)
  expect(getCloudResource(id)).toMatchObject({ filename: '主堂.jpg', spaceId })
  expect(JSON.parse(getCloudResource(id)?.metadataJson ?? '')).toEqual(metadata)
  // He finds it among all others, by the name that Anna gave it.
  expect(getBackgroundResources({ keyword: '主堂', type: 'image' })).toMatchObject([{ id, metadata }])
  expect(readFileSync((await fetched(id)).localPath ?? '')).toEqual(ONE_PIXEL)

  // What isn't his he can't delete; what is gone already goes here, too.
  expect(await deleteSpaceBackground(id, spaceId)).toBe(false)
  expect(getCloudResource(id)).toBeDefined()
  // Goes past the local code, so the row here outlives the background on the platform until the
  // next call.
  await anna.call('DELETE', `/api/spaces/${spaceId}/backgrounds/${id}`)
  expect(await deleteSpaceBackground(id, spaceId)).toBe(true)
  expect(getCloudResource(id)).toBeUndefined()
})

test('films wait until somebody asks for them; only their small pictures come by themselves', async () => {
  publish('video', 'river.webm')
  writeFileSync(published('video/river.png'), 'small picture')
  await initResourceSync(
    async () => anna.token,
    () => {},
  )
  // The first run has ended by now, and the timer would only start further ones. The small
  // pictures were started without being awaited, hence the waiting below.
  stopResourceSync()
  const asked = async (name: string) =>
    (await services.control.requests()).some(({ path }) => path.endsWith(name))
  await vi.waitFor(async () => expect(await asked('river.png')).toBe(true))
  // Checked only after the small picture has been asked for. Earlier, a missing request would
  // prove nothing.
  expect(await asked('river.webm')).toBe(false)
})
