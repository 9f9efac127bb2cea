import { findWords } from '../../../bridge/plain-words'

/** The words of a search; "AND" and "OR" between them are none. */
export const extractSearchTerms = (keyword: string): readonly string[] =>
  keyword
    .split(/\s+(?:AND|OR)\s+/i)
    .map((term) => term.trim())
    .filter(Boolean)

/** A text in pieces: those with an odd index are the words that were searched for. */
export function splitAtTerms(text: string, terms: readonly string[]): readonly string[] {
  const letters = [...text]
  const places = terms.flatMap((term) => findWords(letters, term)).toSorted(([one], [other]) => one - other)
  const pieces: string[] = []
  let done = 0
  for (const [start, end] of places) {
    if (start < done) continue
    pieces.push(letters.slice(done, start).join(''), letters.slice(start, end).join(''))
    done = end
  }
  return [...pieces, letters.slice(done).join('')]
}
