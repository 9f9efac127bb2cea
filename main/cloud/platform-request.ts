import { joinAddress } from '../../bridge/join-address'
import { untilProgramEnds } from '../files/replace-safely'
import { getAccessToken } from './auth'
import { platformApiUrl } from './platform'

/** The token of whoever is signed in; fails with what to do when nobody is. */
export async function requireAccessToken(): Promise<string> {
  const token = await getAccessToken()
  if (!token) throw new Error('请先登录')
  return token
}

/** Asks the platform in a person's name. Answers refusals too; fails only when no answer comes. */
export function askPlatform(
  token: string,
  method: 'GET' | 'POST' | 'PATCH' | 'DELETE',
  path: string,
  body?: unknown,
  platformUrl = platformApiUrl(),
): Promise<Response> {
  return fetch(joinAddress(platformUrl, path), {
    method,
    headers: {
      Authorization: `Bearer ${token}`,
      ...(body !== undefined && { 'Content-Type': 'application/json' }),
    },
    body: body === undefined ? undefined : JSON.stringify(body),
    signal: untilProgramEnds,
  })
}

/** An id as one segment of a platform path, whatever it holds. */
export function toPathSegment(id: string | undefined): string {
  if (!id || id === '.' || id === '..') throw new Error('云端资源引用无效')
  return encodeURIComponent(id)
}
