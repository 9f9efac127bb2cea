import { joinAddress } from '../../bridge/join-address'
import {
  type PlaceOf,
  pathOfRoute,
  type ReplyOf,
  type Route,
  type Sending,
} from '../../bridge/platform/route'
import { isThisComputer } from '../../bridge/this-computer'
import { getAccessToken } from '../cloud/auth'
import { platformApiUrl, webServiceKey, webServiceUrl } from '../cloud/platform'
import { type ServiceRequest, sendRequest } from './service-request'

/** The part of the web service that copies of the catalogue are made from, and the one that answers each question. */
const FOR_COPIES = { name: 'Sync API', timeout: 30_000 }
const FOR_QUESTIONS = { name: 'API', timeout: 15_000 }

export const askWebService = async <R extends Route>(
  route: R,
  place: PlaceOf<R>,
  ...body: Sending<R>
): Promise<ReplyOf<R>> => sendRequest(await prepareRequest(route, place, ...body))

/** For large answers, which another thread asks for and reads. */
export async function prepareRequest<R extends Route>(
  route: R,
  place: PlaceOf<R>,
  ...[body]: Sending<R>
): Promise<ServiceRequest> {
  const path = pathOfRoute(route, place)
  const headers = {
    'x-api-key': webServiceKey(),
    ...(await personalAccess()),
    ...(body && { 'Content-Type': 'application/json' }),
  }
  return {
    ...(path.startsWith('/sync/') ? FOR_COPIES : FOR_QUESTIONS),
    path,
    url: joinAddress(webServiceUrl(), path),
    headers,
    ...(body && { body: JSON.stringify(body) }),
  }
}

/** Whether the web service runs on this computer, where even large answers cost nobody anything. */
export const isServedHere = () => isThisComputer(new URL(webServiceUrl()).hostname)

/** Another Selvane's platform gives its songs to whoever is signed in there. No other service sees the token. */
export const needsSignIn = () => !webServiceKey() && webServiceUrl() === platformApiUrl()

async function personalAccess(): Promise<Record<string, string>> {
  const token = needsSignIn() && (await getAccessToken())
  return token ? { Authorization: `Bearer ${token}` } : {}
}
