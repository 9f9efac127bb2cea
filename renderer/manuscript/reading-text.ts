import { describeAddress, manuscriptParser } from './markdown-parser'

const LINE_BREAK = /(?<!\\)((?:\\\\)*)\\$/
const BLOCK = /^\s*(#{1,6}(?=\s)|>|[-*+](?=\s))\s*(.*)$/s
const QUOTED_POINT = /^[-*+]\s+/
const TABLE_ROW = /^\s*\|(.*)\|\s*$/
const BELOW_HEADING_ROW = /^[\s|:]*-[\s|:-]*$/
/** What may begin a line that is no heading, quotation, point or rule. */
const LOOKS_LIKE_BLOCK = /^(?:#{1,4}\s|>|-\s|---$|\\)/

/**
 * A manuscript for those who read from it: its words line by line, without the marks that keep them in a file. Only what
 * makes a line a heading, a quotation, a point or a rule stands before it: "# ", "> ", "- " or "---". Words that begin
 * like that have a backslash before them.
 */
export const writeReadingText = (body: string): string => body.split('\n').flatMap(readLine).join('\n')

function readLine(line: string): readonly string[] {
  const text = line.replace(LINE_BREAK, '$1')
  if (/^\s*-{3,}\s*$/.test(text)) return ['---']
  const [, row] = TABLE_ROW.exec(text) ?? []
  if (row !== undefined) return BELOW_HEADING_ROW.test(row) ? [] : [protect(readWords(row).trim())]
  const [, mark, content] = BLOCK.exec(text) ?? []
  if (!mark) return [protect(readWords(text))]
  if (mark === '>') return [`> ${readWords(content.replace(QUOTED_POINT, '• '))}`]
  return [`${mark.startsWith('#') ? mark.slice(0, 4) : '-'} ${readWords(content)}`]
}

const protect = (words: string) => (LOOKS_LIKE_BLOCK.test(words) ? `\\${words}` : words)

/** What is there to be read, also of an address or a picture. */
function readWords(text: string): string {
  if (!/[\\*_`&<[\]]/.test(text)) return text
  const [{ children }] = manuscriptParser.parseInline(text, {})
  const words: string[] = []
  const links: { readonly address: string; readonly start: number }[] = []
  for (const token of children ?? []) {
    if (token.type === 'link_open') links.push({ address: token.attrGet('href') ?? '', start: words.length })
    const link = token.type === 'link_close' ? links.pop() : undefined
    if (link) words.push(describeAddress(link.address, words.slice(link.start).join('')))
    const isPicture = token.type === 'image'
    words.push(isPicture ? token.children?.map(({ content }) => content).join('') || '…' : token.content)
  }
  return words.join('').replaceAll('\u200b', '')
}
