import { randomBytes } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { PlatformFailure } from '../../../bridge/platform/ask'
import { codeOf } from '../../../bridge/platform/failures'
import type { UploadRequest } from '../../../bridge/records'
import { type Person, type ServicesForTest, startServicesForTest } from '../../../services/people.fixture'
import { getErrorStatus, getFailureCode, judgeFailure, needsNewCredentials, SourceLost } from './failures'
import type { UploadEvent } from './upload-service'

const MIB = 1024 ** 2
const RESUMABLE = '/storage/v1/upload/resumable/sign'

/**
 * Vitest lifts `vi.mock` above the imports, so what the factories use has to be hoisted too. They
 * look into this object at the moment of a call: tests change its fields and never replace the
 * object itself.
 */
const world = vi.hoisted(() => ({
  url: '',
  token: '' as string | null,
  hasSecretStore: true,
  pauses: [] as number[],
}))
vi.mock('../auth', () => ({ getAccessToken: async () => world.token }))
vi.mock('../platform', () => ({ platformApiUrl: () => world.url }))
vi.mock('../../../shell', () => ({
  app: { getPath: tmpdir },
  safeStorage: {
    isEncryptionAvailable: async () => world.hasSecretStore,
    // Flipping every bit is its own inverse: 0x61 becomes 0x9e and 0x61 again. The stored text
    // thus differs from the token, without which the search for the token in `tasks.json` would
    // prove nothing.
    encryptString: async (text: string) => Buffer.from(text).map((byte) => byte ^ 0xff),
    decryptString: async (encrypted: Uint8Array) =>
      Buffer.from(encrypted.map((byte) => byte ^ 0xff)).toString(),
  },
}))
// The pauses between attempts are noted, not waited for.
vi.mock('node:timers/promises', async (original) => ({
  ...(await original<object>()),
  // Resolves at once, so six retries take no real time, and `world.pauses` keeps their delays in
  // order.
  setTimeout: async (delay: number) => void world.pauses.push(delay),
}))

let services: ServicesForTest
let person: Person
let space: string
let folder: string

beforeAll(async () => {
  services = await startServicesForTest()
  person = await services.signIn('lydia@example.org')
  space = (await person.call('GET', '/api/spaces')).body.personal[0].id
})
afterAll(() => services.dispose())
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'selvane-uploads-'))
  Object.assign(world, { url: services.url, token: person.token, hasSecretStore: true, pauses: [] })
  // Failed uploads are logged by the queue, and here they are expected.
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(async () => {
  await services.control.reset()
  vi.restoreAllMocks()
  // A finished upload may still be noting that it is.
  await rm(folder, { recursive: true, maxRetries: 10 })
})

/** A run of the program on the same folder, with its own queue. */
async function startProgram() {
  // Without this the import below would return the module already loaded, with the state of the
  // earlier run. `finishWriting` is imported after it as well, to belong to the same module
  // instance that this queue writes through.
  vi.resetModules()
  const { CloudUploadService } = await import('./upload-service')
  const { finishWriting } = await import('../../files/replace-safely')
  const queue = new CloudUploadService(join(folder, 'cloud-upload'))
  const events: UploadEvent[] = []
  // Listens before anything calls `init`, so the events of tasks resumed from the disk are caught
  // too.
  queue.on('progress', (event) => events.push(event))
  return { queue, events, quit: finishWriting }
}

/**
 * Bytes make the queue keep a copy in its cache; a string is taken as the path of a file. For a
 * path the default size would count its characters, so the caller has to give the file's size.
 */
async function reserve(
  data: Uint8Array | string,
  size = data.length,
  name = 'film.mp4',
): Promise<UploadRequest> {
  const place = await person.call('POST', `/api/spaces/${space}/files/upload-url`, {
    name,
    type: 'video',
    size,
  })
  const { fileId } = place.body
  // The file's id serves as the upload's id, so `uploadId` also names the task in the queue.
  return { ...place.body, uploadId: fileId, spaceId: space, fileName: name, fileType: 'video', size, data }
}

async function readFromCloud(fileId: string): Promise<Buffer> {
  const { body } = await person.call('GET', `/api/spaces/${space}/files/${fileId}/download`)
  return Buffer.from(await (await fetch(body.url)).arrayBuffer())
}

/**
 * 6 MiB is the transfer's chunk size. The request that creates the upload already carries the
 * first chunk, so this point is reached even while every PATCH is dropped.
 */
const firstPiece = ({ events }: { events: UploadEvent[] }) =>
  vi.waitFor(() => expect(events.at(-1)?.uploadedBytes).toBeGreaterThanOrEqual(6 * MIB))

const storedTasks = async () => JSON.parse(await readFile(join(folder, 'cloud-upload/tasks.json'), 'utf8'))
const copies = () => readdir(join(folder, 'cloud-upload/cache'))

