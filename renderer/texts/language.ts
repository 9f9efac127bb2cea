import type { InterfaceLanguage, LanguageMode } from '../../bridge/records/settings'
import { pageStorage, SETTINGS_KEY } from '../system/page-storage'
import { systemAPI } from '../system/system'

export interface SupportedLanguage {
  readonly code: InterfaceLanguage
  /** its own name, the same in every interface language */
  readonly label: string
}

export const SUPPORTED_LANGUAGES: readonly SupportedLanguage[] = [
  { code: 'zh-CN', label: '简体中文' },
  { code: 'en', label: 'English' },
  { code: 'zh-TW', label: '繁體中文' },
]

export interface LanguagePreference {
  readonly language: InterfaceLanguage
  readonly languageMode: LanguageMode
}

export function isTraditionalChinese(tag?: string | null): boolean {
  if (!tag) return false
  return tag === 'zh-TW' || tag === 'zh-HK' || tag.startsWith('zh-Hant')
}

/** The interface language for a language tag of any origin; Simplified Chinese for those we don't speak. */
export function normalizeLanguageCode(tag?: string | null): InterfaceLanguage {
  const trimmed = tag?.trim() ?? ''
  if (trimmed.startsWith('zh')) return isTraditionalChinese(trimmed) ? 'zh-TW' : 'zh-CN'
  return trimmed.split('-')[0] === 'en' ? 'en' : 'zh-CN'
}

export function normalizeLanguageMode(mode: unknown): LanguageMode {
  return mode === 'manual' ? 'manual' : 'auto'
}

/** The operator's choice as stored, read before there is a settings store. */
export function getStoredLanguageSettings(): { language?: string; languageMode?: string } {
  try {
    const preferences = JSON.parse(pageStorage()?.getItem(SETTINGS_KEY) || '{}').state?.preferences
    return {
      language: textOrNothing(preferences?.language),
      languageMode: textOrNothing(preferences?.languageMode),
    }
  } catch {
    // The settings store reports a damaged record; until then the system's language will do.
    return {}
  }
}

function textOrNothing(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined
}

/**
 * Reads the choice out of records of any age. Before there were modes, Chinese was also what somebody had
 * who never chose: it follows the system from now on, while any other language was chosen.
 */
export function migratePersistedLanguageState(language?: string, languageMode?: string): LanguagePreference {
  const code = normalizeLanguageCode(language)
  if (languageMode === 'auto' || languageMode === 'manual') return { language: code, languageMode }
  return { language: code, languageMode: code === 'zh-CN' ? 'auto' : 'manual' }
}

/** The system's preferred language as it reports it, or the browser's where there is no bridge. */
export function getSystemLanguageSnapshot(): string {
  try {
    const language = systemAPI.systemLanguage
    if (language) return language
  } catch {
    // The phone client runs without a bridge.
  }
  if (typeof navigator === 'undefined') return 'zh-CN'
  return navigator.languages?.find(Boolean) ?? navigator.language ?? 'zh-CN'
}

/** The language to show for a choice. */
export function resolveLanguage(
  language: string | null | undefined,
  languageMode: unknown,
  systemLanguage?: string,
): InterfaceLanguage {
  if (language && normalizeLanguageMode(languageMode) === 'manual') return normalizeLanguageCode(language)
  return normalizeLanguageCode(systemLanguage ?? getSystemLanguageSnapshot())
}

export function getInitialLanguage(): InterfaceLanguage {
  const { language, languageMode } = getStoredLanguageSettings()
  return resolveLanguage(language, languageMode)
}
