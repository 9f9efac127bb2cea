import { existsSync } from 'node:fs'
import { join } from 'node:path'

const INSTALLED_LOCALES = '/usr/lib/locale'

/**
 * For programs that read the names of files in the system's locale. Where that has no UTF-8, as on a machine without
 * language packages or at a start without a user, files and folders with Chinese names are lost on them.
 */
export function utf8Environment(): NodeJS.ProcessEnv {
  const { LC_ALL, LC_CTYPE, LANG, LANGUAGE, FC_LANG } = process.env
  const locale = LC_ALL || LC_CTYPE || LANG || 'C'
  if (process.platform !== 'linux' || isInstalled(locale)) return process.env
  // The language stays the user's, also for the choice of fonts: a Chinese character looks otherwise in Japan.
  const language = { LANGUAGE: LANGUAGE || locale, FC_LANG: FC_LANG || locale }
  return { ...process.env, ...language, LC_ALL: 'C.UTF-8' }
}

function isInstalled(locale: string): boolean {
  if (locale === 'C' || locale === 'POSIX') return false
  const folder = locale.replace(/utf-?8/i, 'utf8')
  return ['locale-archive', folder].some((name) => existsSync(join(INSTALLED_LOCALES, name)))
}