test('a file reaches the space and leaves nothing behind', async () => {
  const { queue, events } = await startProgram()
  // One MiB more than a chunk, so the film needs a second request after the creating one.
  const film = randomBytes(7 * MIB)
  const request = await reserve(film)
  expect(await queue.startUpload(request)).toMatchObject({ ok: true, uploadedBytes: film.length })
  expect((await readFromCloud(request.fileId)).equals(film)).toBe(true)
  expect([await storedTasks(), await copies(), await queue.getActiveTasks()]).toEqual([[], [], []])
  // Progress is reported many times with the same message; neighbours that repeat are folded into
  // one.
  const messages = events.map(({ message }) => message).filter((message, at, all) => message !== all[at - 1])
  expect(messages).toEqual(['已加入上传队列', '准备上传', '上传中', '正在确认版本', '上传完成'])
  expect(Object.keys(events[0])).not.toEqual(expect.arrayContaining(['token']))
})

test('an upload that the end of the program cut off goes on at the next start', async () => {
  const before = await startProgram()
  // Pieces of 6, 6 and 2 MiB: the first goes with the POST, the other two need the PATCH requests
  // that are dropped below.
  const film = randomBytes(14 * MIB)
  const request = await reserve(film)
  await services.control.fail({ method: 'PATCH', path: `${RESUMABLE}/*`, drop: true, times: 99 })
  void before.queue.startUpload(request)
  await firstPiece(before)
  await before.quit()
  await services.control.reset()
  // Only the status is checked: progress changes the task in memory without a write, so the byte
  // count on the disk may lag behind.
  expect((await storedTasks())[0]).toMatchObject({ status: 'uploading' })
  expect(JSON.stringify(await storedTasks())).not.toContain(request.token)

  const after = await startProgram()
  await after.queue.init()
  await vi.waitFor(() => expect(after.events.at(-1)?.message).toBe('上传完成'))
  expect((await readFromCloud(request.fileId)).equals(film)).toBe(true)
  // Relies on the reset above having emptied the list of requests, as the first run did begin with
  // a POST.
  const sent = (await services.control.requests()).filter(({ path }) => path.startsWith(RESUMABLE))
  // It was not begun anew.
  expect(sent.map(({ method }) => method)).not.toContain('POST')
  expect(
    (await person.call('GET', `/api/spaces/${space}/files/${request.fileId}/versions`)).body.versions,
  ).toHaveLength(1)
})

test('a busy platform is asked again, and a complete upload is not lost over it', async () => {
  const { queue, events } = await startProgram()
  const request = await reserve(Buffer.from('a film'))
  const versions = { method: 'POST', path: `/api/spaces/${space}/files/${request.fileId}/versions` }
  await services.control.fail({ ...versions, status: 503, body: '<h1>Maintenance</h1>', times: 2 })
  // A guest network's log-in page.
  await services.control.fail({ ...versions, status: 200, body: '<h1>Welcome to our Wi-Fi</h1>' })
  expect(await queue.startUpload(request)).toMatchObject({ ok: true })
  // Two answers of 503 and one page with status 200 make three failures, and the fourth attempt
  // passes. Each new attempt goes through the transfer again; if the storage refuses the object as
  // already stored, `#transfer` accepts that, because `uploadedBytes` equals `size`.
  expect(world.pauses).toEqual([3000, 6000, 12_000])
  expect(events.map(({ message }) => message)).toContain('云端服务暂时不可用，3 秒后重试')
})

test('credentials that are refused are replaced, and the next version takes the file', async () => {
  const { queue } = await startProgram()
  const request = await reserve(Buffer.from('a film'))
  await services.control.fail({ path: `/api/spaces/*/files/${request.fileId}/versions`, status: 403 })
  const result = await queue.startUpload(request)
  expect(result).toMatchObject({ ok: true })
  // The order shows the path through `#recoverTask`: the status is noted first, then new
  // credentials are fetched. As the request for them names the file, the new place belongs to its
  // second version, and the bytes are sent again to it.
  expect(result.debug.join('\n')).toMatch(/status=403\nrefreshSignedUpload=.*\nstoragePath=.*v2\.mp4/)
  expect((await readFromCloud(request.fileId)).toString()).toBe('a film')
})

test('a failed upload stays until it is tried again by hand', async () => {
  const { queue } = await startProgram()
  // Only the queue's own sign-in is gone. `reserve` speaks as `person`, and the transfer uses the
  // upload's token, so it is the confirmation that fails.
  world.token = null
  const request = await reserve(Buffer.from('a film'))
  const result = await queue.startUpload(request)
  expect(result).toMatchObject({
    ok: false,
    error: '网络连接异常，自动重试已达上限（6 次），请检查网络或稍后手动重试',
  })
  // The pause doubles from 3 seconds and stops at 48: the sixth would be 96. The seventh failure
  // finds six retries used up and ends the run.
  expect(world.pauses).toEqual([3000, 6000, 12_000, 24_000, 48_000, 48_000])
  // Credentials are renewed before the status changes, so a failed renewal leaves the task at
  // `error` and it can be retried again.
  await expect(queue.retryTask(request.uploadId)).rejects.toThrow('当前登录状态已失效，无法刷新上传凭证')
  world.token = person.token
  expect(await queue.retryTask(request.uploadId)).toBe(true)
  // `true` above means only that a run has begun. The task leaves the stored list once its version
  // is confirmed.
  await vi.waitFor(async () => expect(await storedTasks()).toEqual([]))
  expect((await readFromCloud(request.fileId)).toString()).toBe('a film')
  expect(await queue.retryTask(request.uploadId)).toBe(false)
})

