/*
 * Runs the real sign-in module against platform services on this computer, with only the desktop
 * shell replaced. Every test gets its own data folder and services; `control` plays the user who
 * approves a code, injects faults and counts the requests that arrived. `startProgram` loads the
 * modules afresh on the same folder, so whatever a second run knows must have come from the disk
 * or the platform. Time passes by moving a faked clock.
 */
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type LocalServices, startLocalServices } from '../../services'
import { controlServices } from '../../services/control-client'

const SECRET = 'only-for-this-test'
const DAY = 24 * 60 * 60 * 1000

/** Stands for the desktop: a data folder, and a secret store that can be missing. */
const desktop = vi.hoisted(() => ({ userData: '', hasSecretStore: true }))
// Vitest lifts this call above the imports, which is why `desktop` has to come from `vi.hoisted`.
// The functions read `desktop` when called, so a test can change it midway.
vi.mock('../../shell', () => ({
  app: { getPath: () => desktop.userData },
  safeStorage: {
    isEncryptionAvailable: async () => desktop.hasSecretStore,
    // Flipping every bit undoes itself, so the same step encrypts and decrypts. It also keeps
    // readable text out of the file: 'a' (0x61) is stored as 0x9e.
    encryptString: async (text: string) => Buffer.from(text).map((byte) => byte ^ 0xff),
    decryptString: async (encrypted: Uint8Array) =>
      Buffer.from(encrypted.map((byte) => byte ^ 0xff)).toString(),
  },
}))

let folder: string
let services: LocalServices
let control: ReturnType<typeof controlServices>

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'selvane-auth-'))
  // Changes the object in place, since the mock holds on to this very one. It also brings the
  // secret store back after a test that took it away.
  Object.assign(desktop, { userData: folder, hasSecretStore: true })
  services = await startLocalServices({ folder: join(folder, 'services'), controlSecret: SECRET })
  control = controlServices(services.url, SECRET)
  vi.stubEnv('PLATFORM_API_URL', `${services.url}/`)
  // Only `Date` is faked. Real timers go on running, so requests and `vi.waitFor` still finish,
  // while the clock stands still between jumps and times can be compared exactly.
  vi.useFakeTimers({ toFake: ['Date'] })
  // Keeps expected failures out of the test output, and lets a test check what was logged.
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
})

// The services keep their data inside `folder`, so they stop before it is removed.
afterEach(async () => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
  await services.stop()
  await rm(folder, { recursive: true })
})

/** A fresh run of the program on the same data folder. */
async function startProgram() {
  // Without this the import would return the module already loaded, with its session, listeners
  // and sign-out count still in memory. `./platform` is started first, and `./auth` then gets that
  // same fresh instance.
  vi.resetModules()
  const { startPlatform } = await import('./platform')
  await startPlatform(folder)
  return import('./auth')
}

type Program = Awaited<ReturnType<typeof startProgram>>

/**
 * Approves before the first poll, so that one poll is enough. Calling it again on the same program
 * replaces the session.
 */
async function signIn(program: Program) {
  const { userCode, deviceCode } = await program.initiateLogin()
  await control.approve(userCode, 'ana@example.org', 'Ana')
  expect(await program.pollForAuthorization(deviceCode)).toBe(true)
  return program.getAuthState()
}

const calls = async (path: string) =>
  (await control.requests()).filter((request) => request.path === path).length
const verifications = () => calls('/api/auth/device-verify')
/**
 * Moves the clock without waiting; fractions of a day are allowed.
 */
const wait = (days: number) => vi.setSystemTime(Date.now() + days * DAY)

/**
 * What `getAuthState` gives without a session. Compared with `toEqual`, it also catches a single
 * field left over from an earlier sign-in.
 */
const signedOut = {
  isAuthenticated: false,
  user: null,
  accessToken: null,
  lastVerifiedAt: null,
  deviceName: null,
  boundAt: null,
}

test('signs in once the user has approved, and is still signed in at the next start', async () => {
  const program = await startProgram()
  expect(await program.restoreSession()).toEqual(signedOut)

  const states: boolean[] = []
  program.onAuthStateChange((state) => states.push(state.isAuthenticated))
  const { userCode, deviceCode } = await program.initiateLogin()
  // Two polls of one code at the same time share one request, hence the count of 1 below.
  expect(await Promise.all([deviceCode, deviceCode].map(program.pollForAuthorization))).toEqual([
    false,
    false,
  ])
  expect(await calls('/api/auth/device-token')).toBe(1)

  await control.approve(userCode, 'ana@example.org', 'Ana')
  expect(await program.pollForAuthorization(deviceCode)).toBe(true)
  // One notification in all: the polls that found no approval told the listener nothing.
  expect(states).toEqual([true])
  const state = await program.getAuthState()
  expect(state).toMatchObject({
    user: { email: 'ana@example.org' },
    deviceName: `${process.platform} Desktop`,
    lastVerifiedAt: Date.now(),
  })
  expect(await readFile(join(folder, 'auth.enc'), 'utf8')).not.toContain('ana@example.org')

  // Six days is within the seven for which a sign-in counts as confirmed, so the next start must
  // not ask the platform at all.
  wait(6)
  const nextRun = await startProgram()
  // The editor's question may come first; it must not see a signed-out moment.
  expect(await nextRun.getAuthState()).toEqual(state)
  expect(await nextRun.restoreSession()).toEqual(state)
  expect(await verifications()).toBe(0)
})

