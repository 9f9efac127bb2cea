/*
 * Runs the local services in a temporary folder and talks to them over HTTP, as a device, a
 * browser or another web site would. `folder` and `services` are made anew before each test, and
 * the helpers read `services.url` at the moment of a call, so a test that restarts the services
 * has to assign the new ones there. A sign-in takes three steps: `startSignIn` asks for the codes,
 * a person approves through the form or the control interface, and `poll` fetches the session.
 * Tests of time move the `Date` of this process, which the services share.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { request } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type LocalServices, startLocalServices } from '.'
import { controlServices } from './control-client'

const SECRET = 'only-for-this-test'
/** Away from the usual one, which programs started by other tests may take while these services restart. */
const PORT = 20_000 + (process.pid % 10_000)
/**
 * Sent in a header by `startSignIn`. With any other value there, the approval page asks for a
 * password.
 */
const PROGRAM = 'only-the-program-knows'
/**
 * Spread straight into the form, so its property names have to be those of the form's fields.
 */
const ana = { email: 'ana@example.org', name: 'Ana' }

let folder: string
let services: LocalServices

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), '.selvane-services-'))
  services = await startLocalServices({ folder, port: PORT, appSecret: PROGRAM, controlSecret: SECRET })
})

afterEach(async () => {
  // Stops first, because the database lies in the folder that goes next. A test that starts
  // further services stops them itself.
  await services.stop()
  await rm(folder, { recursive: true })
})

interface Call extends Omit<RequestInit, 'body'> {
  token?: string
  body?: unknown
}

/**
 * A body makes it a POST, and `init` may override that with PATCH or DELETE. Headers are merged
 * one by one, so they have to be a plain object: spreading a `Headers` would add nothing.
 */
async function call(path: string, { token, body, ...init }: Call = {}) {
  const response = await fetch(services.url + path, {
    method: body === undefined ? 'GET' : 'POST',
    ...init,
    headers: {
      'Content-Type': 'application/json',
      ...(token && { Authorization: `Bearer ${token}` }),
      ...init.headers,
    },
    body: body === undefined ? undefined : JSON.stringify(body),
  })
  // Throws when the reply isn't JSON. The test of failing routes counts on that.
  return { status: response.status, body: JSON.parse(await response.text()) }
}

async function startSignIn(secret = PROGRAM) {
  const headers = { 'x-selvane-program': secret }
  const { body } = await call('/api/auth/device-authorize', { headers, body: { deviceName: 'Booth' } })
  // Joins the last three groups of the address: one that ends in -ab12-cd34-ef56 gives
  // ab12cd34ef56. Sent with the form, this key spares the person a password.
  const key = /(-\w{4}){3}$/.exec(body.verificationUrl)?.[0].replaceAll('-', '') ?? ''
  return { ...body, key }
}
const poll = (deviceCode: string) => call('/api/auth/device-token', { body: { deviceCode } })

/** What a browser sends when the person presses the button of the approval page. */
const submitForm = (fields: Record<string, string>, headers: Record<string, string> = {}) =>
  fetch(`${services.url}/device`, {
    method: 'POST',
    headers: { Origin: services.url, 'Accept-Language': 'en', ...headers },
    body: new URLSearchParams(fields),
  })

/**
 * Approves through the control interface instead of the form, so an account made this way has no
 * password.
 */
async function signIn(person: typeof ana) {
  const { userCode, deviceCode } = await startSignIn()
  await controlServices(services.url, SECRET).approve(userCode, person.email, person.name)
  return (await poll(deviceCode)).body
}

test('a person approves the waiting device on the web page and finds a space of their own', async () => {
  const { userCode, deviceCode, verificationUrl, key } = await startSignIn()
  expect((await poll(deviceCode)).body).toEqual({ status: 'pending' })

  // Typed by hand where no browser opened: small letters, a hyphen forgotten.
  const typed = verificationUrl.toLowerCase().replace('-', '')
  // The page follows the first language of this header, hence the traditional characters expected
  // below.
  const form = await (await fetch(typed, { headers: { 'Accept-Language': 'zh-TW,en;q=0.5' } })).text()
  expect(form).toContain(`value="${userCode}"`)
  expect(form).toContain('授權登錄')
  expect(form).not.toContain('type="password"')

  // A code such as ABCD-2345 goes out as "abcd 2345" and still has to be found.
  const done = await submitForm({ ...ana, key, code: userCode.toLowerCase().replace('-', ' ') })
  expect(await done.text()).toContain('You are signed in')

  const { body } = await poll(deviceCode)
  expect(body).toMatchObject({
    status: 'authorized',
    deviceName: 'Booth',
    session: { user: { email: ana.email } },
  })
  // `toMatchObject` compares the length of arrays, too: there is exactly one personal space, and
  // no team.
  const spaces = await call('/api/spaces', { token: body.session.access_token })
  expect(spaces.body).toMatchObject({ personal: [{ type: 'personal', storageUsedBytes: 0 }], team: [] })
})

