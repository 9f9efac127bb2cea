/** Where the preferences of all windows lie. */
export const SETTINGS_KEY = 'selvane-settings'

/** The storage that all pages of the program share; null where there is none. */
export function pageStorage(): Storage | null {
  try {
    return globalThis.localStorage ?? null
  } catch {
    // A browser that keeps nothing, such as a phone's private window, refuses the access itself.
    return null
  }
}
