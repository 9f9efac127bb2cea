import { authAPI } from '../system/auth'
import { platformFetch } from './platform-fetch'

/**
 * Asks the platform as the signed-in person, with a token fetched for this call. Answers undefined, without asking,
 * when nobody is signed in any more.
 */
export async function askPlatform<Reply = unknown>(
  path: string,
  method: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE' = 'GET',
  body?: object,
): Promise<Reply | undefined> {
  const token = await authAPI.getToken()
  if (!token) return undefined
  return platformFetch<Reply>(path, { token, method, ...(body && { body: JSON.stringify(body) }) })
}

/** The path of a space, a team, or something inside it. */
export const pathOf = (...segments: readonly string[]) => `/api/${segments.map(encodeURIComponent).join('/')}`
