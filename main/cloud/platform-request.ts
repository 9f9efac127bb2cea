import type { Asker } from '../../bridge/platform/ask'
import { KnownFailure, say } from '../../bridge/say'
import { untilAppEnds } from '../until-app-ends'
import { getAccessToken } from './auth'
import { platformApiUrl } from './platform'

/** The token of whoever is signed in; fails with what to do when nobody is. */
export async function requireAccessToken(): Promise<string> {
  const token = await getAccessToken()
  if (!token) throw new KnownFailure(say('sign-in-first'))
  return token
}

const PATIENCE_MS = 30_000

/** The platform is asked in a person's name. */
export const inNameOf = (token: string, platformUrl = platformApiUrl()): Asker => ({
  server: platformUrl,
  headers: { Authorization: `Bearer ${token}` },
  patience: PATIENCE_MS,
  signal: untilAppEnds,
})
