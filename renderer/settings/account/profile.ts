import { platformFetch } from '../../cloud/platform-fetch'
import { authAPI } from '../../system/auth'

/** How the platform knows the signed-in person. */
export interface Profile {
  readonly avatar_url?: string | null
  readonly display_name?: string | null
}

/** Null without a sign-in. Fails when the platform can't be asked. */
export async function loadProfile(): Promise<Profile | null> {
  const token = await authAPI.getToken()
  return token ? platformFetch<Profile>('/api/user/me', { token }) : null
}
