/** What has been typed to find a book or a chapter, and which of the found ones Enter takes. */
export interface Typing {
  readonly typed: string
  readonly index: number
}

export const NOTHING_TYPED: Typing = { typed: '', index: 0 }

interface ChoiceRule<T> {
  /** the keys that are typed */
  readonly accepts: RegExp
  readonly longest: number
  find(typed: string): readonly T[]
  /** what Enter takes when the typed text finds nothing */
  readExactly?(typed: string): T | undefined
}

const STEPS: Readonly<Record<string, 1 | -1>> = { ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1 }

/** What a key does to the typing; null when the key is none of ours. */
export function pressChoiceKey<T>(
  key: string,
  { typed, index }: Typing,
  rule: ChoiceRule<T>,
): { readonly typing: Typing; readonly chosen?: T } | null {
  const found = rule.find(typed)
  if (rule.accepts.test(key)) {
    return { typing: { typed: (typed + key.toLowerCase()).slice(0, rule.longest), index: 0 } }
  }
  if (key in STEPS) {
    const next = found.length > 0 ? (index + STEPS[key] + found.length) % found.length : 0
    return { typing: { typed, index: next } }
  }
  if (key === 'Enter') {
    const chosen = found[index] ?? rule.readExactly?.(typed)
    return chosen === undefined ? null : { typing: NOTHING_TYPED, chosen }
  }
  if (key === 'Backspace' && typed) return { typing: { typed: typed.slice(0, -1), index: 0 } }
  return null
}

const LONGEST_VERSE_TEXT = 50

/** The same for verses, which are typed as "1-3,5". Enter takes those that the chapter has. */
export function pressVerseKey(
  key: string,
  typed: string,
  chapterVerses: readonly number[],
): { readonly typed: string; readonly chosen?: readonly number[] } | null {
  if (/^[\d,-]$/.test(key)) return { typed: (typed + key).slice(0, LONGEST_VERSE_TEXT) }
  if (key === 'Backspace' && typed) return { typed: typed.slice(0, -1) }
  if (key !== 'Enter') return null
  const chosen = readVerseInput(typed, chapterVerses)
  return chosen.length > 0 ? { typed: '', chosen } : null
}

function readVerseInput(typed: string, chapterVerses: readonly number[]): number[] {
  const ranges = typed.split(',').map((piece) => {
    const [first, last = first] = piece.split('-').map((number) => Number.parseInt(number, 10))
    return { first, last }
  })
  return chapterVerses.filter((verse) => ranges.some(({ first, last }) => first <= verse && verse <= last))
}