test('whom the program has not sent needs a password, and nobody gets at an account without', async () => {
  await signIn(ana)
  // Each attempt begins a sign-in of its own with a wrong program secret. The result is a pair:
  // the text of the first alert on the page, and the address that got in. Success reads
  // [undefined, address], a refusal [text, undefined].
  const enter = async (fields: Record<string, string>) => {
    const { userCode, deviceCode } = await startSignIn('guessed')
    const page = await (await submitForm({ code: userCode, ...fields })).text()
    return [/role="alert">([^<]*)/.exec(page)?.[1], (await poll(deviceCode)).body.session?.user.email]
  }
  // The key of another code opens nothing.
  const { key } = await startSignIn()
  expect(await enter({ ...ana, key, password: 'whatever it is' })).toEqual([
    expect.stringContaining('This account has no password'),
    undefined,
  ])

  const ben = { email: 'ben@example.org', password: 'bread & fish' }
  expect(await enter({ ...ben, name: 'Ben', password: 'short' })).toEqual([
    'Choose a password of at least 8 characters',
    undefined,
  ])
  // Ben has no account yet, so a name is needed. The next line makes the account, and after that
  // address and password are enough.
  expect(await enter(ben)).toEqual(['Enter your name', undefined])
  expect(await enter({ ...ben, name: 'Ben' })).toEqual([undefined, ben.email])
  expect(await enter(ben)).toEqual([undefined, ben.email])

  // The time to wait mustn't pass while a slow machine reckons.
  vi.useFakeTimers({ toFake: ['Date'] })
  // Only `Date` is replaced, and it stands still from here on. Real timers keep running, or the
  // requests would hang.
  const guesses = []
  for (let guess = 0; guess < 6; guess++)
    guesses.push((await enter({ ...ben, password: `guess ${guess}` }))[0])
  // Five wrong guesses are answered as such, and the sixth is turned away unread.
  expect(guesses).toEqual([
    ...Array(5).fill(expect.stringContaining('This is not the password')),
    'Too many attempts. Try again later',
  ])
  // The right one has to wait, too.
  expect((await enter(ben))[0]).toBe('Too many attempts. Try again later')
  // The clock still shows the moment of the guesses, so this is exactly one minute later.
  vi.setSystemTime(Date.now() + 60_000)
  expect(await enter(ben)).toEqual([undefined, ben.email])
  vi.useRealTimers()
  expect(await readFile(join(folder, 'platform.db-wal'))).not.toContain('bread')
})

test('the approval page says what is wrong and keeps what was typed', async () => {
  const { userCode, deviceCode, key } = await startSignIn()
  const control = controlServices(services.url, SECRET)

  // Three mistakes at once, and no key: the page has to name the wrong code and the wrong address
  // together, escape the name it gives back, and ask for a password.
  const wrong = await submitForm({ code: 'ZZZZ-9999', email: 'ana@nowhere', name: '"><script>' })
  expect(wrong.status).toBe(400)
  const page = await wrong.text()
  expect(page).toContain('There is no such code')
  expect(page).toContain('Enter a complete e-mail address')
  expect(page).toContain('value="&quot;&gt;&lt;script&gt;"')
  expect(page).toContain('type="password"')
  // Nobody whom the program has sent has to invent a password for a mistyped code.
  const mistyped = await submitForm({ ...ana, key, code: 'ZZZZ-9999' })
  expect(await mistyped.text()).not.toContain('type="password"')

  // Ends the code at once, without moving the clock. Both sides have to learn of it: the person on
  // the page and the waiting device.
  await control.expireCode(userCode)
  expect(await (await submitForm({ ...ana, key, code: userCode })).text()).toContain('This code has expired')
  expect((await poll(deviceCode)).body).toEqual({ status: 'expired' })
})

