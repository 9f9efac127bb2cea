import { execFileSync } from 'node:child_process'

const scripts: Record<string, string> = { latin: 'Latn', cyrillic: 'Cyrl' }

/** "zh_CN.UTF-8" becomes "zh-CN"; texts that name no language ("C", "POSIX") become undefined. */
export function languageTag(systemName: string): string | undefined {
  const [, language, region, modifier] =
    /^([a-z]{2,3}(?:[-_][A-Z][a-z]{3})?)(?:[-_]([A-Za-z]{2}|\d{3}))?(?:\.[^@]*)?(?:@(\w+))?$/.exec(
      systemName.trim(),
    ) ?? []
  if (!language) return undefined
  const script = modifier && scripts[modifier.toLowerCase()]
  return [language.replace('_', '-'), script, region?.toUpperCase()].filter(Boolean).join('-')
}

/** The first set of LC_ALL, LC_MESSAGES and LANG decides, as in every Unix program; LANGUAGE adds a list. */
export function languagesOfEnvironment(environment: NodeJS.ProcessEnv): string[] {
  const locale = environment.LC_ALL || environment.LC_MESSAGES || environment.LANG || ''
  const own = languageTag(locale)
  // LANGUAGE counts only beside a real locale: with "C" a user asked for untranslated texts.
  const list = own ? (environment.LANGUAGE ?? '').split(':').map(languageTag) : []
  return [...new Set([...list, own].filter((tag) => tag !== undefined))]
}

function askSystem(): string[] {
  try {
    if (process.platform === 'darwin') {
      const list = execFileSync('defaults', ['read', '-g', 'AppleLanguages'], {
        encoding: 'utf8',
        timeout: 2000,
      })
      return [...list.matchAll(/[\w-]{2,}/g)].map((match) => match[0])
    }
    if (process.platform === 'win32') {
      const key = 'HKCU\\Control Panel\\International\\User Profile'
      const list = execFileSync('reg', ['query', key, '/v', 'Languages'], {
        encoding: 'utf8',
        timeout: 2000,
        windowsHide: true,
      })
      return (/REG_MULTI_SZ\s+(.+)/.exec(list)?.[1] ?? '').trim().split('\\0').filter(Boolean)
    }
  } catch {
    // The locale below still answers.
  }
  return languagesOfEnvironment(process.env)
}

let languages: string[] | undefined

/** Language tags, most wanted first. May be empty. */
export function preferredLanguages(): string[] {
  languages ??= askSystem()
  return languages
}

export function locale(): string {
  return preferredLanguages()[0] ?? Intl.DateTimeFormat().resolvedOptions().locale
}
