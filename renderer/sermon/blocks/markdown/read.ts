import { Fragment, type Mark, type Node, type Schema } from '@tiptap/pm/model'
import type { Token } from 'markdown-it'
import { describeAddress, manuscriptParser } from '../../../manuscript/markdown-parser'
import { readQuotedReference } from '../../../manuscript/quoted-reference'
import { findNotesEnd, NOTES_END } from '../../../program/sermon-text/preparation'
import { SEPARATOR } from './separator'
import { widenTables } from './widen-tables'

/** Reads a manuscript's body. Every line of a quotation is a paragraph of its own, so that a reference stands alone. */
export function readMarkdown(body: string, schema: Schema): Node {
  const lines = body.split('\n')
  const end = findNotesEnd(lines)
  if (end < 0) return readText(body, schema)
  const [notes, sermon] = [lines.slice(0, end), lines.slice(end + 1)].map((part) => part.join('\n'))
  const { content } = readText(notes, schema)
  const last = content.lastChild!
  const marked = last.type.create({ ...last.attrs, [NOTES_END]: true }, last.content)
  const blocks = content.replaceChild(content.childCount - 1, marked)
  return schema.node('doc', null, sermon.trim() ? blocks.append(readText(sermon, schema).content) : blocks)
}

function readText(body: string, schema: Schema): Node {
  const tokens = manuscriptParser.parse(widenTables(body), {})
  return new Reader(schema, tokens).readDocument()
}

class Reader {
  private index = 0

  constructor(
    private readonly schema: Schema,
    private readonly tokens: readonly Token[],
  ) {}

  readDocument(): Node {
    return this.make('doc', this.readBlocks())
  }

  /** A node of these blocks, completed by empty ones where its kind needs them. */
  private make(kind: string, content: readonly Node[], attributes?: Record<string, unknown>): Node {
    const type = this.schema.nodes[kind]
    return type.createAndFill(attributes, content) ?? type.createChecked(attributes, content)
  }

  /** The blocks up to the end of what encloses them, which is passed over. */
  private readBlocks(parent = ''): Node[] {
    const blocks: Node[] = []
    while (this.index < this.tokens.length) {
      const token = this.tokens[this.index++]
      if (token.nesting < 0) break
      blocks.push(...this.readBlock(token, parent))
    }
    return blocks
  }

  private readBlock(token: Token, parent: string): Node[] {
    switch (token.type) {
      case 'paragraph_open':
        return this.readParagraphs(parent === 'blockquote')
      case 'heading_open': {
        const level = Math.min(Number(token.tag.slice(1)), 4)
        // A heading with a line below it may be several lines long.
        const lines = this.readInline()
        const text = lines.flatMap((line, index) => (index > 0 ? [this.schema.text(' '), ...line] : line))
        return [this.make('heading', text, { level })]
      }
      case 'blockquote_open':
        return [this.make('blockquote', this.keepVerses(this.readBlocks('blockquote')))]
      case 'bullet_list_open':
        return [this.make('bulletList', this.readBlocks())]
      case 'ordered_list_open':
        return this.readNumberedLists()
      case 'list_item_open':
        return [this.make('listItem', this.beginWithParagraph(this.readBlocks()))]
      case 'table_open':
        return [this.make('table', this.readBlocks())]
      // The parts of a table have no nodes of their own.
      case 'thead_open':
      case 'tbody_open':
        return this.readBlocks()
      case 'tr_open':
        return [this.make('tableRow', this.readBlocks())]
      case 'th_open':
      case 'td_open': {
        const [text = []] = this.readInline()
        const kind = token.type === 'th_open' ? 'tableHeader' : 'tableCell'
        return [this.make(kind, [this.make('paragraph', text)])]
      }
      case 'hr':
        return [this.make('horizontalRule', [])]
      case 'fence':
      case 'code_block':
        return [this.readCode(token)]
      default:
        return token.content ? [this.make('paragraph', [this.schema.text(token.content)])] : []
    }
  }

  /** A list goes on while each number follows the last one or repeats it. Verses 16 and 18 are two, each with its number. */
  private readNumberedLists(): Node[] {
    const lists: { start: number; items: Node[] }[] = []
    let last: number | undefined
    while (this.tokens[this.index]?.type === 'list_item_open') {
      const number = Number(this.tokens[this.index].info)
      if (last === undefined || (number !== last && number !== last + 1))
        lists.push({ start: number, items: [] })
      last = number
      lists.at(-1)!.items.push(...this.readBlock(this.tokens[this.index++], ''))
    }
    this.index++
    return lists.map(({ start, items }) => this.make('orderedList', items, { start }))
  }

