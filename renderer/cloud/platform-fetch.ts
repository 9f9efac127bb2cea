import { joinAddress } from '../../bridge/join-address'
import i18n from '../texts'

export interface PlatformFetchOptions extends RequestInit {
  /** The access token, from `authAPI.getToken()`. */
  readonly token?: string | null
}

/** What `requestPlatform` fails with when the platform turns a request down. */
export class PlatformRefusal extends Error {
  constructor(
    message: string,
    readonly status: number,
    /** JSON, else the plain text, or null when the reply was empty. */
    readonly body: unknown,
  ) {
    super(message)
    this.name = 'PlatformRefusal'
  }
}

/** As the main process takes it beside a token: without a slash at its end. */
export const platformAddress = () => environment.platformApiUrl.replace(/\/+$/, '')

/** The full address of a path of the cloud platform. */
export const buildUrl = (path: string) => joinAddress(environment.platformApiUrl, path)

/** Asks the platform and answers its JSON. A refusal fails with the platform's own text, ready to be shown. */
export async function platformFetch<Reply = unknown>(
  path: string,
  { token, ...options }: PlatformFetchOptions = {},
): Promise<Reply> {
  const response = await fetch(buildUrl(path), {
    ...options,
    headers: platformHeaders(options.headers, token),
  })
  if (response.ok) return parseAcceptedReply(await response.text())
  const body = await response.json().catch(() => ({ error: response.statusText }))
  throw new Error(body?.error || `HTTP ${response.status}`)
}

/** Like `platformFetch`, for callers who read the refusal's body or expect replies without one. */
export async function requestPlatform(path: string, token: string, init: RequestInit = {}): Promise<unknown> {
  const response = await fetch(buildUrl(path), { ...init, headers: platformHeaders(init.headers, token) })
  const body = parseReply(await response.text())
  if (response.ok) return body
  const hasError = typeof body === 'object' && body !== null && 'error' in body
  throw new PlatformRefusal(hasError ? String(body.error) : response.statusText, response.status, body)
}

/** A guest network's log-in page answers in the platform's place, and says that all is well. */
function parseAcceptedReply(text: string) {
  try {
    return JSON.parse(text)
  } catch (cause) {
    throw new Error(i18n.t('settings:dataSync.errorInvalidData'), { cause })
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
