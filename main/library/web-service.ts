import { joinAddress } from '../../bridge/join-address'
import { getAccessToken } from '../cloud/auth'
import { platformApiUrl, webServiceKey, webServiceUrl } from '../cloud/platform'

const SYNC_TIMEOUT_MS = 30_000
const HYMN_API_TIMEOUT_MS = 15_000

/** The part of the web service that copies of the catalogue are made from. */
export const syncFetch = <Answer>(path: string) => call<Answer>('Sync API', path, SYNC_TIMEOUT_MS)
export const syncPost = <Answer>(path: string, body: object) =>
  call<Answer>('Sync API', path, SYNC_TIMEOUT_MS, body)

/** The part that answers each question anew. */
export const apiFetch = <Answer>(path: string) => call<Answer>('API', path, HYMN_API_TIMEOUT_MS)
export const apiPost = <Answer>(path: string, body: object) =>
  call<Answer>('API', path, HYMN_API_TIMEOUT_MS, body)

/** Screens choose their words by what these failures say, so the texts stay as they are. */
async function call<Answer>(name: string, path: string, timeout: number, body?: object): Promise<Answer> {
  const response = await fetch(joinAddress(webServiceUrl(), path), {
    method: body ? 'POST' : 'GET',
    headers: {
      'x-api-key': webServiceKey(),
      ...(await personalAccess()),
      ...(body && { 'Content-Type': 'application/json' }),
    },
    body: body && JSON.stringify(body),
    signal: AbortSignal.timeout(timeout),
  })
  if (!response.ok) {
    await response.body?.cancel()
    throw new Error(`${name} ${body ? 'POST ' : ''}${path} failed: HTTP ${response.status}`)
  }
  return (await response.json()) as Answer
}

/** Another Selvane's platform gives its songs to whoever is signed in there. No other service sees the token. */
export const needsSignIn = () => !webServiceKey() && webServiceUrl() === platformApiUrl()

async function personalAccess(): Promise<Record<string, string>> {
  const token = needsSignIn() && (await getAccessToken())
  return token ? { Authorization: `Bearer ${token}` } : {}
}
