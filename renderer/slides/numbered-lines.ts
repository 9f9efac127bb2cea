/** Some lines of a text; those of a list stand below each other, behind their numbers or bullets. */
export interface LineGroup {
  readonly lines: readonly Line[]
  /** how wide its widest number or bullet is, in em; none for lines that are no list */
  readonly numberWidth?: number
  readonly hasBullets?: boolean
}

interface Line {
  /** as it was typed, with the blank after it; none for a line that belongs to the number above it */
  readonly number?: string
  readonly text: string
}

/** "1.", "2、", "（3）", "四、" or "⑤", but not the "3.5" of a sum or the "7:30" of a time. */
const NUMBERED = /^\s*(?:[①-⑳]|[（(]?(?:\d{1,2}|[一二三四五六七八九十])(?:[、)）]|[.．](?!\d)))\s*(?=\S)/
const CHINESE_NUMBERS = '一二三四五六七八九十'
/** "• ", "- " or "-祷告会", but not the "-5" of a sum, and no line between two strokes. */
const BULLETED = /^\s*(?:[•·●▪◦]\s*|[-–*]\s+|[-–](?=\p{sc=Han}))(?=\S)(?!.*[-–*•·]\s*$)/u

/** What the lines of a list begin with, and whether one line follows another. */
interface Marks {
  readonly pattern: RegExp
  readonly isNext: (mark: string, last: string) => boolean
  readonly isCounted?: boolean
  /** in em */
  readonly widthOf: (mark: string) => number
}

const NUMBERS: Marks = {
  pattern: NUMBERED,
  isCounted: true,
  isNext: (mark, last) => countOf(mark) === countOf(last) + 1,
  widthOf: widthOfNumber,
}
const BULLETS: Marks = {
  pattern: BULLETED,
  isNext: (mark, last) => mark.trim() === last.trim(),
  // Some fonts have the dot in the middle of a whole letter.
  widthOf: (mark) => (/[-–*]/.test(mark) ? 0.8 : 1.15),
}

/**
 * Lists are what somebody counted, or began with the same bullet: at least two lines that follow each other. All other
 * lines stay as they are.
 */
export function groupLists(text: string): readonly LineGroup[] {
  return groupBy(NUMBERS, text.split('\n')).flatMap((group) =>
    group.numberWidth === undefined
      ? groupBy(
          BULLETS,
          group.lines.map((line) => line.text),
        )
      : group,
  )
}

function groupBy(marks: Marks, typed: readonly string[]): LineGroup[] {
  const lines = typed.map((line) => readLine(line, marks))
  const groups: LineGroup[] = []
  let done = 0
  for (let start = 0; start < lines.length; start++) {
    const end = findListEnd(lines, start, marks)
    if (end === undefined) continue
    if (start > done) groups.push({ lines: lines.slice(done, start).map(asTyped) })
    const list = lines.slice(start, end)
    const widths = list.map(({ number }) => (number ? marks.widthOf(number) : 0))
    groups.push({ lines: list, numberWidth: Math.max(...widths), hasBullets: marks === BULLETS })
    done = end
    start = end - 1
  }
  if (done < lines.length) groups.push({ lines: lines.slice(done).map(asTyped) })
  return groups
}

const readLine = (line: string, { pattern }: Marks): Line => {
  const number = pattern.exec(line)?.[0]
  return number ? { number, text: line.slice(number.length) } : { text: line }
}

const asTyped = ({ number = '', text }: Line): Line => ({ text: number + text })

/** The place behind the list that begins with a line, if one does. */
function findListEnd(
  lines: readonly Line[],
  start: number,
  { isNext, isCounted }: Marks,
): number | undefined {
  let last = start
  let hasNotes = false
  for (let index = start + 1; index < lines.length && lines[start].number; index++) {
    const { number } = lines[index]
    // Numbers tell where a list goes on. Bullets are all alike: a line that stands apart is the heading of the next ones.
    if (!isCounted && isHeading(lines, index)) break
    if (!number) continue
    if (!isNext(number, lines[last].number!)) break
    hasNotes ||= lines.slice(last + 1, index).some((line) => line.text.trim())
    last = index
  }
  if (last === start) return undefined
  // Where the other numbers have lines of their own below them, so has the last one.
  let end = last + 1
  while (hasNotes && end < lines.length && !lines[end].number && lines[end].text.trim()) end++
  return end
}

const isHeading = (lines: readonly Line[], index: number) =>
  !lines[index].number && lines[index].text.trim() !== '' && lines[index - 1].text.trim() === ''

function countOf(number: string): number {
  const [value = ''] = /\d+|[一二三四五六七八九十]/.exec(number.normalize('NFKC')) ?? []
  return Number(value) || CHINESE_NUMBERS.indexOf(value) + 1
}

/** With some air behind it; "、" and "）" bring their own. */
function widthOfNumber(number: string): number {
  return [...number.trim()].reduce(
    (width, letter) => width + (/\d/.test(letter) ? 0.6 : /[.)(]/.test(letter) ? 0.35 : 1.05),
    /[.)]\s*$/.test(number) ? 0.3 : 0.1,
  )
}