test('a removed upload ends at once, here and in the storage', async () => {
  const { queue, events } = await startProgram()
  const request = await reserve(randomBytes(14 * MIB))
  await services.control.fail({ method: 'PATCH', path: `${RESUMABLE}/*`, drop: true, times: 99 })
  const result = queue.startUpload(request)
  await firstPiece({ events })
  expect(await queue.removeTask(request.uploadId)).toBe(true)
  expect(await result).toMatchObject({ ok: false, error: '上传已取消' })
  expect([await storedTasks(), await copies()]).toEqual([[], []])
  // `stop(true)` sends the DELETE without anybody waiting for it, so it may arrive after
  // `removeTask` has answered.
  await vi.waitFor(async () =>
    expect((await services.control.requests()).some(({ method }) => method === 'DELETE')).toBe(true),
  )
  expect(await queue.removeTask(request.uploadId)).toBe(false)
})

test('only copies of its own are ever deleted, whatever the list says', async () => {
  const precious = join(folder, 'precious.mp4')
  await writeFile(precious, 'a film')
  const { queue } = await startProgram()
  expect(await queue.startUpload(await reserve(precious, 6))).toMatchObject({ ok: true })
  expect(existsSync(precious)).toBe(true)

  // Claims to be a copy from the cache, though its path lies outside. `#deleteCopy` checks the
  // path as well as the claim.
  const forged = {
    taskId: 't',
    fileName: 'x',
    size: 6,
    status: 'error',
    sourcePath: precious,
    sourceKind: 'managed-cache',
  }
  await mkdir(join(folder, 'cloud-upload'), { recursive: true })
  await writeFile(join(folder, 'cloud-upload/tasks.json'), JSON.stringify([forged, 'no task', { taskId: 7 }]))
  // `init` also runs tasks marked `error`. Having no credentials and no sign-in to get them, this
  // one cannot finish and stays listed until it is removed.
  world.token = null
  const next = await startProgram()
  expect((await next.queue.getActiveTasks()).map(({ taskId }) => taskId)).toEqual(['t'])
  await next.queue.removeTask('t')
  expect(existsSync(precious)).toBe(true)

  // JSON cut off in the middle counts as an empty list and does not keep the queue from starting.
  await writeFile(join(folder, 'cloud-upload/tasks.json'), '[{"taskId":')
  expect(await (await startProgram()).queue.getActiveTasks()).toEqual([])
})

const refused = (status: number, body?: object) =>
  new PlatformFailure({ message: '平台说的原因' }, codeOf(status, body), status)
/** As the transfer client tells of it. */
const cutOff = (causingError: Error) =>
  Object.assign(new Error('tus: failed'), { originalRequest: {}, causingError })

// The number in a row is how many retries came before: 0 gives 3 seconds, 1 gives 6, 4 gives 48,
// and at 6 the failure is final.
test.each([
  [
    'a version that is there already',
    refused(503, { code: 'recorded-twice' }),
    0,
    'fail',
    /^版本记录似乎已经存在/,
  ],
  ['a file that somebody edits', refused(423), 1, 'retry', /^云端文件当前被占用，6 秒后重试$/],
  [
    'a server error, the seventh time',
    refused(500),
    6,
    'fail',
    /^云端服务暂时不可用，自动重试已达上限（6 次）/,
  ],
  ['a broken line', cutOff(new Error('read ECONNRESET')), 0, 'retry', /^网络连接异常，3 秒后重试$/],
  ['anything without a status', new Error('odd'), 4, 'retry', /^上传中断，48 秒后重试$/],
  [
    'a file that has changed',
    cutOff(new SourceLost({ message: '文件已被更改' })),
    0,
    'fail',
    /^文件已被更改$/,
  ],
  // An id in a text may hold any figure or word.
  ['a wrong request', refused(400), 0, 'fail', /^平台说的原因$/],
  ['a full space', refused(413, { code: 'no-room' }), 0, 'fail', /^平台说的原因$/],
])('%s', (_name, error, retryCount, kind, message) => {
  expect(judgeFailure(error, retryCount)).toMatchObject({ kind, message: expect.stringMatching(message) })
})

// A bare 400 is the request's own fault, while the same status with `permission-ended` calls for
// renewal. Figures in an error's text, like 403 here, don't count as a status.
test('new credentials are asked for where they may help', () => {
  const errors = [
    refused(401),
    refused(404),
    refused(400, { code: 'permission-ended' }),
    refused(400),
    new Error('403'),
  ]
  expect(errors.map((error) => needsNewCredentials(getFailureCode(error)))).toEqual([
    true,
    true,
    true,
    false,
    false,
  ])
  // A status of 200 names no failure, so none is returned, and `#recoverTask` would note
  // `status=unknown`.
  expect(getErrorStatus({ originalResponse: { getStatus: () => 200 } })).toBeUndefined()
})
