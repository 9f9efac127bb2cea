import type { SyncProfile } from '../../bridge/records/sync'
import { pageStorage } from '../system/page-storage'

/** Which output the phone follows. Without an id it is the built-in one. */
export interface ProfileChoice {
  readonly isAutomatic: boolean
  readonly profileId: string | null
}

const STORAGE_KEY = 'selvane_sync_profile'

export const AUTOMATIC = '__auto__'
export const BUILT_IN = '__default__'

export function readProfileChoice(): ProfileChoice {
  try {
    const profileId = pageStorage()?.getItem(STORAGE_KEY) || null
    return { isAutomatic: profileId === null, profileId }
  } catch {
    return { isAutomatic: true, profileId: null }
  }
}

/** Takes an entry of the chooser. Only a profile by name is remembered for the next time. */
export function chooseProfile(entry: string, profiles: readonly SyncProfile[]): ProfileChoice {
  const isProfile = entry !== AUTOMATIC && entry !== BUILT_IN
  try {
    if (isProfile) pageStorage()?.setItem(STORAGE_KEY, entry)
    else pageStorage()?.removeItem(STORAGE_KEY)
  } catch {
    // The choice then lasts as long as the page.
  }
  if (entry === AUTOMATIC) return chooseAutomatically(profiles)
  return { isAutomatic: false, profileId: isProfile ? entry : null }
}

export function chooseAutomatically(profiles: readonly SyncProfile[]): ProfileChoice {
  const closest = findClosestProfile(profiles, window.innerWidth, window.innerHeight)
  return { isAutomatic: true, profileId: closest?.id ?? null }
}

/** The output whose shape is nearest to the screen's; of equals the first. */
export function findClosestProfile(
  profiles: readonly SyncProfile[],
  screenWidth: number,
  screenHeight: number,
): SyncProfile | undefined {
  const distance = ({ canvasWidth, canvasHeight }: SyncProfile) =>
    Math.abs(canvasWidth / canvasHeight - screenWidth / screenHeight)
  return profiles.reduce<SyncProfile | undefined>(
    (best, profile) => (best && distance(profile) >= distance(best) ? best : profile),
    undefined,
  )
}
