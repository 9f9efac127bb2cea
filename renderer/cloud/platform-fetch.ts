import { joinAddress } from '../../bridge/join-address'
import { codeOf, type FailureCode, type RequestFailure } from '../../bridge/platform/failures'
import i18n from '../texts'

interface PlatformFetchOptions extends RequestInit {
  /** The access token, from `authAPI.getToken()`. */
  readonly token?: string | null
}

/** What a request fails with when the platform turns it down. Judge by `code`; the message is for people. */
export class PlatformRefusal extends Error {
  readonly code: FailureCode

  constructor(
    message: string,
    readonly status: number,
    /** JSON, else the plain text, or null when the reply was empty. */
    readonly body: unknown,
  ) {
    super(message)
    this.name = 'PlatformRefusal'
    this.code = codeOf(status, body)
  }
}

/** What a request fails with when nobody answers it, or somebody in the platform's place. */
class NoAnswer extends Error {
  readonly code = 'no-answer'

  constructor(reason: 'errorNetwork' | 'errorTimeout' | 'errorInvalidData', cause: unknown) {
    const isOffline = reason === 'errorNetwork' && globalThis.navigator?.onLine === false
    super(i18n.t(isOffline ? 'common:titleBar.offlineHint' : `settings:dataSync.${reason}`), { cause })
    this.name = 'NoAnswer'
  }
}

/** Undefined for what isn't the platform's failure. */
export const failureCodeOf = (error: unknown): RequestFailure | undefined =>
  error instanceof PlatformRefusal || error instanceof NoAnswer ? error.code : undefined

/** As the main process takes it beside a token: without a slash at its end. */
export const platformAddress = () => environment.platformApiUrl.replace(/\/+$/, '')

/** The full address of a path of the cloud platform. */
export const buildUrl = (path: string) => joinAddress(environment.platformApiUrl, path)

/** Asks the platform and answers its JSON. A refusal fails with the platform's own text, ready to be shown. */
export async function platformFetch<Reply = unknown>(
  path: string,
  options: PlatformFetchOptions = {},
): Promise<Reply> {
  const { response, text } = await exchange(path, options)
  if (response.ok) return parseAcceptedReply(text)
  const body = parseReply(text) as { readonly error?: string } | string | null
  const said = typeof body === 'object' ? body?.error : response.statusText
  throw new PlatformRefusal(said || `HTTP ${response.status}`, response.status, body)
}

/** Like `platformFetch`, for callers who read the refusal's body or expect replies without one. */
export async function requestPlatform(path: string, token: string, init: RequestInit = {}): Promise<unknown> {
  const { response, text } = await exchange(path, { ...init, token })
  const body = parseReply(text)
  if (response.ok) return body
  const hasError = typeof body === 'object' && body !== null && 'error' in body
  throw new PlatformRefusal(hasError ? String(body.error) : response.statusText, response.status, body)
}

/** How long nobody answers before people are told so. */
const PATIENCE_MS = 15_000
/** Bytes in a millisecond: what a poor line carries. A long programme gets its time on it. */
const SLOW_LINE = 50

/** Sends a request and reads the whole answer. A platform that takes it and then says nothing holds nobody up. */
async function exchange(path: string, { token, ...init }: PlatformFetchOptions) {
  const silence = new AbortController()
  const waitFor = (bytes: number) => setTimeout(() => silence.abort(), PATIENCE_MS + bytes / SLOW_LINE)
  let patience = waitFor(typeof init.body === 'string' ? init.body.length : 0)
  try {
    const headers = platformHeaders(init.headers, token)
    const response = await fetch(buildUrl(path), { ...init, headers, signal: silence.signal })
    clearTimeout(patience)
    patience = waitFor(Number(response.headers.get('content-length')))
    return { response, text: await response.text() }
  } catch (cause) {
    throw new NoAnswer(silence.signal.aborted ? 'errorTimeout' : 'errorNetwork', cause)
  } finally {
    clearTimeout(patience)
  }
}

/** A guest network's log-in page answers in the platform's place, and says that all is well. */
function parseAcceptedReply(text: string) {
  try {
    return JSON.parse(text)
  } catch (cause) {
    throw new NoAnswer('errorInvalidData', cause)
  }
}

function platformHeaders(given: HeadersInit | undefined, token: string | null | undefined): Headers {
  const headers = new Headers(given)
  if (token) headers.set('Authorization', `Bearer ${token}`)
  headers.set('Content-Type', 'application/json')
  return headers
}

function parseReply(text: string): unknown {
  if (!text) return null
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}
