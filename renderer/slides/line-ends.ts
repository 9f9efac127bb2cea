import { findInnerPlaces } from './church-words'

/** Phones that are too old for it end their lines anywhere, as browsers do by themselves. */
const segmenter = 'Segmenter' in Intl ? new Intl.Segmenter('zh', { granularity: 'word' }) : undefined

/** For the elements that `markLineEnds` was used for: their lines end at blanks, punctuation and its marks only. */
export const WORD_BREAK = segmenter ? 'keep-all' : undefined

/** What the narrowest canvas in use has room for between its usual margins, in px. */
export const SHORTEST_LINE = 896
/** Between two letters, usually. */
const LETTER_SPACING = 2
const LONGEST_CLAUSE = 10

const CLAUSE = /(?:<\/?(?:u|b|i|strong|em|mark|code|span|sup)\b[^>]*>|[\p{L}\p{N}])+|<[^>]*>/gu
const FIGURES = /\d[\d:：.]{0,12}(?:[-–—~～]\d[\d:：.]{0,12})+|<[^>]*>/g
const VERSION = /(<span class="bible-version")>([^<]*)/

const EAST_ASIAN = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}]/u
/**
 * Single letters that lean on the word before them, those that a word ends with, and those that begin a new one. The
 * browser takes "的话" and "的是" for words.
 */
const LEANING = /^(?:[的人了着著过過们們吗嗎呢吧のはがをにでともへや]|的[^确確士]|[过過]的)$/u
const ENDING = /[的了着著过過のはがをにでともへや]$/u
const BEGINNING =
  /^[在将將把被和与與就又也都不是要从從向對对為为因若当當这這那我你他她它祂祢使叫凡所必已曾再还還]$/u

/** No line begins with a closing mark, or ends with an opening one. */
const OPENING = /[\p{Ps}\p{Pi}]*$/u
const CLOSING = /^[^\P{P}\p{Ps}\p{Pi}]*/u

/**
 * Marks where the lines of a piece of harmless markup may end: where a reader would pause. A short clause stays whole, a
 * longer one is parted between its words, and "119:1-32" never is. Whoever draws or measures a page does it with this,
 * and with the size of its letters and the length of its lines in px. The marks belong to the picture: copied or searched,
 * the text has none.
 */
export function markLineEnds(markup: string, fontSize: number, lineLength = SHORTEST_LINE): string {
  const room = Math.max(1, Math.floor(lineLength / (fontSize + LETTER_SPACING)))
  const whole = keepFigures(markup, room).replace(VERSION, (_, start: string, name: string) =>
    name.length > room ? `${start}>${name}` : `${start}${WHOLE}>${name}`,
  )
  if (!segmenter || !EAST_ASIAN.test(whole)) return whole
  return whole.replace(CLAUSE, (clause, start: number) => {
    const [before] = OPENING.exec(whole.slice(Math.max(0, start - 3), start))!
    const [after] = CLOSING.exec(whole.slice(start + clause.length, start + clause.length + 3))!
    return partClause(clause, Math.max(1, room - before.length - after.length))
  })
}

const WHOLE = ' style="white-space: nowrap"'

/** Those with strokes between them: verses, times, the number of a telephone. Figures are little more than half as wide as letters. */
function keepFigures(markup: string, room: number): string {
  if (!/\d[-–—~～]\d/.test(markup)) return markup
  return markup.replace(FIGURES, (part) =>
    part.startsWith('<') || part.length > 1.8 * room ? part : `<span${WHOLE}>${part}</span>`,
  )
}

function partClause(clause: string, room: number): string {
  const longest = Math.min(room, LONGEST_CLAUSE)
  if (clause.length <= longest) return clause
  const text = clause.replace(/<[^>]*>/g, '')
  if (text.length <= longest || !EAST_ASIAN.test(text)) return clause
  const ends = findWordEnds(text, room)
  let place = 0
  return clause.replace(/<[^>]*>|[^<]/gu, (part) => {
    if (part.startsWith('<')) return part
    const start = place
    place += part.length
    return ends.has(start) ? `<wbr>${part}` : part
  })
}

/** Where the lines of a long clause may end, as places in it. Names that nobody knows stay whole. */
function findWordEnds(text: string, room: number): ReadonlySet<number> {
  const parts = [...segmenter!.segment(text)]
  const innerPlaces = findInnerPlaces(text)
  const findEnds = (mayPart: (before: string, after: string) => boolean) =>
    parts.slice(1).flatMap(({ segment: after, index }, place) => {
      const before = parts[place].segment
      // A letter alone in its line looks lost.
      const isInside = index > 1 && index < text.length - 1
      const isEastAsian = EAST_ASIAN.test(before.slice(-1)) && EAST_ASIAN.test(after[0])
      const isInWord = LEANING.test(after) || innerPlaces.has(index)
      return isInside && isEastAsian && !isInWord && mayPart(before, after) ? index : []
    })

  const ends = new Set(
    findEnds(
      (before, after) =>
        ENDING.test(before) || (before.length > 1 && (after.length > 1 || BEGINNING.test(after))),
    ),
  )
  // Single letters may belong to either side. Still better than a line that the browser ends before a comma, which it
  // does where it finds no room and no mark.
  for (const mayPart of [
    (before: string, after: string) => before.length > 1 || after.length > 1,
    () => true,
  ]) {
    const edges = [0, ...[...ends].sort((one, other) => one - other), text.length]
    const isInLongStretch = (end: number) => {
      const next = edges.findIndex((edge) => edge > end)
      return edges[next] - edges[next - 1] > room
    }
    for (const end of findEnds(mayPart)) if (isInLongStretch(end)) ends.add(end)
  }
  return ends
}
