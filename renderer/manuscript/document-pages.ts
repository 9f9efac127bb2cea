/*
 * Walks the top-level blocks of a sermon's document and makes pages of headings, quotations,
 * bullet lists, lone pictures and tables, behind a title page where the meta has a title. Pages
 * that stand before the sermon's start go through asNote. What a block yields is kept per node and
 * without its position, which is added on each walk: a block that has only moved is not described
 * again, yet gets its new place and id. Tables become markup through pmNodeToHtml; the other
 * blocks are read as plain text.
 */
import type { Mark, Node } from '@tiptap/pm/model'
import { toPlainWords } from '../../bridge/plain-words'
import type { SermonMeta, SermonProjectionSlide } from '../../bridge/records/program'
import { escapeHtml } from '../program/scripture-html'
import {
  asNote,
  findSermon,
  isSermonTitle,
  type Landmark,
  NOTES_END,
} from '../program/sermon-text/preparation'
import { generateStableSlideId, makeTitlePage, repeatsTitle } from './projection-slides'
import { parseQuotation } from './quoted-reference'

/** How much of a table tells it from others. */
const TABLE_HINT_LENGTH = 64

/** What a sermon puts on the screens, read from the document in which it is being written. */
export function generateSlidesFromDoc(doc: Node, meta: SermonMeta): readonly SermonProjectionSlide[] {
  const pages: SermonProjectionSlide[] = meta.title ? [{ ...makeTitlePage(meta), pmPos: 0 }] : []
  // Without notes the start is 0, and no position is below that, so no page becomes a note.
  const sermonStart = findSermonInDoc(doc) ?? 0
  doc.forEach((block, position) => {
    const made = makePage(block)
    if (!made) return
    const { hint, ...page } = made
    // Dropped before it is pushed, so it doesn't add to the count of pages that later headings are
    // compared with.
    if (page.projectionType === 'heading' && repeatsTitle(hint, meta, pages.length)) return
    const complete = {
      id: generateStableSlideId(page.projectionType, position, hint),
      ...page,
      sourceLineStart: 0,
      sourceLineEnd: 0,
      pmPos: position,
    }
    pages.push(position < sermonStart ? asNote(complete) : complete)
  })
  return pages
}

/** Where the sermon itself begins; nothing for a document without notes before it. */
export function findSermonInDoc(doc: Node): number | undefined {
  // Overwritten by each marked block, so the last one counts. It is the position just behind that
  // block: one at 10 with a size of 6 gives 16, and a block at 16 already belongs to the sermon.
  let end: number | undefined
  doc.forEach((block, position) => {
    if (block.attrs[NOTES_END]) end = position + block.nodeSize
  })
  if (end === undefined) return findNamedSermon(doc)
  // When the mark is on the last block, no sermon follows yet. Infinity then makes every block's
  // position smaller than the start, so all are notes; undefined would make none of them notes.
  return end < doc.content.size ? end : Number.POSITIVE_INFINITY
}

/** The same as its headings alone tell it. `hasNotes`: see `findSermon`. */
export function findNamedSermon(doc: Node, hasNotes?: boolean): number | undefined {
  const landmarks: Landmark[] = []
  doc.forEach((block, position) => {
    // A rule is noted by the position behind it, a heading by its own start: what a rule sets off
    // begins only after it.
    if (block.type.name === 'horizontalRule') landmarks.push({ at: position + block.nodeSize })
    if (block.type.name === 'heading') landmarks.push({ at: position, ...readHeading(block) })
  })
  return findSermon(landmarks, hasNotes)
}

const headings = new WeakMap<Node, Omit<Landmark, 'at'>>()

/** What is known of a heading; nothing of other blocks. */
export function readHeading(block: Node): Omit<Landmark, 'at'> {
  if (block.type.name !== 'heading') return {}
  let heading = headings.get(block)
  if (!heading) {
    heading = { level: block.attrs.level, words: toPlainWords(block.textContent) }
    headings.set(block, heading)
  }
  return heading
}

interface PageOfBlock extends Omit<SermonProjectionSlide, 'id'> {
  /** plain text that tells the page from others of its kind */
  readonly hint: string
}

/** Nodes never change, and most blocks stay the same from one key press to the next. */
const pagesOfBlocks = new WeakMap<Node, PageOfBlock | null>()

function makePage(block: Node): PageOfBlock | null {
  const known = pagesOfBlocks.get(block)
  // Null is an answer, too: this block makes no page. Only undefined means that it hasn't been
  // looked at, so blocks without a page aren't described again either.
  if (known !== undefined) return known
  const page = describeBlock(block)
  pagesOfBlocks.set(block, page)
  return page
}

