/** The words of a search; "AND" and "OR" between them are none. */
export const extractSearchTerms = (keyword: string): readonly string[] =>
  keyword
    .split(/\s+(?:AND|OR)\s+/i)
    .map((term) => term.trim())
    .filter(Boolean)

/** A text in pieces: those with an odd index are the words that were searched for. */
export function splitAtTerms(text: string, terms: readonly string[]): readonly string[] {
  if (terms.length === 0) return [text]
  const pattern = terms.map((term) => term.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')).join('|')
  return text.split(new RegExp(`(${pattern})`, 'gi'))
}
