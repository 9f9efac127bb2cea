import { toPlainWords } from '../../bridge/plain-words'

/** Two Chinese characters, or five letters, wherever they begin: two songs have few of them in common. */
const PIECE = /(?=(\p{Script=Han}{2}|[^\p{Script=Han}]{5}))/gu
/** Two sermons have many of those in common, and few of these. */
const LONG_PIECE = /(?=(\p{Script=Han}{4}|[^\p{Script=Han}]{10}))/gu
const LONGEST_SONG = 600

/** Fewer are only the beginning of a text, or a cry that many songs have. */
const FEWEST_PIECES = 3

/**
 * Whether a text was put in the place of another one, and not made from it. Corrected, shortened, continued or written in
 * the other script it is still the same; and so is one of which too little is there to tell.
 */
export function hasOtherWords(before: string, now: string): boolean {
  const texts = [before, now].map(toPlainWords)
  const isLong = ({ length }: string) => length > LONGEST_SONG
  const piece = texts.some(isLong) ? LONG_PIECE : PIECE
  const [old, current] = texts.map((text) => new Set([...text.matchAll(piece)].map(([, letters]) => letters)))
  if (Math.min(old.size, current.size) < FEWEST_PIECES) return false
  // A sermon that was polished from its first sentence to its last keeps one long piece in six.
  return haveLittleInCommon(old, current, texts.every(isLong) ? 8 : 4)
}

/** One in four is enough for two to be the same, corrected; less may return each week. */
export function haveLittleInCommon<T>(one: ReadonlySet<T>, other: ReadonlySet<T>, oneIn = 4): boolean {
  const [fewer, more] = [one, other].toSorted((a, b) => a.size - b.size)
  const common = [...fewer].filter((entry) => more.has(entry))
  return common.length * oneIn < fewer.size
}