function describeBlock(block: Node): PageOfBlock | null {
  switch (block.type.name) {
    case 'heading': {
      const hint = block.textContent.trim()
      const title = escapeHtml(readText(block).replaceAll('\n', ' '))
      // The hint is the plain text and the title is escaped markup. An empty heading, or one that
      // only names the sermon, makes no page.
      return hint && !isSermonTitle(hint) ? { projectionType: 'heading', hint, title } : null
    }
    case 'blockquote':
      return readQuotation(block)
    case 'bulletList': {
      // Only the first child of each item counts, and only if it holds text: nested lists and
      // further paragraphs don't get onto the page.
      const points = childrenOf(block).flatMap(({ firstChild }) =>
        firstChild?.isTextblock ? [firstChild] : [],
      )
      if (points.length === 0) return null
      const hint = points[0].textContent.trim()
      return { projectionType: 'points', hint, items: points.map(readText).map(escapeHtml) }
    }
    case 'paragraph': {
      // A picture with text beside it in the paragraph makes no page.
      const picture = block.childCount === 1 ? block.firstChild : null
      if (picture?.type.name !== 'image') return null
      const { src, alt } = picture.attrs
      return {
        projectionType: 'image',
        hint: src ?? '',
        imagePath: src ?? '',
        ...(alt && { imageCaption: alt }),
      }
    }
    case 'table': {
      const content = pmNodeToHtml(block)
      // Cut from the markup, so tables that differ only after the first 64 characters share a
      // hint; their positions still go into their ids.
      const hint = content.slice(0, TABLE_HINT_LENGTH)
      return { projectionType: 'table', hint, content, pmNodeSize: block.nodeSize }
    }
    default:
      return null
  }
}

function readQuotation(block: Node): PageOfBlock {
  const lines = childrenOf(block).flatMap(readLines)
  const [hint = ''] = lines
  const page = { projectionType: 'verse', hint, pmNodeSize: block.nodeSize } as const
  const quotation = parseQuotation(lines)
  // Without a reference that can be parsed, all lines are shown as content and the page has no
  // title. With one, content is left out when no words came with it.
  if (!quotation) return { ...page, content: escapeHtml(lines.join('\n')) }
  const { reference, words, verseRef } = quotation
  return { ...page, title: escapeHtml(reference), verseRef, ...(words && { content: escapeHtml(words) }) }
}

/** With the lines that were begun anew in it. */
const readText = (block: Node) =>
  block.textBetween(0, block.content.size, '', ({ type }) => (type.name === 'hardBreak' ? '\n' : '')).trim()

/** What a block says, in its lines. */
export const readBlock = (block: Node): string => readLines(block).join('\n').trim()

/** The text as it stands there, also that of lists. */
function readLines(block: Node): readonly string[] {
  if (block.isTextblock)
    return readText(block)
      .split('\n')
      .map((line) => line.trim())
  const isNumbered = block.type.name === 'orderedList'
  if (!isNumbered && block.type.name !== 'bulletList') return childrenOf(block).flatMap(readLines)
  return childrenOf(block).flatMap((item, index) => {
    // An item without any lines still gets its number or bullet. In a list that starts at 3, the
    // second item reads "4. …"; its further lines, those of nested lists included, follow without
    // a number of this list.
    const [first = '', ...rest] = readLines(item)
    return [`${isNumbered ? `${block.attrs.start + index}.` : '•'} ${first}`, ...rest]
  })
}

const childrenOf = (node: Node): readonly Node[] => node.children

const MARK_TAGS: Readonly<Record<string, string>> = {
  bold: 'strong',
  italic: 'em',
  underline: 'u',
  code: 'code',
  highlight: 'mark',
}
const BLOCK_TAGS: Readonly<Record<string, string>> = {
  table: 'table',
  tableRow: 'tr',
  tableHeader: 'th',
  tableCell: 'td',
}

/** Markup for the screens: tables with their merged and coloured cells, and the emphasis inside. */
export function pmNodeToHtml(node: Node): string {
  // The text is escaped before the tags go around it, or they would be escaped as well. The first
  // mark ends up innermost: bold, then italic gives <em><strong>…</strong></em>.
  if (node.isText) return node.marks.reduce(markText, escapeHtml(node.text ?? ''))
  const inner = childrenOf(node).map(pmNodeToHtml).join('')
  const kind = node.type.name
  if (kind === 'hardBreak') return '<br>'
  if (kind === 'paragraph') return inner && `<p>${inner}</p>`
  const tag = BLOCK_TAGS[kind]
  // Kinds without a tag of their own pass on what is inside them, so a list in a cell keeps its
  // words but not its form.
  if (!tag) return inner
  const attributes = tag === 'th' || tag === 'td' ? buildCellAttrs(node) : ''
  return `<${tag}${attributes}>${inner}</${tag}>`
}

function markText(html: string, { type, attrs }: Mark): string {
  const tag = MARK_TAGS[type.name]
  if (!tag) return html
  const color = tag === 'mark' && attrs.color ? ` style="background-color:${escapeHtml(attrs.color)}"` : ''
  return `<${tag}${color}>${html}</${tag}>`
}

/** Empty, or beginning with a blank. */
export function buildCellAttrs({ attrs }: Node): string {
  const { colspan = 1, rowspan = 1, backgroundColor, background } = attrs
  const color = backgroundColor || background
  // Spans of 1 are left out, being what HTML assumes anyway. Each piece brings its own leading
  // blank, so the result can follow the tag name directly.
  return [
    colspan > 1 ? ` colspan="${colspan}"` : '',
    rowspan > 1 ? ` rowspan="${rowspan}"` : '',
    color ? ` style="background-color:${escapeHtml(color)}"` : '',
  ].join('')
}
