import { createLane } from '../../bridge/lanes'
import { accounts } from '../../bridge/platform/accounts'
import { ask, type PlatformFailure } from '../../bridge/platform/ask'
import type { PlaceOf, ReplyOf, Route, Sending } from '../../bridge/platform/route'
import type { AuthState, DeviceAuthorization } from '../../bridge/records'
import { KnownFailure, say } from '../../bridge/say'
import { logDetail } from '../log-detail'
import { installationId } from './installation'
import { appHeaders, platformApiUrl } from './platform'
import { clearAuth, type DeviceSession, loadAuth, saveAuth } from './session-file'

const VERIFY_INTERVAL_MS = 7 * 24 * 60 * 60 * 1000
const TOKEN_REFRESH_MARGIN_MS = 60_000
const DEFAULT_DEVICE_NAME = `${process.platform} Desktop`

type Listener = (state: AuthState) => void

let currentAuth: DeviceSession | null = null
let stateChangeCallbacks: readonly Listener[] = []
const authPollRequests = new Map<string, Promise<boolean>>()

/** Counts sign-outs: an answer to a request from before one must not bring the session back. */
let signOuts = 0

/**
 * The device that the platform has turned down, and nobody else can: without an answer, however long, the program stays
 * signed in. Only the cloud has to wait then, and never a service.
 */
let refusedDevice: string | undefined

let firstRead: Promise<void> | undefined
let wasRead = false
const inLine = createLane(1)

/**
 * Brings back the sign-in of the last run, and asks the platform about it when that is due. Without a stored
 * sign-in nobody is notified.
 */
export async function restoreSession(): Promise<AuthState> {
  await readStoredSession()
  if (!currentAuth) return describeState()
  if (isVerificationDue()) {
    await verifyDevice().catch((error) => console.warn('[auth] the sign-in could not be confirmed:', error))
    if (refusedDevice && currentAuth?.deviceToken === refusedDevice) await forgetSession()
  }
  notifyStateChange()
  return describeState()
}

export async function initiateLogin(givenName?: string | null): Promise<DeviceAuthorization> {
  const deviceName = givenName || DEFAULT_DEVICE_NAME
  const installation = installationId()
  const authorization = await askForSignIn('sign-in-refused', accounts.authorizeDevice, {
    deviceName,
    installation,
  })
  // Whatever answered there, nobody could sign in with it: the user would wait for a code that never comes.
  if (!authorization.userCode || !authorization.deviceCode) throw new KnownFailure(say('sign-in-refused'))
  return authorization as DeviceAuthorization
}

/** Whether the user has approved this device; it is signed in then. Polls of one code at the same time are one. */
export function pollForAuthorization(deviceCode: string): Promise<boolean> {
  const running = authPollRequests.get(deviceCode)
  if (running) return running
  const poll = pollOnce(deviceCode).finally(() => authPollRequests.delete(deviceCode))
  authPollRequests.set(deviceCode, poll)
  return poll
}

async function pollOnce(deviceCode: string): Promise<boolean> {
  const signOutsBefore = signOuts
  const reply = await askForSignIn('sign-in-broke-off', accounts.claimDevice, { deviceCode })
  if (reply.status === 'expired') throw new KnownFailure(say('sign-in-expired'))
  if (reply.status !== 'authorized' || signOuts !== signOutsBefore) return false
  const { session, deviceToken } = reply
  if (!session?.user || !deviceToken) return false

  const now = Date.now()
  await changeSession({
    deviceToken,
    refreshToken: session.refresh_token,
    accessToken: session.access_token,
    userId: session.user.id,
    email: session.user.email,
    expiresAt: now + VERIFY_INTERVAL_MS,
    deviceName: reply.deviceName || DEFAULT_DEVICE_NAME,
    boundAt: now,
  })
  return true
}

/** Renews the session. An answer that doesn't confirm the device changes nothing. */
export async function verifyDevice(): Promise<void> {
  await renewSession()
}

/** Answers whether it was renewed. */
async function renewSession(): Promise<boolean> {
  await readStoredSession()
  const deviceToken = currentAuth?.deviceToken
  if (!deviceToken) throw new KnownFailure(say('not-signed-in'))
  const reply = await askForSignIn('not-verified', accounts.verifyDevice, { deviceToken }).catch((error) => {
    const { code, body } = error as Partial<PlatformFailure>
    if (code === 'signed-out' && body?.error) refusedDevice = deviceToken
    throw error
  })
  if (reply.valid === false) refusedDevice = deviceToken
  const isStillSignedIn = currentAuth?.deviceToken === deviceToken
  if (reply.valid !== true || !reply.session || !currentAuth || !isStillSignedIn) return false
  await changeSession({
    ...currentAuth,
    refreshToken: reply.session.refresh_token,
    accessToken: reply.session.access_token,
    expiresAt: Date.now() + VERIFY_INTERVAL_MS,
    deviceName: reply.deviceName || currentAuth.deviceName,
    boundAt: Date.parse(reply.boundAt ?? '') || currentAuth.boundAt,
  })
  return true
}

