/*
 * Resolves the stored language and mode to the one language to show, and switches i18next when it
 * differs. That covers the start and choices arriving from another window, for which setLanguage
 * never ran here. The system's own language is returned beside it.
 */
import { useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import { changeLanguage } from '../texts'
import { getSystemLanguageSnapshot, normalizeLanguageCode, resolveLanguage } from '../texts/language'
import { useSettingsStore } from './store/settings'

/** Keeps every text in the language that the user chose, or the system's. */
export function useInterfaceLanguage() {
  const { i18n } = useTranslation()
  const language = useSettingsStore((state) => state.preferences.language)
  const languageMode = useSettingsStore((state) => state.preferences.languageMode)
  const effective = resolveLanguage(language, languageMode)
  const detected = normalizeLanguageCode(getSystemLanguageSnapshot())

  useEffect(() => {
    if (i18n.language !== effective) void changeLanguage(effective)
  }, [i18n, effective])

  return { effective, detected }
}