test('a lost reply does not cost the sign-in, and unbinding ends every token of the device', async () => {
  const { userCode, deviceCode, key } = await startSignIn()
  await submitForm({ ...ana, key, code: userCode })
  // This reply is thrown away, as if it had been lost. The next poll has to bring the session
  // again.
  await poll(deviceCode)
  const { deviceToken, session } = (await poll(deviceCode)).body

  const renewed = await call('/api/auth/device-verify', { body: { deviceToken } })
  expect(renewed.body).toMatchObject({ valid: true, deviceName: 'Booth' })

  await call('/api/auth/device-revoke', { body: { deviceToken } })
  // Neither token has reached its hour, the first session's or the renewed one's. They end because
  // the device does.
  for (const token of [session.access_token, renewed.body.session.access_token]) {
    expect(await call('/api/spaces', { token })).toMatchObject({ status: 401 })
  }
  expect(await call('/api/auth/device-verify', { body: { deviceToken } })).toMatchObject({ status: 401 })
})

test('a token opens nothing when its hour is over, and the device gets a new one', async () => {
  const { deviceToken, session } = await signIn(ana)
  const ask = async (token: string) => (await call('/api/spaces', { token })).status
  // Two hours ahead, past the 60 minutes of the access token. The device token has to outlive it,
  // since it fetches the new one.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 2 * 60 * 60 * 1000 })
  try {
    expect(await ask(session.access_token)).toBe(401)
    const renewed = await call('/api/auth/device-verify', { body: { deviceToken } })
    expect(await ask(renewed.body.session.access_token)).toBe(200)
  } finally {
    vi.useRealTimers()
  }
})

test('an address signs in to the same account however it is written, another to its own', async () => {
  const first = await signIn(ana)
  // Capitals in the address and another name must not make a second account.
  const again = await signIn({ email: 'Ana@Example.org', name: 'Ana Maria' })
  const other = await signIn({ email: 'ben@example.org', name: 'Ben' })
  expect(again.session.user.id).toBe(first.session.user.id)
  expect(other.session.user.id).not.toBe(first.session.user.id)
})

test('a team has a space under its name, which only its owner can delete', async () => {
  const anaToken = (await signIn(ana)).session.access_token
  const benToken = (await signIn({ email: 'ben@example.org', name: 'Ben' })).session.access_token
  const { teamId, spaceId } = (await call('/api/teams', { token: anaToken, body: { name: ' 敬拜团队 ' } }))
    .body
  const change = (token: string, method: string, body?: unknown) =>
    call(`/api/teams/${teamId}`, { token, method, body })

  await change(anaToken, 'PATCH', { name: 'Sunday' })
  // The space keeps its id and takes the team's new name.
  expect((await call('/api/spaces', { token: anaToken })).body.team).toMatchObject([
    { id: spaceId, name: 'Sunday', teamId },
  ])
  expect((await call('/api/spaces', { token: benToken })).body.team).toEqual([])

  // Ben is told that there is no such team, not that he lacks the right.
  expect(await change(benToken, 'DELETE')).toMatchObject({ status: 404, body: { error: '团队不存在' } })
  expect(await change(anaToken, 'DELETE')).toMatchObject({ status: 200 })
  expect((await call('/api/spaces', { token: anaToken })).body.team).toEqual([])
})

test('after a restart the address, the account and its tokens are still good', async () => {
  const { url } = services
  const { session } = await signIn(ana)
  await services.stop()
  // Neither port nor secrets are passed, so the same address can only come from what the folder
  // keeps.
  services = await startLocalServices({ folder })
  expect(services.url).toBe(url)
  // The client needs a moment to see that its old connections are gone.
  const askAgain = () => call('/api/spaces', { token: session.access_token })
  // Repeats only while the request itself fails. A 401 would end the waiting and fail the test.
  expect(await vi.waitFor(askAgain)).toMatchObject({ status: 200 })
  // Started without a secret, there is no control interface.
  expect((await fetch(`${url}/__control/requests`)).status).toBe(404)
})

