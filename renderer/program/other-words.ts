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
  const piece = texts.some(({ length }) => length > LONGEST_SONG) ? LONG_PIECE : PIECE
  const [old, current] = texts.map((text) => new Set([...text.matchAll(piece)].map(([, letters]) => letters)))
  return Math.min(old.size, current.size) >= FEWEST_PIECES && haveLittleInCommon(old, current)
}

/** One in four is enough for two to be the same, corrected; less may return each week. */
export function haveLittleInCommon<T>(...sets: readonly [ReadonlySet<T>, ReadonlySet<T>]): boolean {
  const [fewer, more] = sets.toSorted((one, other) => one.size - other.size)
  const common = [...fewer].filter((entry) => more.has(entry))
  return common.length * 4 < fewer.size
}