// Only a refusal by the platform itself ends the sign-in: a 401 with its own error text, or
// `valid: false`. Silence, a 503 or somebody else's web page, even one sent with a 401, leaves the
// user signed in.
test.each([
  ['confirms the device', undefined, true],
  ['refuses it', { status: 401, body: { error: '设备已解绑' } }, false],
  ['does not confirm it', { status: 200, body: { valid: false } }, false],
  ['cannot be reached', { drop: true }, true],
  ['is being mended', { status: 503, body: { error: '服务维护中' } }, true],
  ['a guest network hides', { status: 200, body: '<h1>Hotel Wi-Fi</h1>' }, true],
  ['a proxy keeps from us', { status: 401, body: '<h1>Sign in</h1>' }, true],
])('a start more than seven days later asks the platform, which %s', async (_name, fault, staysSignedIn) => {
  await signIn(await startProgram())
  // About 14 minutes past the seven days, so the check is due.
  wait(7.01)
  if (fault) await control.fail({ path: '/api/auth/device-verify', ...fault })
  const program = await startProgram()
  const listener = vi.fn()
  program.onAuthStateChange(listener)
  expect((await program.restoreSession()).isAuthenticated).toBe(staysSignedIn)
  // The last call counts because a confirmed session is announced twice, by the renewal and again
  // at the end of `restoreSession`.
  expect(listener.mock.lastCall?.[0].isAuthenticated).toBe(staysSignedIn)
  expect((await readdir(folder)).includes('auth.enc')).toBe(staysSignedIn)
})

test.each([
  ['says why', { status: 429, body: { error: '请求过于频繁' } }, '请求过于频繁'],
  ['answers with a web page', { status: 502, body: '<html>Bad gateway</html>' }, '请求失败'],
  ['answers without a code', { status: 200, body: {} }, '请求失败'],
  ['closes the connection', { drop: true }, '无法连接到服务器，请检查网络连接'],
])('a sign-in fails with a text for the user when the platform %s', async (_name, fault, message) => {
  const program = await startProgram()
  await control.fail({ path: '/api/auth/device-authorize', ...fault })
  await expect(program.initiateLogin()).rejects.toThrow(message)
})

// The margin is 60 seconds. A token good for 120 is handed out as it is; after 90 only 30 are
// left, so it is renewed.
test('an access token is renewed a minute before it expires', async () => {
  const program = await startProgram()
  await control.setAccessTokenLifetime(120)
  const { accessToken } = await signIn(program)
  expect(await program.getAccessToken()).toBe(accessToken)

  vi.setSystemTime(Date.now() + 90_000)
  const renewed = await program.getAccessToken()
  expect(renewed).not.toBe(accessToken)
  expect((await program.getAuthState()).accessToken).toBe(renewed)

  // 150 seconds exceed the renewed token's lifetime of 120, so it has expired too and can't serve
  // as a fallback when the renewal fails.
  vi.setSystemTime(Date.now() + 150_000)
  await control.fail({ path: '/api/auth/device-verify', status: 503, body: '<h1>Down</h1>' })
  expect(await program.getAccessToken()).toBeNull()
  // An answer that renews nothing must not pass an expired token off as a good one.
  await control.fail({ path: '/api/auth/device-verify', status: 200, body: { valid: false } })
  expect(await program.getAccessToken()).toBeNull()
  // A refusal in the middle of a run is noted but signs nobody out; only `restoreSession` acts on
  // it.
  expect((await program.getAuthState()).isAuthenticated).toBe(true)
})

test('a computer whose clock is ahead gets at the cloud', async () => {
  const program = await startProgram()
  // Tokens arrive an hour past their expiry, as they look to a clock that is ahead. A token just
  // renewed must be accepted all the same, or this computer would never have one.
  await control.setAccessTokenLifetime(-3600)
  await signIn(program)
  const tokens = await Promise.all([program.getAccessToken(), program.getAccessToken()])
  expect(tokens).not.toContain(null)
})

test('a renewal that arrives after the user has signed out does not sign in again', async () => {
  const program = await startProgram()
  await signIn(program)
  await control.fail({ path: '/api/auth/device-verify', isHeld: true })
  const renewal = program.verifyDevice()
  // The request has to reach the platform before the sign-out; otherwise `verifyDevice` might find
  // no session and fail for another reason.
  await vi.waitFor(async () => expect(await verifications()).toBe(1))
  await program.logout()
  // Signing out is local: the platform isn't asked to give up the device.
  expect(await calls('/api/auth/device-revoke')).toBe(0)
  // Lets the held answer go, now that the session it belongs to is gone.
  await control.reset()
  await renewal
  expect(await program.getAuthState()).toEqual(signedOut)
  expect(await readdir(folder)).not.toContain('auth.enc')
})