/** Signs out on this computer only; the platform keeps the device. */
export async function logout(): Promise<void> {
  await forgetSession()
  notifyStateChange()
}

/** Gives the device up on the platform too, as far as that can be reached. */
export async function unbindDevice(): Promise<void> {
  await readStoredSession()
  const deviceToken = currentAuth?.deviceToken
  if (deviceToken) {
    await askForSignIn('unknown', accounts.revokeDevice, { deviceToken }).catch((error) =>
      console.warn('[auth] the request to unbind this device did not arrive:', error),
    )
  }
  await logout()
}

/** The sign-in as windows see it. Asked while the program starts, it waits until the stored sign-in is known. */
export async function getAuthState(): Promise<AuthState> {
  await readStoredSession()
  return describeState()
}

/** The same at once, if the stored sign-in is known already. */
export const getKnownAuthState = (): AuthState | undefined => (wasRead ? describeState() : undefined)

/** An access token that works, renewed when it is about to expire; null when there is none to be had. */
export async function getAccessToken(): Promise<string | null> {
  await readStoredSession()
  const token = currentAuth?.accessToken
  if (!token) return null
  const expiry = getJwtExpiry(token)
  if (expiry === null || Date.now() <= expiry - TOKEN_REFRESH_MARGIN_MS) return token
  logDetail('[auth] access token 已过期，尝试刷新')
  return refreshAccessToken(token, expiry)
}

export function onAuthStateChange(listener: Listener): () => void {
  stateChangeCallbacks = [...stateChangeCallbacks, listener]
  return () => {
    stateChangeCallbacks = stateChangeCallbacks.filter((registered) => registered !== listener)
  }
}

const PATIENCE_MS = 15_000

/** Asks in the app's own name. Where the platform says nothing to people, `silent` is said. */
async function askForSignIn<R extends Route>(
  silent: 'sign-in-refused' | 'sign-in-broke-off' | 'not-verified' | 'unknown',
  route: R,
  ...body: Sending<R>
): Promise<Partial<ReplyOf<R>>> {
  const asker = { server: platformApiUrl(), headers: appHeaders(), patience: PATIENCE_MS }
  try {
    return await ask(asker, route, {} as PlaceOf<R>, ...body)
  } catch (error) {
    const { status, body: refusal } = error as PlatformFailure
    // What a poll is refused with says nothing to people.
    const hasReason = status === undefined || (refusal?.error && route !== accounts.claimDevice)
    throw hasReason ? error : new KnownFailure(say(silent), { cause: error })
  }
}

async function refreshAccessToken(oldToken: string, oldExpiry: number): Promise<string | null> {
  let isRenewed: boolean
  try {
    isRenewed = await renewSession()
  } catch (error) {
    console.error('[auth] 刷新 token 失败:', error)
    return null
  }
  const token = currentAuth?.accessToken ?? null
  // The platform may have answered without renewing anything: the old token then serves only until it expires. Within a
  // second it gives the same one again, which a computer whose clock is ahead would take for expired.
  if (token === oldToken && !isRenewed) return Date.now() < oldExpiry ? token : null
  logDetail('[auth] token 已通过 verifyDevice 刷新')
  return token
}

/** When the token expires, in milliseconds, or null when it doesn't say. */
function getJwtExpiry(token: string): number | null {
  try {
    const claims = JSON.parse(Buffer.from(token.split('.')[1] ?? '', 'base64url').toString())
    return claims.exp ? claims.exp * 1000 : null
  } catch {
    return null
  }
}

const isVerificationDue = () => currentAuth !== null && Date.now() > currentAuth.expiresAt

/** Reads the stored session once, whoever asks first: the editor's question can come before the start-up's. */
function readStoredSession(): Promise<void> {
  firstRead ??= loadAuth().then((stored) => {
    if (signOuts === 0) currentAuth ??= stored
    wasRead = true
  })
  return firstRead
}

async function changeSession(session: DeviceSession): Promise<void> {
  currentAuth = session
  await storeCurrentSession()
  notifyStateChange()
}

async function forgetSession(): Promise<void> {
  signOuts += 1
  currentAuth = null
  await storeCurrentSession()
}

/** Writes follow one another, each with the session of its moment, so the file ends up with the latest. */
const storeCurrentSession = (): Promise<void> =>
  inLine(async () => (currentAuth ? saveAuth(currentAuth) : clearAuth()))
    // The sign-in works without the file, for this run.
    .catch((error) => console.error('[auth] the sign-in could not be stored:', error))

function notifyStateChange(): void {
  const state = describeState()
  for (const listener of stateChangeCallbacks) listener(state)
}

function describeState(): AuthState {
  return {
    isAuthenticated: currentAuth !== null,
    user: currentAuth && { id: currentAuth.userId, email: currentAuth.email },
    accessToken: currentAuth?.accessToken ?? null,
    lastVerifiedAt: currentAuth && currentAuth.expiresAt - VERIFY_INTERVAL_MS,
    deviceName: currentAuth?.deviceName || null,
    boundAt: currentAuth?.boundAt || null,
  }
}
