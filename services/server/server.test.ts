/*
 * Runs whole platforms in this process, on one port and in a temporary folder, and talks to them
 * over HTTP as a program or a browser would. start puts each server into running, which afterEach
 * stops before it deletes the folder; a test that stops its own server empties the list itself.
 * signIn goes from a device code through the approval page to a token, and callAs sends requests
 * with that token. Some tests also open the database directly, beside the running server. The last
 * ones check settings and addresses without any server.
 */
import { createHash, randomBytes } from 'node:crypto'
import { subscribe, unsubscribe } from 'node:diagnostics_channel'
import { mkdtemp, readdir, rm } from 'node:fs/promises'
import type { Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import * as tus from 'tus-js-client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { protectPassword, setPassword } from '../accounts/passwords'
import { openData } from '../app'
import { controlServices } from '../control-client'
import { backUp } from './backup'
import { isLocalNetwork, networkOf } from './networks'
import { STORAGE_KEYS, startObjectStorage } from './object-storage.fixture'
import { restore } from './restore'
import { readSettings } from './settings'
import { type RunningServer, startServer } from './start'

const SECRET = 'only-for-this-test'
/** Below those that the system hands out to connections: here a taken port is an error. */
const PORT = 10_000 + (process.pid % 8000)

let folder: string
let running: RunningServer[]

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), '.selvane-platform-'))
  running = []
})
afterEach(async () => {
  vi.useRealTimers()
  // The servers end before their folder is removed, and the port is free for the next test.
  for (const server of running) await server.stop()
  await rm(folder, { recursive: true })
})

const settingsFor = (data: string, more: Record<string, string> = {}) =>
  readSettings({ PLATFORM_FOLDER: join(folder, data), PLATFORM_LISTEN: `127.0.0.1:${PORT}`, ...more })

/**
 * data names a folder within the temporary one, so a test can start again on the same data or
 * beside it. The url in the answer is the local one, even if more announces another address.
 */
async function start(data = 'data', more = {}, controlSecret?: string) {
  const settings = settingsFor(data, { PLATFORM_API_URL: `http://127.0.0.1:${PORT}`, ...more })
  const server = await startServer(settings, { resourcesFolder: folder, controlSecret })
  running.push(server)
  return { ...server, url: `http://127.0.0.1:${PORT}`, settings }
}

async function ask(url: string, path: string, body: object) {
  const answer = await fetch(url + path, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
  })
  return (await answer.json()) as ReturnType<typeof JSON.parse>
}

/** Fills in the page on which a person approves their program. Answers what it complains of, and the sign-in. */
async function signIn(url: string, fields: Record<string, string>, headers: Record<string, string> = {}) {
  const { userCode, deviceCode } = await ask(url, '/api/auth/device-authorize', { deviceName: 'Booth' })
  // The redirect isn't followed, because the cookie is set on this very answer.
  const page = await fetch(`${url}/device`, {
    method: 'POST',
    headers: { Origin: url, 'Accept-Language': 'en', ...headers },
    body: new URLSearchParams({ code: userCode, ...fields }),
    redirect: 'manual',
  })
  const error = /role="alert">([^<]*)/.exec(await page.text())?.[1]
  // Asked after a refusal, too: then there is no session, and token is undefined. A test can check
  // either error or token.
  const { session } = await ask(url, '/api/auth/device-token', { deviceCode })
  const cookie = page.headers.get('set-cookie')?.split(';')[0]
  return { error, token: session?.access_token as string | undefined, cookie }
}

