import type { BibleVersion } from '../../bridge/records'
import { useSettingsStore } from '../settings/store/settings'

const USUAL_VERSION = 'CUVSO'

/** Chosen in this window: it may still be on its way to this computer. */
let awaited: string | undefined

/** From now on it stands wherever a version is asked for, in every window and at the next start. */
export function chooseVersion(id: string): void {
  awaited = id
  useSettingsStore.getState().updatePreferences({ bibleVersion: id })
}

/** For whoever has never chosen. Empty when there is no version at all. */
export const getUsualVersion = (versions: readonly BibleVersion[]): string =>
  (versions.find(({ id }) => id === USUAL_VERSION) ?? versions[0])?.id ?? ''

/** The one that was chosen last. One that has been deleted since then gives way to the usual one. */
export function getDefaultVersion(
  versions: readonly BibleVersion[],
  chosen = useSettingsStore.getState().preferences.bibleVersion,
): string {
  const isHere = versions.some(({ id, downloaded }) => id === chosen && (downloaded || id === awaited))
  return chosen && isHere ? chosen : getUsualVersion(versions)
}