// There is no session before or after the sign-out here, so comparing sessions would show nothing.
// The poll notices by the count of sign-outs, which has grown since it began.
test('a poll that is answered after the user has signed out does not sign in', async () => {
  const program = await startProgram()
  const { userCode, deviceCode } = await program.initiateLogin()
  await control.approve(userCode, 'ana@example.org', 'Ana')
  await control.fail({ path: '/api/auth/device-token', isHeld: true })
  const poll = program.pollForAuthorization(deviceCode)
  await vi.waitFor(async () => expect(await calls('/api/auth/device-token')).toBe(1))
  await program.logout()
  await control.reset()
  expect(await poll).toBe(false)
  expect(await program.getAuthState()).toEqual(signedOut)
})

test('unbinding gives the device up on the platform, and signs out even when that cannot be reached', async () => {
  const program = await startProgram()
  await signIn(program)
  await program.unbindDevice()
  expect(await calls('/api/auth/device-revoke')).toBe(1)

  await signIn(program)
  // The failed request is only logged, and the local sign-out follows regardless.
  await control.fail({ path: '/api/auth/device-revoke', drop: true })
  await program.unbindDevice()
  expect(await program.getAuthState()).toEqual(signedOut)
})

test('a session file that can’t be read means signed out, and stays until the next sign-in', async () => {
  await writeFile(join(folder, 'auth.enc'), 'not a session')
  const program = await startProgram()
  expect(await program.restoreSession()).toEqual(signedOut)
  // Reading must not delete or overwrite a file it can't make sense of; the next sign-in replaces
  // it.
  expect(await readFile(join(folder, 'auth.enc'), 'utf8')).toBe('not a session')
  expect(console.error).toHaveBeenCalledWith(
    expect.stringContaining('a new one is needed'),
    expect.anything(),
  )
  await signIn(program)
  expect(await (await startProgram()).restoreSession()).toMatchObject({ isAuthenticated: true })
})

test('without a secret store the sign-in lasts for this run and leaves none of it on the disk', async () => {
  desktop.hasSecretStore = false
  expect(await signIn(await startProgram())).toMatchObject({ isAuthenticated: true })
  expect(await readdir(folder)).not.toContain('auth.enc')
  expect(await (await startProgram()).restoreSession()).toEqual(signedOut)
})

// The platform's own words reach the user, except for a refused poll, whose 'unread' gives way to
// a general text. Whatever fails, the existing session stays as it was.
test.each([
  ['/api/auth/device-authorize', { status: 429, body: { error: '请求过于频繁' } }, '请求过于频繁'],
  ['/api/auth/device-authorize', { status: 502, body: '<h1>Bad gateway</h1>' }, '请求失败'],
  ['/api/auth/device-authorize', { status: 200, body: '<h1>Hotel Wi-Fi</h1>' }, '请求失败'],
  ['/api/auth/device-authorize', { drop: true }, '无法连接到服务器，请检查网络连接'],
  ['/api/auth/device-token', { status: 400, body: { error: 'unread' } }, '轮询失败'],
  ['/api/auth/device-token', { status: 200, body: { status: 'expired' } }, '授权码已过期'],
  ['/api/auth/device-verify', { status: 401, body: { error: '设备已解绑' } }, '设备已解绑'],
  ['/api/auth/device-verify', { status: 502, body: '<h1>Bad gateway</h1>' }, '验证失败'],
])('%s answered with %o fails with "%s"', async (path, fault, message) => {
  const program = await startProgram()
  const before = await signIn(program)
  await control.fail({ path, ...fault })
  // A path missing from this table leaves `call` undefined, and the expectation below fails
  // instead of passing unnoticed.
  const call = {
    '/api/auth/device-authorize': () => program.initiateLogin(),
    '/api/auth/device-token': () => program.pollForAuthorization('any'),
    '/api/auth/device-verify': () => program.verifyDevice(),
  }[path]
  await expect(call?.()).rejects.toMatchObject({ message })
  expect(await program.getAuthState()).toEqual(before)
})

// An approval without a user or device token can't make a session, and an unknown status isn't an
// approval. Each counts as "not yet" and raises no error.
test.each([
  { status: 'authorized' },
  { status: 'authorized', session: { access_token: 'a' } },
  { status: 'moved' },
])('a poll answered with %o goes on waiting', async (body) => {
  const program = await startProgram()
  await control.fail({ path: '/api/auth/device-token', status: 200, body })
  expect(await program.pollForAuthorization('any')).toBe(false)
  expect(await program.getAuthState()).toEqual(signedOut)
})
