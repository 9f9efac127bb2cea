// @vitest-environment happy-dom
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { initAuthListener, useAuthStore } from './auth'
import { normalizeSpaceInfo } from './space-info'

/**
 * What the main process answers by default. The store holds more than these fields, so the tests
 * compare with `toMatchObject`.
 */
const signedIn = {
  isAuthenticated: true,
  user: { id: 'u1', email: 'lydia@example.org' },
  accessToken: 'token',
  lastVerifiedAt: 1,
  deviceName: 'Desk',
  boundAt: 1,
}
const signedOut = {
  isAuthenticated: false,
  user: null,
  accessToken: null,
  lastVerifiedAt: null,
  deviceName: null,
  boundAt: null,
}

/**
 * By default somebody is signed in and a poll isn't approved yet. Tests change single answers with
 * the `Once` variants, after which these defaults hold again.
 */
const mainProcess = {
  getState: vi.fn(async () => signedIn),
  poll: vi.fn(async () => false),
  logout: vi.fn(async () => {}),
  getToken: vi.fn(async (): Promise<string | null> => 'token'),
  onStateChanged: vi.fn((_listener: (state: typeof signedOut) => void) => () => {}),
}
const platform = vi.fn(async (_address: string, _options: RequestInit) => new Response())

/**
 * Taken before any test has changed the store; it includes the actions, so it can replace the
 * whole state.
 */
const initial = useAuthStore.getState()
beforeEach(() => {
  // With `true` the state is replaced rather than merged, so no space or count is carried from one
  // test into the next.
  useAuthStore.setState(initial, true)
  vi.stubGlobal('authAPI', mainProcess)
  vi.stubGlobal('environment', { platformApiUrl: 'https://platform.example' })
  vi.stubGlobal('fetch', platform)
})

test('a sign-in is there as soon as the user has approved it', async () => {
  // An unapproved poll returns before the state is fetched, so the store stays signed out although
  // `getState` would already answer with a user.
  expect(await useAuthStore.getState().pollAuth('code')).toBe(false)
  expect(useAuthStore.getState().isAuthenticated).toBe(false)
  mainProcess.poll.mockResolvedValueOnce(true)
  expect(await useAuthStore.getState().pollAuth('code')).toBe(true)
  expect(useAuthStore.getState()).toMatchObject(signedIn)
})

test('who signs in anew in somebody else’s place gets their own spaces', async () => {
  useAuthStore.getState().setAuthState({ ...signedIn, user: { id: 'before', email: 'ben@example.org' } })
  useAuthStore.setState({ currentSpaceId: 'of-ben', isSigningInAnew: true })
  // The new user reaches the store before the poll answers. `pollAuth` must therefore note the old
  // user first: read afterwards, both ids would be `u1` and Ben's space would stay chosen.
  mainProcess.poll.mockImplementationOnce(async () => {
    useAuthStore.getState().setAuthState(signedIn)
    return true
  })
  await useAuthStore.getState().pollAuth('code')
  // The null comes from `pollAuth` itself, which clears the spaces and doesn't wait for the reload
  // it starts.
  expect(useAuthStore.getState()).toMatchObject({
    ...signedIn,
    currentSpaceId: null,
    isSigningInAnew: false,
  })
})

test('a sign-out that fails leaves the session in place', async () => {
  useAuthStore.getState().setAuthState(signedIn)
  // The rejection comes before the store is set to signed out, so the session survives; the second
  // call meets the default and succeeds.
  mainProcess.logout.mockRejectedValueOnce(new Error('busy'))
  await expect(useAuthStore.getState().logout()).rejects.toThrow('busy')
  expect(useAuthStore.getState().isAuthenticated).toBe(true)
  await useAuthStore.getState().logout()
  expect(useAuthStore.getState()).toMatchObject({ isAuthenticated: false, user: null, accessToken: null })
})

test('changes in the main process are followed', async () => {
  initAuthListener()
  // The listener starts its check without handing back a promise, so the test has to wait for the
  // result.
  await vi.waitFor(() => expect(useAuthStore.getState()).toMatchObject({ ...signedIn, isLoading: false }))
  // Calls the listener that the store registered, as the main process would on a change.
  mainProcess.onStateChanged.mock.lastCall?.[0](signedOut)
  expect(useAuthStore.getState().isAuthenticated).toBe(false)
})

test('a window that knows the sign-in from its start shows itself at once, and still learns of a sign-out', async () => {
  vi.stubGlobal('environment', { signIn: signedIn })
  // The store reads `environment.signIn` once, when it is created, so the module has to be loaded
  // anew after the stub. The names imported below hide those at the top.
  vi.resetModules()
  const { useAuthStore, initAuthListener } = await import('./auth')
  expect(useAuthStore.getState()).toMatchObject({ ...signedIn, isLoading: false })
  mainProcess.getState.mockResolvedValueOnce({ ...signedIn, isAuthenticated: false })
  initAuthListener()
  // Checked without waiting: for a known sign-in the listener skips `checkAuth`, which would set
  // `isLoading` back to true.
  expect(useAuthStore.getState().isLoading).toBe(false)
  await vi.waitFor(() => expect(useAuthStore.getState().isAuthenticated).toBe(false))
})

describe('the spaces', () => {
  const answer = (body: object) => platform.mockResolvedValueOnce(new Response(JSON.stringify(body)))

  test('are loaded with a fresh token, and the first personal one is chosen once', async () => {
    // The reply has no `team`, which the store turns into an empty list.
    answer({ personal: [{ id: 'p1', name: 'Mine', type: 'personal' }] })
    await useAuthStore.getState().loadSpaces()
    expect(platform.mock.lastCall?.[0]).toBe('https://platform.example/api/spaces')
    expect(useAuthStore.getState()).toMatchObject({ currentSpaceId: 'p1', spaces: { team: [] } })

    // `p1` stays chosen although the new list holds only `p2`: the first personal space is taken
    // only while none is chosen.
    answer({ personal: [{ id: 'p2', name: 'Other', type: 'personal' }] })
    await useAuthStore.getState().loadSpaces()
    expect(useAuthStore.getState()).toMatchObject({
      currentSpaceId: 'p1',
      spaces: { personal: [{ id: 'p2' }] },
    })
  })

  test('stay as they are without a token', async () => {
    mainProcess.getToken.mockResolvedValueOnce(null)
    // The mock is shared, so calls from earlier tests would otherwise count here.
    platform.mockClear()
    await useAuthStore.getState().loadSpaces()
    expect(platform).not.toHaveBeenCalled()
  })

  test.each([
    [
      'the first team’s name for one without',
      { name: '', teams: [{ name: 'Choir' }] },
      { name: 'Choir', teamName: 'Choir' },
    ],
    ['a name for a nameless one', { name: '', teams: null }, { name: '未命名空间' }],
    [
      'figures written as text, in snake case',
      { storage_used_bytes: '2048', storage_quota_bytes: '4096', team_id: 't1' },
      { storageUsedBytes: 2048, storageQuotaBytes: 4096, teamId: 't1' },
    ],
    [
      'room without end where no limit is given',
      {},
      { storageUsedBytes: 0, storageQuotaBytes: Number.POSITIVE_INFINITY },
    ],
  ])('get %s', (_name, space, expected) => {
    // Each row is laid over a minimal team space, and only the fields it names are compared.
    expect(normalizeSpaceInfo({ id: 's', type: 'team', ...space })).toMatchObject(expected)
  })
})
