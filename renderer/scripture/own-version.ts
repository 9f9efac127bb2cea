import type { BibleVersion } from '../../bridge/records'
import { useSettingsStore } from '../settings/store/settings'
import { resolveLanguage } from '../texts/language'

const USUAL_VERSION = 'CUVSO'
/** As Bibles name them. */
const LANGUAGES = { 'zh-CN': 'zh', 'zh-TW': 'zh-Hant', en: 'en' } as const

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

/** Of those on this computer, the first in the language of the interface: whoever reads English looks for no Chinese Bible. */
function getFirstVersion(versions: readonly BibleVersion[]): string {
  const { language, languageMode } = useSettingsStore.getState().preferences
  const wanted = LANGUAGES[resolveLanguage(language, languageMode)]
  const here = versions.filter((version) => version.downloaded && version.language === wanted)
  return getUsualVersion(here) || getUsualVersion(versions)
}

/** The one that was chosen last. One that has been deleted since then gives way to the first one. */
export function getDefaultVersion(
  versions: readonly BibleVersion[],
  chosen = useSettingsStore.getState().preferences.bibleVersion,
): string {
  const isHere = versions.some(({ id, downloaded }) => id === chosen && (downloaded || id === awaited))
  return chosen && isHere ? chosen : getFirstVersion(versions)
}
