import { users } from '../../../bridge/platform/users'
import { askPlatform } from '../../cloud/ask-platform'

/** How the platform knows the signed-in person. */
export interface Profile {
  readonly avatar_url?: string | null
  readonly display_name?: string | null
}

/** Null without a sign-in. Fails when the platform can't be asked. */
export async function loadProfile(): Promise<Profile | null> {
  return (await askPlatform(users.me, {})) ?? null
}
