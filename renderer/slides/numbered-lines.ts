/** Some lines of a text; those of a list stand below each other, behind their numbers. */
export interface LineGroup {
  readonly lines: readonly Line[]
  /** how wide its widest number is, in em; none for lines that are no list */
  readonly numberWidth?: number
}

interface Line {
  /** as it was typed, with the blank after it; none for a line that belongs to the number above it */
  readonly number?: string
  readonly text: string
}

/** "1.", "2、", "（3）", "四、" or "⑤", but not the "3.5" of a sum or the "7:30" of a time. */
const NUMBERED = /^\s*(?:[①-⑳]|[（(]?(?:\d{1,2}|[一二三四五六七八九十])(?:[、)）]|[.．](?!\d)))\s*(?=\S)/
const CHINESE_NUMBERS = '一二三四五六七八九十'

/** Lists are what somebody counted: at least two numbers that follow each other. All other lines stay as they are. */
export function groupNumberedLines(text: string): readonly LineGroup[] {
  const lines = text.split('\n').map(readLine)
  const groups: LineGroup[] = []
  let done = 0
  for (let start = 0; start < lines.length; start++) {
    const end = findListEnd(lines, start)
    if (end === undefined) continue
    if (start > done) groups.push({ lines: lines.slice(done, start).map(asTyped) })
    const list = lines.slice(start, end)
    groups.push({ lines: list, numberWidth: Math.max(...list.map(({ number }) => widthOf(number))) })
    done = end
    start = end - 1
  }
  if (done < lines.length) groups.push({ lines: lines.slice(done).map(asTyped) })
  return groups
}

const readLine = (line: string): Line => {
  const number = NUMBERED.exec(line)?.[0]
  return number ? { number, text: line.slice(number.length) } : { text: line }
}

const asTyped = ({ number = '', text }: Line): Line => ({ text: number + text })

/** The place behind the list that begins with a line, if one does. */
function findListEnd(lines: readonly Line[], start: number): number | undefined {
  let last = start
  let hasNotes = false
  for (let index = start + 1; index < lines.length && lines[start].number; index++) {
    const { number } = lines[index]
    if (!number) continue
    if (countOf(number) !== countOf(lines[last].number) + 1) break
    hasNotes ||= lines.slice(last + 1, index).some((line) => line.text.trim())
    last = index
  }
  if (last === start) return undefined
  // Where the other numbers have lines of their own below them, so has the last one.
  let end = last + 1
  while (hasNotes && end < lines.length && !lines[end].number && lines[end].text.trim()) end++
  return end
}

function countOf(number = ''): number {
  const [value = ''] = /\d+|[一二三四五六七八九十]/.exec(number.normalize('NFKC')) ?? []
  return Number(value) || CHINESE_NUMBERS.indexOf(value) + 1
}

/** With some air behind the number; "、" and "）" bring their own. */
const widthOf = (number = '') =>
  [...number.trim()].reduce(
    (width, letter) => width + (/\d/.test(letter) ? 0.6 : /[.)(]/.test(letter) ? 0.35 : 1.05),
    /[.)]\s*$/.test(number) ? 0.3 : 0.1,
  )
