import type { Database } from 'better-sqlite3-multiple-ciphers'

/** Fewer say too little without what stands between them. */
const FEWEST_LETTERS = 4

const lettersOf = (text: unknown) => String(text ?? '').replace(/<m>.*?<\/m>|<[^>]*>|[^\p{L}\p{N}]+/gu, '')

/**
 * A line that somebody types from memory has other blanks and marks than the one that is kept. Answers the pattern for
 * its letters alone, to be compared with `letters(column)`; null for too few of them.
 */
export function rememberedPattern(db: Database, words: string): string | null {
  const letters = lettersOf(words)
  if (letters.length < FEWEST_LETTERS) return null
  db.function('letters', { deterministic: true }, lettersOf)
  return `%${letters}%`
}
