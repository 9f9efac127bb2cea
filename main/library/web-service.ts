import { joinAddress } from '../../bridge/join-address'
import { getAccessToken } from '../cloud/auth'
import { platformApiUrl, webServiceKey, webServiceUrl } from '../cloud/platform'
import { sendRequest, type WebRequest } from './web-request'

const SYNC_TIMEOUT_MS = 30_000
const HYMN_API_TIMEOUT_MS = 15_000

/** The part of the web service that copies of the catalogue are made from. */
export const syncFetch = <Answer>(path: string) => prepareSyncFetch(path).then(sendRequest<Answer>)
export const syncPost = <Answer>(path: string, body: object) =>
  prepare('Sync API', path, SYNC_TIMEOUT_MS, body).then(sendRequest<Answer>)
/** For large answers, which another thread asks for and reads. */
export const prepareSyncFetch = (path: string) => prepare('Sync API', path, SYNC_TIMEOUT_MS)

/** The part that answers each question anew. */
export const apiFetch = <Answer>(path: string) =>
  prepare('API', path, HYMN_API_TIMEOUT_MS).then(sendRequest<Answer>)
export const apiPost = <Answer>(path: string, body: object) =>
  prepare('API', path, HYMN_API_TIMEOUT_MS, body).then(sendRequest<Answer>)

async function prepare(name: string, path: string, timeout: number, body?: object): Promise<WebRequest> {
  const headers = {
    'x-api-key': webServiceKey(),
    ...(await personalAccess()),
    ...(body && { 'Content-Type': 'application/json' }),
  }
  const url = joinAddress(webServiceUrl(), path)
  return { name, path, url, headers, timeout, ...(body && { body: JSON.stringify(body) }) }
}

/** Whether the web service runs on this computer, where even large answers cost nobody anything. */
export const isServedHere = () =>
  ['127.0.0.1', 'localhost', '[::1]'].includes(new URL(webServiceUrl()).hostname)

/** Another Selvane's platform gives its songs to whoever is signed in there. No other service sees the token. */
export const needsSignIn = () => !webServiceKey() && webServiceUrl() === platformApiUrl()

async function personalAccess(): Promise<Record<string, string>> {
  const token = needsSignIn() && (await getAccessToken())
  return token ? { Authorization: `Bearer ${token}` } : {}
}
