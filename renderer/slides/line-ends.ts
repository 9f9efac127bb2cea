import { findInnerPlaces } from './church-words'

/** Phones that are too old for it end their lines anywhere, as browsers do by themselves. */
const segmenter = 'Segmenter' in Intl ? new Intl.Segmenter('zh', { granularity: 'word' }) : undefined

/** For the elements that `markLineEnds` was used for: their lines end at blanks, punctuation and its marks only. */
export const WORD_BREAK = segmenter ? 'keep-all' : undefined

/** What lines have room for. Lengths in px. */
export interface LineRoom {
  /** of their letters */
  readonly fontSize: number
  readonly letterSpacing?: number
  /** between the margins of the page */
  readonly lineLength?: number
  /** what stands before each line, as the bullet of a list */
  readonly indent?: number
  /** Sung lines end at their blanks, where singers breathe. */
  readonly isSung?: boolean
  /** Columns of a table may be as narrow as their longest word. */
  readonly isTable?: boolean
}

/** Between the usual margins of a small canvas. Longer lines end at the same places, so that a page looks alike everywhere. */
const USUAL_LINE = 896
/** Between two letters, usually. */
const LETTER_SPACING = 2
/** As many figures or Latin letters have the room of one Chinese letter. */
const NARROW_LETTERS = 1.8
const LONGEST_CLAUSE = 10
const LONGEST_WORD = 2

const CLAUSE =
  /(?:<\/?(?:u|b|i|strong|em|mark|code|span|sup)\b[^>]*>|[\p{L}\p{N}]|(?<=\d)[:.,](?=\d))+|<[^>]*>/gu
const FIGURES = /\d[\d:：.]{0,12}(?:[-–—~～]\d[\d:：.]{0,12})+|<[^>]*>/g
const VERSION = /(<span class="bible-version">\s*)([^<]+)/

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
 * and with what its lines have room for. The marks belong to the picture: copied or searched, the text has none.
 */
export function markLineEnds(markup: string, { isSung = false, isTable = false, ...size }: LineRoom): string {
  const { fontSize, letterSpacing = LETTER_SPACING, lineLength = USUAL_LINE, indent = 0 } = size
  // Singers breathe at the blanks and commas of a line, as long as it has any.
  const hasBreaths = isSung && /\S[\s\p{P}]+\S/u.test(markup.replace(/<[^>]*>/g, ''))
  const length = (hasBreaths ? lineLength : Math.min(lineLength, USUAL_LINE)) - indent
  const room = Math.max(1, Math.floor(length / (fontSize + Math.max(letterSpacing, LETTER_SPACING))))
  const longest = hasBreaths ? room : isTable ? LONGEST_WORD : LONGEST_CLAUSE

  const whole = hasBreaths ? markup : keepFigures(markup, room).replace(VERSION, keepName)
  if (!segmenter || !EAST_ASIAN.test(whole)) return whole
  return whole.replace(CLAUSE, (clause, start: number) => {
    const [before] = OPENING.exec(whole.slice(Math.max(0, start - 3), start))!
    const [after] = CLOSING.exec(whole.slice(start + clause.length, start + clause.length + 3))!
    return partClause(clause, Math.max(1, room - before.length - after.length), longest)
  })
}

/** Beside a long reference the name of a version goes to the next line, but never half of it. */
const keepName = (_: string, start: string, name: string) =>
  `${start}<span style="display: inline-block">${name}</span>`

const WHOLE = ' style="white-space: nowrap"'

/** Those with strokes between them: verses, times, the number of a telephone. */
function keepFigures(markup: string, room: number): string {
  if (!/\d[-–—~～]\d/.test(markup)) return markup
  return markup.replace(FIGURES, (part) =>
    part.startsWith('<') || part.length > NARROW_LETTERS * room ? part : `<span${WHOLE}>${part}</span>`,
  )
}

function partClause(clause: string, room: number, longestClause: number): string {
  const longest = Math.min(room, longestClause)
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
  const partLongStretches = (mayEnd: readonly number[]) => {
    const edges = [0, ...[...ends].sort((one, other) => one - other), text.length]
    let next = 0
    for (const end of mayEnd) {
      while (edges[next] <= end) next++
      if (edges[next] - edges[next - 1] > room) ends.add(end)
    }
  }
  // Single letters may belong to either side. Still better than a line that the browser ends before a comma, which it
  // does where it finds no room and no mark.
  partLongStretches(findEnds((before, after) => before.length > 1 || after.length > 1))
  partLongStretches(findEnds(() => true))
  // Beside wide margins even a name may be too long.
  const isBetweenLetters = (end: number) => EAST_ASIAN.test(text[end - 1]) && EAST_ASIAN.test(text[end])
  partLongStretches(Array.from({ length: text.length - 3 }, (_, index) => index + 2).filter(isBetweenLetters))
  return ends
}
