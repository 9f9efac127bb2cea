import type { SyncProfile } from '../../bridge/records/sync'
import { pageStorage } from '../system/page-storage'

/** Which output the phone follows. Without an id it is the built-in one. */
export interface ProfileChoice {
  /** the entry of the chooser that says so */
  readonly entry: string
  readonly profileId: string | null
}

const STORAGE_KEY = 'selvane_sync_profile'

export const AUTOMATIC = '__auto__'
export const BUILT_IN = '__default__'

/** What was chosen the last time. */
export function readChosenEntry(): string {
  try {
    return pageStorage()?.getItem(STORAGE_KEY) || AUTOMATIC
  } catch {
    return AUTOMATIC
  }
}

/** Only an output by name is remembered for the next time. */
export function rememberChosenEntry(entry: string): void {
  try {
    if (entry === AUTOMATIC || entry === BUILT_IN) pageStorage()?.removeItem(STORAGE_KEY)
    else pageStorage()?.setItem(STORAGE_KEY, entry)
  } catch {
    // The choice then lasts as long as the page.
  }
}

/**
 * What follows from a chosen entry with the outputs that there are. A chosen output that this week's programme doesn't
 * have gives way to the one that fits best, and takes its place again when it is back.
 */
export function followEntry(entry: string, profiles: readonly SyncProfile[]): ProfileChoice {
  if (entry === BUILT_IN) return { entry, profileId: null }
  if (profiles.some(({ id }) => id === entry)) return { entry, profileId: entry }
  const closest = findClosestProfile(profiles, window.innerWidth, window.innerHeight)
  return { entry: AUTOMATIC, profileId: closest?.id ?? null }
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
