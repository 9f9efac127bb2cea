import { app } from '../shell'

/** The language the user prefers most, as a language tag. */
export function getPreferredSystemLanguage(): string {
  try {
    return app.getPreferredSystemLanguages().find(Boolean) ?? app.getLocale()
  } catch {
    return app.getLocale() || 'zh-CN'
  }
}