test('a damaged database is kept aside, and people can sign in again', async () => {
  await services.stop()
  const damaged = 'no database at all '.repeat(300)
  await writeFile(join(folder, 'platform.db'), damaged)
  const notice = vi.spyOn(console, 'error').mockImplementation(() => {})
  // The control secret is needed again, because `signIn` approves with it.
  services = await startLocalServices({ folder, controlSecret: SECRET })
  notice.mockRestore()
  expect(await vi.waitFor(() => signIn(ana))).toMatchObject({ status: 'authorized' })
  expect(await readFile(join(folder, 'platform.db.damaged'), 'utf8')).toBe(damaged)
})

test('a port that is taken is stepped over', async () => {
  // Asks for the very port that `services` holds, with a folder of its own.
  const neighbour = await startLocalServices({
    folder: join(folder, 'neighbour'),
    port: Number(new URL(services.url).port),
  })
  expect(neighbour.url).not.toBe(services.url)
  expect((await fetch(`${neighbour.webServiceUrl}/health`, { method: 'HEAD' })).status).toBe(200)
  // Has to end here: `afterEach` stops only `services`, and then removes the folder around this
  // one.
  await neighbour.stop()
})

// Columns: name, path, what `call` gets, status, code, text. Rows with a body are sent as POST,
// the others as GET.
test.each([
  ['no token', '/api/spaces', {}, 401, 'signed-out', '登录状态已失效，请重新登录'],
  [
    'a forged token',
    '/api/spaces',
    { token: 'eyJhbGciOiJub25lIn0.e30.' },
    401,
    'signed-out',
    '登录状态已失效，请重新登录',
  ],
  ['an unknown route', '/nothing', {}, 404, 'not-found', '接口不存在'],
  ['a missing field', '/api/auth/device-token', { body: {} }, 400, 'malformed', '缺少参数：deviceCode'],
  [
    'a fault that names no route',
    '/__control/faults',
    { body: {}, headers: { 'x-selvane-control': SECRET } },
    400,
    'malformed',
    '缺少参数：path',
  ],
  [
    "another web site's page that wants to sign in",
    '/api/auth/device-authorize',
    { body: { deviceName: 'x' }, headers: { Origin: 'https://example.org' } },
    403,
    'no-right',
    '不接受其他网页的登录请求',
  ],
])('refuses %s with a text for people and a code', async (_name, path, init, status, code, error) => {
  expect(await call(path, init)).toMatchObject({ status, body: { error, code } })
})

test('refuses a web site that has pointed a name of its own at this computer', async () => {
  const { port } = new URL(services.url)
  const status = await new Promise((resolve) => {
    // Connects to this computer while the Host header names another, as a browser does once such a
    // name points here.
    request(
      { host: '127.0.0.1', port, path: '/device', headers: { Host: `example.org:${port}` } },
      (response) => {
        // Reads the body away, so that the connection is released.
        response.resume()
        resolve(response.statusCode)
      },
    ).end()
  })
  expect(status).toBe(403)
})

test('tests can make a route fail, and see what was asked', async () => {
  const control = controlServices(services.url, SECRET)
  // Both calls may go to different routes: the pattern covers `device-token` here and
  // `device-authorize` below, and they share the count of two.
  await control.fail({
    method: 'POST',
    path: '/api/auth/*',
    status: 503,
    body: '<h1>Maintenance</h1>',
    times: 2,
  })
  // Without `times` it works once: the first request loses its connection, the second gets 200.
  await control.fail({ path: '/health', drop: true })

  const refused = await fetch(`${services.url}/api/auth/device-token`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: '{"deviceCode":"abc"}',
  })
  expect([refused.status, await refused.text()]).toEqual([503, '<h1>Maintenance</h1>'])
  // A request that was made to fail is recorded all the same.
  expect((await control.requests()).at(-1)?.body).toEqual({ deviceCode: 'abc' })
  await expect(fetch(`${services.url}/health`)).rejects.toThrow()
  expect((await fetch(`${services.url}/health`)).status).toBe(200)

  // Uses up the second failure. Its HTML isn't JSON, so `call` throws.
  await startSignIn().catch(() => 'the second failure')
  await startSignIn()
  expect((await control.requests()).at(-1)).toMatchObject({
    path: '/api/auth/device-authorize',
    body: { deviceName: 'Booth' },
  })
  await expect(controlServices(services.url, 'guessed').requests()).rejects.toThrow('403')
})
