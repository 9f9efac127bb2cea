import { type Question, send, toQuestion } from '../../bridge/platform/ask'
import type { PlaceOf, ReplyOf, Route, Sending } from '../../bridge/platform/route'
import { isThisComputer } from '../../bridge/this-computer'
import { getAccessToken } from '../cloud/auth'
import { platformApiUrl, webServiceKey, webServiceUrl } from '../cloud/platform'

/** The part of the web service that copies of the catalogue are made from, and the one that answers each question. */
const FOR_COPIES = { serverName: 'Sync API', patience: 30_000 }
const FOR_QUESTIONS = { serverName: 'API', patience: 15_000 }

export const askWebService = async <R extends Route>(
  route: R,
  place: PlaceOf<R>,
  ...body: Sending<R>
): Promise<ReplyOf<R>> => send(await prepareRequest(route, place, ...body))

/** For large answers, which another thread asks for and reads. */
export async function prepareRequest<R extends Route>(
  route: R,
  place: PlaceOf<R>,
  ...body: Sending<R>
): Promise<Question> {
  const headers = { 'x-api-key': webServiceKey(), ...(await personalAccess()) }
  const kind = route.path.startsWith('/sync/') ? FOR_COPIES : FOR_QUESTIONS
  return toQuestion({ ...kind, server: webServiceUrl(), headers }, route, place, ...body)
}

/** Whether the web service runs on this computer, where even large answers cost nobody anything. */
export const isServedHere = () => isThisComputer(new URL(webServiceUrl()).hostname)

/** Another Selvane's platform gives its songs to whoever is signed in there. No other service sees the token. */
export const needsSignIn = () => !webServiceKey() && webServiceUrl() === platformApiUrl()

async function personalAccess(): Promise<Record<string, string>> {
  const token = needsSignIn() && (await getAccessToken())
  return token ? { Authorization: `Bearer ${token}` } : {}
}
