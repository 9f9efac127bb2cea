import { type Asker, ask } from '../../bridge/platform/ask'
import { spaces } from '../../bridge/platform/files'
import type { PlaceOf, ReplyOf, Route, Sending } from '../../bridge/platform/route'
import { authAPI } from '../system/auth'
import { inPageLanguage } from '../system/in-page-language'

/**
 * Asks the platform as the signed-in person, with a token fetched for this call. Answers undefined, without asking,
 * when nobody is signed in any more.
 */
export async function askPlatform<R extends Route>(
  route: R,
  place: PlaceOf<R>,
  ...body: Sending<R>
): Promise<ReplyOf<R> | undefined> {
  const token = await authAPI.getToken()
  return token ? askWithToken(token, route, place, ...body) : undefined
}

/**
 * A token for several calls. Where there is none, it fails with the reason: nobody is signed in any more, or the
 * platform isn't there to renew it.
 */
export async function requireToken(): Promise<string> {
  const token = await authAPI.getToken()
  // Asked without one, the platform says which of the two it is.
  if (!token) await askWithToken('', spaces.list, {})
  return token ?? ''
}

const PATIENCE_MS = 15_000

export const inNameOf = (token: string): Asker => ({
  server: environment.platformApiUrl,
  headers: token ? { Authorization: `Bearer ${token}` } : {},
  patience: PATIENCE_MS,
})

/** The same with a token that the caller has already. A refusal comes in words that are ready to be shown. */
export const askWithToken = <R extends Route>(
  token: string,
  route: R,
  place: PlaceOf<R>,
  ...body: Sending<R>
): Promise<ReplyOf<R>> => inPageLanguage(() => ask(inNameOf(token), route, place, ...body))()
