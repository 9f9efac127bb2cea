/**
 * Finds tables by their delimiter row and lengthens that row and the heading above it to the
 * widest row below, leaving the other lines as they are.
 */
const INDENT = /^[\s>]*/
const DELIMITERS = /^(?!-(?:\s|$))\|?(?:\s*:?-+:?\s*\|)*\s*:?-+:?\s*\|?\s*$/
const PIPE = /(?<!\\)\|/g

const countCells = (line: string) =>
  line
    .replace(INDENT, '')
    .replace(/^\|/, '')
    .replace(/\|\s*$/, '')
    .split(PIPE).length
const addCells = (line: string, count: number, cell: string) =>
  `${line.replace(/(?<!\\)\|?\s*$/, '')}${` | ${cell}`.repeat(count)} |`

/** The cells that a row has beyond its table's heading would be lost: the heading gets as many. */
export function widenTables(markdown: string): string {
  if (!markdown.includes('|')) return markdown
  const lines = markdown.split('\n')
  for (let index = 1; index < lines.length; index++) {
    if (!lines[index].includes('-') || !DELIMITERS.test(lines[index].replace(INDENT, ''))) continue
    const width = countCells(lines[index])
    if (!lines[index - 1].includes('|') || countCells(lines[index - 1]) !== width) continue
    let widest = width
    for (let row = index + 1; lines[row]?.includes('|'); row++)
      widest = Math.max(widest, countCells(lines[row]))
    if (widest === width) continue
    // With |A|, |-| and |1|2|3| the width is 1 and the widest row 3, so both lines get two more
    // cells. They must grow alike, since a table counts as one only while their numbers of cells
    // agree.
    lines[index - 1] = addCells(lines[index - 1], widest - width, '')
    lines[index] = addCells(lines[index], widest - width, '---')
  }
  return lines.join('\n')
}