  /** Below a reference "16. 神爱世人" is a verse, and no list that begins with its sixteenth point. */
  private keepVerses(blocks: readonly Node[]): readonly Node[] {
    if (!readQuotedReference(blocks[0]?.textContent ?? '')) return blocks
    return blocks.flatMap((block) => {
      if (block.type.name !== 'orderedList') return [block]
      return block.children.flatMap((item, position) => {
        const [verse, ...rest] = item.children
        const number = this.schema.text(`${block.attrs.start + position}. `)
        return [verse.copy(Fragment.from(number).append(verse.content)), ...rest]
      })
    })
  }

  private beginWithParagraph(blocks: Node[]): Node[] {
    const [first, ...rest] = blocks
    if (first?.type.name === 'heading') return [this.make('paragraph', first.children), ...rest]
    return first?.type.name === 'paragraph' ? blocks : [this.make('paragraph', []), ...blocks]
  }

  /** A picture on a line of its own gets a paragraph of its own, too: only so does it become a page. */
  private readParagraphs(isQuoted: boolean): Node[] {
    const lines = this.readInline()
    const isPicture = (line: readonly Node[]) => line.length === 1 && line[0].type.name === 'image'
    const paragraphs: Node[][] = []
    lines.forEach((line, index) => {
      const previous = paragraphs.at(-1)
      if (!previous || isQuoted || isPicture(line) || isPicture(lines[index - 1])) paragraphs.push([...line])
      else previous.push(this.schema.nodes.hardBreak.create(), ...line)
    })
    return paragraphs.map((content) => this.make('paragraph', content))
  }

  /** The text of a block, parted where its source goes on with a new line; passes over the end of the block. */
  private readInline(): Node[][] {
    const { children } = this.tokens[this.index++]
    this.index++
    return new InlineReader(this.schema).read(children ?? [])
  }

  private readCode({ content, markup, info }: Token): Node {
    const { code } = this.schema.marks
    const lines = [markup && info.trim(), ...content.replace(/\n$/, '').split('\n')]
    const text = lines.flatMap((line, index) => {
      if (index === 0 && !line) return []
      const nodes = line ? [this.schema.text(line, [code.create()])] : []
      return index > (lines[0] ? 0 : 1) ? [this.schema.nodes.hardBreak.create(), ...nodes] : nodes
    })
    return this.make('paragraph', text)
  }
}

class InlineReader {
  private marks: readonly Mark[] = []
  private readonly lines: Node[][] = [[]]
  /** addresses of the links that are open */
  private readonly links: { readonly address: string; readonly start: number }[] = []
  /** all text read so far, to see whether a link says more than its address */
  private readonly text: string[] = []

  constructor(private readonly schema: Schema) {}

  read(tokens: readonly Token[]): Node[][] {
    for (const token of tokens) this.readToken(token)
    return this.lines
  }

  private readToken(token: Token): void {
    const { bold, italic, code } = this.schema.marks
    switch (token.type) {
      case 'code_inline':
        this.addText(token.content, code.create().addToSet(this.marks))
        break
      case 'softbreak':
        this.lines.push([])
        break
      case 'hardbreak':
        this.add(this.schema.nodes.hardBreak.create(null, null, this.marks))
        break
      case 'strong_open':
        this.marks = bold.create().addToSet(this.marks)
        break
      case 'strong_close':
        this.marks = bold.removeFromSet(this.marks)
        break
      case 'em_open':
        this.marks = italic.create().addToSet(this.marks)
        break
      case 'em_close':
        this.marks = italic.removeFromSet(this.marks)
        break
      case 'link_open':
        this.links.push({
          address: [token.attrGet('href'), token.attrGet('title')].filter(Boolean).join(' '),
          start: this.text.length,
        })
        break
      case 'link_close':
        this.endLink()
        break
      case 'image':
        this.add(this.schema.nodes.image.create(readPicture(token), null, this.marks))
        break
      default:
        if (token.content) this.addText(token.content)
    }
  }

  /** There are no links in a sermon, but their addresses stay to be read. */
  private endLink(): void {
    const link = this.links.pop()
    if (link) this.addText(describeAddress(link.address, this.text.slice(link.start).join('')))
  }

  private addText(content: string, marks = this.marks): void {
    const text = content.replaceAll(SEPARATOR, '')
    if (!text) return
    this.text.push(text)
    this.add(this.schema.text(text, marks))
  }

  private add(node: Node): void {
    const line = this.lines[this.lines.length - 1]
    const last = line.at(-1)
    // Text of one look is one node, as the editor keeps it.
    if (last?.isText && node.isText && last.sameMarkup(node)) {
      line[line.length - 1] = this.schema.text(`${last.text}${node.text}`, node.marks)
    } else line.push(node)
  }
}

const readPicture = (token: Token) => ({
  src: token.attrGet('src'),
  alt: plainText(token.children ?? []) || null,
  title: token.attrGet('title'),
})

const plainText = (tokens: readonly Token[]): string =>
  tokens
    .map(({ type, content, children }) =>
      type === 'softbreak' ? ' ' : children ? plainText(children) : content,
    )
    .join('')
