/*
 * Lets the user choose the language of the interface or follow the system's, and names the
 * system's language below the list. The choice is read from the settings store and goes straight
 * to its setLanguage, either as a language code or as 'auto'.
 */
import { Select } from 'antd'
import type { TFunction } from 'i18next'
import { useTranslation } from 'react-i18next'
import { getSystemLanguageSnapshot, normalizeLanguageCode, SUPPORTED_LANGUAGES } from '../texts/language'
import { Field } from '../ui/Field'
import { usePopup } from '../ui/use-popup'
import styles from './settings.module.css'
import { useSettingsStore } from './store/settings'

/**
 * Last part of the translation key for each code. getLanguageLabel has no fallback, so a code that
 * normalizeLanguageCode can return needs an entry here.
 */
const names = { 'zh-CN': 'zhCN', 'zh-TW': 'zhTW', en: 'en' } as const

/** The name of a language in the language of the interface. */
export const getLanguageLabel = (t: TFunction<'settings'>, code: string) =>
  t(`language.languageName.${names[normalizeLanguageCode(code)]}`)

export function LanguageSection() {
  const { t } = useTranslation('settings')
  const list = usePopup()
  // The stored language counts only in 'manual' mode; in any other mode the list shows 'auto',
  // whatever language holds.
  const { language, languageMode } = useSettingsStore((state) => state.preferences)
  const systemLanguage = { language: getLanguageLabel(t, getSystemLanguageSnapshot()) }

  return (
    <Field label={t('language.interfaceLanguage')}>
      <Select
        {...list}
        aria-label={t('language.interfaceLanguage')}
        value={languageMode === 'manual' ? language : 'auto'}
        options={[
          { value: 'auto', label: t('language.followSystemOption', systemLanguage) },
          ...SUPPORTED_LANGUAGES.map(({ code, label }) => ({ value: code, label })),
        ]}
        onChange={useSettingsStore.getState().setLanguage}
      />
      <p className={styles.dim}>{t('language.currentSystemLanguage', systemLanguage)}</p>
    </Field>
  )
}