const callAs =
  (url: string, token: string | undefined) => async (method: string, path: string, body?: object) => {
    const headers = { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` }
    const answer = await fetch(url + path, { method, headers, body: body && JSON.stringify(body) })
    return (await answer.json()) as ReturnType<typeof JSON.parse>
  }

const ana = { email: 'ana@example.org', name: 'Ana', password: 'bread & fish' }

test('a new account takes an invitation, which serves one person', async () => {
  const { url, firstInvitation = '', stop } = await start()
  expect((await signIn(url, ana)).error).toContain('Enter the invitation code')
  expect((await signIn(url, { ...ana, invitation: 'GUESSED2' })).error).toContain('not valid')
  // Makes " gues SED2" of a code such as GUESSED2: neither spaces nor small letters may matter
  // when somebody types it.
  const typed = ` ${firstInvitation.toLowerCase().slice(0, 4)} ${firstInvitation.slice(4)}`
  expect((await signIn(url, { ...ana, invitation: typed })).token).toBeTruthy()
  const ben = { ...ana, email: 'ben@example.org', invitation: firstInvitation }
  expect((await signIn(url, ben)).error).toContain('not valid')
  // Whoever has an account needs none, and nobody is told a first code again.
  expect((await signIn(url, ana)).token).toBeTruthy()
  // Stopped by hand to start again on the same data. The list is emptied so that afterEach doesn't
  // stop this server a second time.
  await stop()
  running = []
  expect((await start()).firstInvitation).toBeUndefined()
})

test('a form that is sent twice at once makes one account', async () => {
  const { url, firstInvitation: invitation = '' } = await start()
  const { userCode: code } = await ask(url, '/api/auth/device-authorize', { deviceName: 'Booth' })
  const send = async () => {
    const body = new URLSearchParams({ ...ana, code, invitation })
    const init = { method: 'POST', headers: { Origin: url }, body, redirect: 'manual' } as const
    return (await fetch(`${url}/device`, init)).status
  }
  // The code and the invitation are the same in all three, and an invitation serves one person.
  // The later ones still have to be sent on like the first, not met with an error.
  expect(await Promise.all([send(), send(), send()])).toEqual([303, 303, 303])
})

test('a password that was forgotten or tried too often is set anew', async () => {
  const { url, firstInvitation = '', settings } = await start()
  const { token } = await signIn(url, { ...ana, invitation: firstInvitation })
  // The time to wait mustn't pass while a slow machine reckons.
  vi.useFakeTimers({ toFake: ['Date'] })
  // After these six even the right password is refused, which the next line checks.
  for (let guess = 0; guess < 6; guess++) await signIn(url, { ...ana, password: `guess ${guess}` })
  expect((await signIn(url, ana)).error).toContain('Too many')
  // As the command does it, while the platform runs.
  const database = openData(settings.folder)
  // There is one account in this database, so the query needs no condition.
  const id = database.prepare('SELECT id FROM users').pluck().get() as string
  setPassword(database, id, await protectPassword('a new one'))
  database.close()
  // The clock has stood still since the guesses, so the wait can't have run out. That the answer
  // is no longer "Too many" shows that setting a password ends the wait.
  expect((await signIn(url, ana)).error).toContain('This is not the password')
  expect((await signIn(url, { ...ana, password: 'a new one' })).token).toBeTruthy()
  // Whoever knew the old one may have it still open.
  expect(await callAs(url, token)('GET', '/api/spaces')).toMatchObject({ code: 'signed-out' })
})

test('a stranger’s guesses lock out the stranger, and nobody else', async () => {
  // An https address without a certificate means that a proxy stands in front. Only then does
  // X-Forwarded-For count as the sender, which lets this test come from several networks.
  const { url, firstInvitation: invitation = '' } = await start('data', {
    PLATFORM_API_URL: 'https://cloud.example.org',
  })
  const from = (address: string) => ({ 'X-Forwarded-For': address })
  const { cookie = '' } = await signIn(url, { ...ana, invitation }, from('203.0.113.1'))
  vi.useFakeTimers({ toFake: ['Date'] })
  const wrong = { ...ana, password: 'a guess' }
  for (let guess = 0; guess < 6; guess++) await signIn(url, wrong, from('203.0.113.1'))
  expect((await signIn(url, ana, from('203.0.113.2'))).error).toContain('Too many')
  // In her own browser she is known, also when the stranger sits in the same building.
  expect((await signIn(url, ana, { ...from('203.0.113.2'), cookie })).token).toBeTruthy()
  expect((await signIn(url, ana, from('198.51.100.1'))).token).toBeTruthy()
  // A stolen cookie helps nobody to guess.
  for (let guess = 0; guess < 6; guess++) await signIn(url, wrong, { ...from('203.0.113.3'), cookie })
  // The cookie gave its owner a way past the lock above. Here the wrong guesses were made with it,
  // so it no longer helps.
  expect((await signIn(url, ana, { ...from('203.0.113.3'), cookie })).error).toContain('Too many')
})

// Each row holds the end of the test's name, the path, how many requests get through, and the
// content type of the refusal: a page for people, JSON for programs.
test.each([
  ['try so many codes', '/device', 400, /^text\/html/],
  ['begin so many sign-ins', '/api/auth/device-authorize', 200, /^application\/json/],
])(
  'one network can only %s, from whichever address and however it writes the path',
  async (_name, path, most, readable) => {
    const { url } = await start('data', { PLATFORM_API_URL: 'https://cloud.example.org' })
    // All three have to count towards one limit; otherwise each spelling would bring a fresh
    // allowance.
    const spellings = [path, `${path}/`, path.toUpperCase()]
    const send = async (address: string, count = 0) => {
      const headers = { 'X-Forwarded-For': address }
      const answer = await fetch(url + spellings[count % 3], { method: 'POST', headers })
      if (answer.status === 429) expect(answer.headers.get('content-type')).toMatch(readable)
      return answer.status
    }
    const statuses = []
    // Sends one request more than allowed, from changing addresses in 203.0.113. With a limit of
    // 200, the places 0 to 199 get through and place 200 holds the first 429.
    for (let count = 0; count <= most; count++) statuses.push(await send(`203.0.113.${count % 256}`, count))
    // The 400 at the end is a status: the other network is let in, and its request is refused only
    // because it has no body.
    expect([statuses.indexOf(429), await send('203.0.114.1')]).toEqual([most, 400])
  },
)

test('what strangers leave has a size and an end', async () => {
  const { url, settings } = await start()
  const long = 'x'.repeat(5000)
  expect((await ask(url, '/api/auth/device-authorize', { deviceName: long })).code).toBe('too-large')
  const database = openData(settings.folder)
  // Counts from 1 to count inside SQLite and adds all rows in one statement. The columns may use
  // n, so that hash1, hash2 and so on differ.
  const fill = (table: string, columns: string, count: number) =>
    database.exec(`WITH RECURSIVE numbers (n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM numbers WHERE n < ${count})
      INSERT INTO ${table} SELECT ${columns} FROM numbers`)
  const later = Date.now() + 60_000
  fill('device_codes', `'hash' || n, 'code' || n, 'Booth', ${later}, NULL, NULL`, 12_000)
  fill('usage_events', `n, 'device', '1', 'linux', 'en', '{}', 0`, 201_000)

  const { userCode } = await ask(url, '/api/auth/device-authorize', { deviceName: 'Booth' })
  const device = { deviceId: '0'.repeat(32), appVersion: '1', platform: 'linux', language: 'en' }
  // The second event has a name of 5000 characters. It is dropped without taking the first one
  // with it, as the last query below shows.
  await ask(url, '/api/events', { ...device, events: [{ name: 'step' }, { name: long }] })
  const read = (query: string) => database.prepare(query).pluck().get()
  // Of the 12,000 codes the newest 10,000 stay when another is asked for, which makes 10,001. The
  // events are cut to 200,000 with the new one among them.
  expect([
    read('SELECT count(*) FROM device_codes'),
    read('SELECT user_code FROM device_codes ORDER BY rowid DESC'),
    read('SELECT count(*) FROM usage_events'),
    read('SELECT event FROM usage_events ORDER BY id DESC'),
  ]).toEqual([10_001, userCode, 200_000, '{"name":"step"}'])
  database.close()
})

test('a route reads no more than it needs', async () => {
  const { url, firstInvitation = '' } = await start()
  const { token } = await signIn(url, { ...ana, invitation: firstInvitation })
  const call = callAs(url, token)
  const resolve = async (count: number) => {
    // A checksum takes 35 characters in JSON, quotes and comma included. So 5001 are a short body
    // with one entry too many, while 100,000 make 3.5 million characters and are refused for their
    // size.
    const checksums = Array(count).fill('0'.repeat(32))
    return (await call('POST', '/api/resources/resolve', { checksums })).code
  }
  expect([await resolve(5000), await resolve(5001), await resolve(100_000)]).toEqual([
    undefined,
    'malformed',
    'too-large',
  ])
  const files = `/api/spaces/${(await call('GET', '/api/spaces')).personal[0].id}/files`
  const { fileId } = await call('POST', `${files}/upload-url`, { name: 'a.qz', type: 'qz', size: 1 })
  const manuscript = 'x'.repeat(3_000_000)
  const programme = { content: { manuscript }, size: manuscript.length }
  expect(await call('POST', `${files}/${fileId}/versions`, programme)).toEqual({ version: 2 })
  // Its length would be all right, but reading it takes longer than anybody waits.
  const endless = Array(4_000_000).fill(1)
  // Four million ones with their commas are about eight million characters, and four million
  // values to read, where the manuscript was a single one.
  const refused = await call('POST', `${files}/${fileId}/versions`, { ...programme, content: { endless } })
  expect(refused.code).toBe('too-large')
})

test('a copy made while the platform runs takes its place', async () => {
  const { url, firstInvitation = '', settings, stop } = await start()
  const { token } = await signIn(url, { ...ana, invitation: firstInvitation })
  const call = callAs(url, token)
  const files = `/api/spaces/${(await call('GET', '/api/spaces')).personal[0].id}/files`
  // The way of every upload: ask for a place, send the bytes to its signed address, then confirm
  // the version. The PUT carries no token, as the address itself is enough.
  const save = async (bytes: string) => {
    const size = bytes.length
    const place = await call('POST', `${files}/upload-url`, { name: 'film.mp4', type: 'video', size })
    await fetch(place.signedUrl, { method: 'PUT', body: bytes })
    const { version, storagePath } = place
    await call('POST', `${files}/${place.fileId}/versions`, { version, storagePath, size })
    return `${files}/${place.fileId}`
  }
  const film = await save('a film')
  const copy = join(folder, 'copy')
  expect(await backUp(settings.folder, copy)).toEqual({ copied: 1, missing: 0 })
  await save('another one')
  // The same folder is used again, and only the film that came since is copied: one file, not two.
  expect(await backUp(settings.folder, copy)).toEqual({ copied: 1, missing: 0 })

  await stop()
  running = []
  // The target is a folder that doesn't exist yet, so nothing has to be set aside.
  await restore(copy, settingsFor('new').folder)
  await start('new')
  // call still holds the token from the first platform. It works because the sign-in came along in
  // the copied database, and the new server listens on the same port. waitFor tries again if the
  // request itself fails.
  const { url: address } = await vi.waitFor(() => call('GET', `${film}/download`))
  expect(await (await fetch(address)).text()).toBe('a film')
})

test('files can lie in a bucket, sent in pieces and read from the middle', async () => {
  const storage = await startObjectStorage(join(folder, 'storage'), 'selvane')
  // The platform runs in this process, so it finds the storage's keys in the environment. They are
  // taken back in finally, also when the test fails.
  for (const [name, value] of Object.entries(STORAGE_KEYS)) vi.stubEnv(name, value)
  try {
    const { url, firstInvitation = '' } = await start('data', { PLATFORM_BUCKET: storage.address })
    const { token } = await signIn(url, { ...ana, invitation: firstInvitation })
    const call = callAs(url, token)
    const files = `/api/spaces/${(await call('GET', '/api/spaces')).personal[0].id}/files`
    const film = randomBytes(7 * 1024 ** 2)
    const place = await call('POST', `${files}/upload-url`, {
      name: 'film.mp4',
      type: 'video',
      size: film.length,
    })
    // Seven MiB in chunks of three go out as 3, 3 and 1, so the last piece is smaller. A stream
    // doesn't tell its length, which is why uploadSize is given.
    await new Promise<void>((resolve, reject) => {
      new tus.Upload(Readable.from([film]), {
        endpoint: place.resumableEndpoint,
        uploadSize: film.length,
        chunkSize: 3 * 1024 ** 2,
        headers: { 'x-signature': place.token },
        metadata: { contentType: 'video/mp4' },
        onSuccess: () => resolve(),
        onError: reject,
      }).start()
    })
    const { version, storagePath, fileId } = place
    const confirmed = { version, storagePath, size: film.length }
    expect(await call('POST', `${files}/${fileId}/versions`, confirmed)).toEqual({ version: 1 })
    const { url: address } = await call('GET', `${files}/${fileId}/download`)
    const whole = await fetch(address)
    // With status 200 the text isn't read, which leaves the body for arrayBuffer below. With
    // another status the text lands in the failure message.
    expect([whole.headers.get('content-type'), whole.status === 200 || (await whole.text())]).toEqual([
      'video/mp4',
      true,
    ])
    expect(Buffer.from(await whole.arrayBuffer()).equals(film)).toBe(true)
    // Range counts its last byte in, subarray doesn't: both mean ten bytes. They lie in the second
    // chunk sent, which runs from 3,145,728 to 6,291,455.
    const part = await fetch(address, { headers: { Range: 'bytes=5000000-5000009' } })
    expect([part.status, Buffer.from(await part.arrayBuffer())]).toEqual([
      206,
      film.subarray(5_000_000, 5_000_010),
    ])

    const checksum = createHash('md5').update('dawn').digest('hex')
    // The path is /api/spaces/ID/files, and splitting it puts an empty piece first, so the space
    // is at index 3. The size is that of the word dawn.
    const picture = { checksum, spaceId: files.split('/')[3], size: 4, resourceName: 'dawn.png' }
    const { signedUrl } = await call('POST', '/api/resources/upload-shared', picture)
    await fetch(signedUrl, { method: 'PUT', body: 'dawn' })
    const placed = await call('POST', '/api/resources/confirm-upload', picture)
    // The same checksum in the same space needs no second upload, so no address is given.
    expect(await call('POST', '/api/resources/upload-shared', picture)).toEqual({ action: 'exists' })

    for (const id of [fileId, placed.fileId]) await call('DELETE', `${files}/${id}`)
    expect((await fetch(address)).status).toBe(404)
    // What is left is s3rver's own folder for unfinished uploads. Both objects have gone from the
    // bucket, not just from the database.
    expect(await readdir(join(folder, 'storage/selvane'))).toEqual(['._S3rver_uploads'])
  } finally {
    vi.unstubAllEnvs()
    await storage.stop()
  }
})

test('a taken port is no reason to go where nobody looks', async () => {
  await start()
  // The other data folder rules out a quarrel over the database: only the port is shared. The
  // failed server never gets into running.
  await expect(start('other')).rejects.toThrow(`port ${PORT} is taken`)
})

test('without a certificate only the own network is served, whatever a request says of itself', async () => {
  const { url } = await start()
  let sender = ''
  const comeFromThere = (event: unknown) =>
    Object.defineProperty((event as { socket: Socket }).socket, 'remoteAddress', { get: () => sender })
  subscribe('net.server.socket', comeFromThere)
  const askFrom = async (address: string) => {
    sender = address
    return (await fetch(`${url}/device`, { headers: { 'X-Forwarded-For': '192.168.1.20' } })).status
  }
  // Both requests claim a local address in the header. The second is refused all the same, since
  // without a proxy only the socket counts.
  expect([await askFrom('192.168.1.20'), await askFrom('203.0.113.9')]).toEqual([200, 403])
  // The channel belongs to the whole process: left subscribed, it would change the sender of later
  // tests, too.
  unsubscribe('net.server.socket', comeFromThere)
})

test('the control interface stays closed without its secret', async () => {
  const { url } = await start('data', {}, SECRET)
  await expect(controlServices(url, 'guessed').requests()).rejects.toThrow('403')
})

test.each([
  [{ PLATFORM_CERTIFICATE: 'a.pem' }, /belong together/],
  [{ PLATFORM_LISTEN: 'here' }, /has to be a port/],
  [{ PLATFORM_API_URL: 'cloud.example.org' }, /whole address/],
  [{ PLATFORM_API_URL: 'http://a.b', PLATFORM_CERTIFICATE: 'a', PLATFORM_KEY: 'b' }, /begins with https/],
])('settings such as %o are explained', (settings, message) => {
  expect(() => readSettings(settings)).toThrow(message)
})

test('behind a proxy only that has to reach it', () => {
  const settings = readSettings({ PLATFORM_API_URL: 'https://cloud.example.org/' })
  expect(settings).toMatchObject({ url: 'https://cloud.example.org', host: '127.0.0.1', isBehindProxy: true })
})

test.each([
  ['192.168.1.20', true, '192.168.1.20'],
  ['::ffff:10.0.0.7', true, '10.0.0.7'],
  ['172.32.0.1', false, '172.32.0'],
  ['::1', true, '0:0:0:0'],
  ['fe80::1%eth0', true, 'fe80:0:0:0'],
  ['2001:db8:1:2ff::9', false, '2001:db8:1:2'],
  ['2001:db8:1:2aa:3::', false, '2001:db8:1:2'],
])('%s', (address, isLocal, network) => {
  expect([isLocalNetwork(address), networkOf(address)]).toEqual([isLocal, network])
})
