export const LANGUAGE_MISMATCH_NOTICE_KEY = 'selvane-language-mismatch-notice-dismissed'

/** The pairs of languages ("en->zh-CN") for which the user chose to keep things as they are. */
export function getDismissedLanguageMismatchSignatures(): string[] {
  let stored: string | null
  try {
    stored = localStorage.getItem(LANGUAGE_MISMATCH_NOTICE_KEY)
  } catch {
    return []
  }
  if (!stored) return []
  try {
    const parsed: unknown = JSON.parse(stored)
    if (Array.isArray(parsed)) return parsed.filter((entry) => typeof entry === 'string')
  } catch {
    // Earlier versions stored one signature as plain text.
  }
  return [stored]
}

export const hasDismissedLanguageMismatch = (signature: string) =>
  getDismissedLanguageMismatchSignatures().includes(signature)

export function dismissLanguageMismatch(signature: string): void {
  const signatures = new Set([...getDismissedLanguageMismatchSignatures(), signature])
  try {
    localStorage.setItem(LANGUAGE_MISMATCH_NOTICE_KEY, JSON.stringify([...signatures]))
  } catch {
    // The notice stays hidden for this run and may return at the next start.
  }
}
