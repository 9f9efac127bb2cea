import type { Node } from '@tiptap/pm/model'
import { NOTES_END, NOTES_END_LINE } from '../../../program/sermon-text/preparation'
import { protectBlank, writeInline, writeLine } from './write-inline'

/**
 * The body as Markdown. Underlines, colours and merged cells have no form there; their text stays. Nodes never change,
 * so what a key press left alone isn't written again.
 */
export function writeMarkdown({ children }: Node): string {
  const end = children.findLastIndex(({ attrs }) => attrs[NOTES_END]) + 1
  if (end === 0) return writeBlocks(children)
  const [notes, sermon] = [children.slice(0, end), children.slice(end)].map(writeBlocks)
  return [notes, NOTES_END_LINE, sermon].filter(Boolean).join('\n\n')
}

const written = new WeakMap<Node, string>()

export function writeBlocks(blocks: readonly Node[]): string {
  const texts: string[] = []
  let previous: Node | undefined
  let isOtherList = false
  for (const block of blocks) {
    // Two lists of one kind would become one; other marks keep them apart.
    isOtherList = isList(block) && previous !== undefined && goesOn(previous, block) && !isOtherList
    const text = isOtherList ? writeList(block, true) : writeBlock(block)
    if (!text) continue
    texts.push(text)
    previous = block
  }
  return texts.join('\n\n')
}

const isList = ({ type }: Node) => type.name === 'bulletList' || type.name === 'orderedList'

/** Whether a list would be read as more of the one before it. Verses 16 and 18 are told apart by their numbers. */
function goesOn(list: Node, next: Node): boolean {
  if (list.type !== next.type) return false
  const last = list.attrs.start + list.childCount - 1
  return list.type.name === 'bulletList' || next.attrs.start === last || next.attrs.start === last + 1
}

function writeBlock(block: Node): string {
  let text = written.get(block)
  if (text === undefined) {
    text = convert(block)
    written.set(block, text)
  }
  return text
}

function convert(block: Node): string {
  switch (block.type.name) {
    case 'heading':
      return `${'#'.repeat(block.attrs.level)} ${writeHeading(block)}`
    case 'blockquote':
      return writeBlocks(block.children)
        .split('\n')
        .map((line) => (line ? `> ${line}` : '>'))
        .join('\n')
    case 'bulletList':
    case 'orderedList':
      return writeList(block, false)
    case 'horizontalRule':
      return '---'
    case 'table':
      return writeTable(block)
    default:
      return block.isTextblock ? writeInline(block) : writeBlocks(block.children)
  }
}

/** Closing "#" would be taken for the end mark of the heading. */
const writeHeading = (block: Node) => writeLine(block).replace(/(^|\s)(#+)$/, '$1\\$2')

function writeList(list: Node, isOther: boolean): string {
  const first = list.attrs.start ?? 1
  return list.children
    .map((item, index) => {
      const bullet = isOther ? '*' : '-'
      const mark = list.type.name === 'bulletList' ? bullet : `${first + index}${isOther ? ')' : '.'}`
      return writeItem(item, `${mark} `)
    })
    .join('\n')
}

function writeItem(item: Node, mark: string): string {
  const filled = item.children.filter((block) => writeBlock(block))
  const text = filled[0]?.isTextblock ? writeBlock(filled[0]) : ''
  const blocks = text ? filled.slice(1) : filled
  const isTight = text !== '' && isList(blocks[0] ?? item) && mayFollowText(blocks[0])
  const lines = [text, blocks.length > 0 && writeBlocks(blocks)].filter((part) => part !== false)
  // An empty first line belongs to the item, a second one would end it.
  const inner = lines.join(isTight || !text ? '\n' : '\n\n')
  return mark + inner.replace(/\n(?=[^\n])/g, `\n${' '.repeat(mark.length)}`)
}

/** Whether a list is seen as one right under a line of text. */
function mayFollowText(list: Node): boolean {
  const beginsEmpty = /^\S+ (?:\n|$)/.test(writeBlock(list))
  return !beginsEmpty && (list.type.name === 'bulletList' || list.attrs.start === 1)
}

/** Every table is written as a grid whose first row is the heading; merged cells leave empty ones behind them. */
function writeTable(table: Node): string {
  const grid: string[][] = table.children.map(() => [])
  table.children.forEach((row, rowIndex) => {
    let column = 0
    for (const cell of row.children) {
      while (grid[rowIndex][column] !== undefined) column++
      const { colspan = 1, rowspan = 1 } = cell.attrs
      for (let down = 0; down < rowspan && grid[rowIndex + down]; down++) {
        for (let right = 0; right < colspan; right++) grid[rowIndex + down][column + right] = ''
      }
      grid[rowIndex][column] = writeCell(cell)
    }
  })
  const width = Math.max(...grid.map((row) => row.length))
  const lines = grid.map((row) => Array.from({ length: width }, (_, column) => row[column] ?? ''))
  lines.splice(1, 0, Array(width).fill('---'))
  return lines.map((cells) => `| ${cells.join(' | ')} |`).join('\n')
}

function writeCell(cell: Node): string {
  const texts: string[] = []
  cell.descendants((node) => {
    if (!node.isTextblock) return true
    const text = writeLine(node)
    if (text) texts.push(text)
    return false
  })
  return protectBlank(texts.join(' ')).replaceAll('|', '\\|')
}
