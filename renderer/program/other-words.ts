import { toPlainWords } from '../../bridge/plain-words'

/** Two Chinese characters, or five letters, wherever they begin: two songs have few of them in common. */
const PIECE = /(?=(\p{Script=Han}{2}|[^\p{Script=Han}]{5}))/gu

const listPieces = (text: string) =>
  new Set([...toPlainWords(text).matchAll(PIECE)].map(([, piece]) => piece))

/**
 * Whether a text was put in the place of another one, and not made from it. Corrected, shortened, continued or written in
 * the other script it is still the same; and so is one of which too little is there to tell.
 */
export function hasOtherWords(before: string, now: string): boolean {
  const [fewer, more] = [before, now].map(listPieces).toSorted((one, other) => one.size - other.size)
  const common = [...fewer].filter((piece) => more.has(piece))
  return common.length * 4 < fewer.size
}
