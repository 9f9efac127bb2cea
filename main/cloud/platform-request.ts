import { joinAddress } from '../../bridge/join-address'
import {
  type PlaceOf,
  pathOfRoute,
  type ReplyOf,
  type Route,
  type Sending,
} from '../../bridge/platform/route'
import { KnownFailure, say } from '../../bridge/say'
import { untilProgramEnds } from '../end-with-program'
import { getAccessToken } from './auth'
import { platformApiUrl } from './platform'
import { noAnswer } from './platform-failure'

/** The token of whoever is signed in; fails with what to do when nobody is. */
export async function requireAccessToken(): Promise<string> {
  const token = await getAccessToken()
  if (!token) throw new KnownFailure(say('sign-in-first'))
  return token
}

/** In whose name the platform is asked, and at which address when not at its own. */
export interface Access {
  readonly token: string
  readonly platformUrl?: string
}

/** What the platform said; `json` only holds it after a success. */
interface PlatformAnswer<Reply> extends Response {
  json(): Promise<Reply>
}

/** How long nobody answers before the request has failed. */
const PATIENCE_MS = 30_000
/** Bytes in a millisecond: what a poor line carries. */
export const SLOW_LINE = 50

/** Asks the platform in a person's name. Answers refusals too; fails only when no answer comes. */
export async function askPlatform<R extends Route>(
  { token, platformUrl = platformApiUrl() }: Access,
  route: R,
  place: PlaceOf<R>,
  ...[body]: Sending<R>
): Promise<PlatformAnswer<ReplyOf<R>>> {
  const address = joinAddress(platformUrl, pathOfRoute(route, place))
  const text = body === undefined ? undefined : JSON.stringify(body)
  const silence = AbortSignal.timeout(PATIENCE_MS + Math.round((text?.length ?? 0) / SLOW_LINE))
  try {
    return (await fetch(address, {
      method: route.method,
      headers: {
        Authorization: `Bearer ${token}`,
        ...(text !== undefined && { 'Content-Type': 'application/json' }),
      },
      body: text,
      signal: AbortSignal.any([untilProgramEnds, silence]),
    })) as PlatformAnswer<ReplyOf<R>>
  } catch (cause) {
    throw noAnswer(cause, silence.aborted)
  }
}
