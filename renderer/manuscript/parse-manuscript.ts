import type { SermonMeta, SermonProjectionSlide } from '../../bridge/records/program'
import { escapeHtml } from '../program/scripture-html'
import { parseFrontMatter } from '../program/sermon-text/manuscript'
import { asNote, findSermonLine, isSermonTitle } from '../program/sermon-text/preparation'
import { renderBlockMarkdown, renderInlineMarkdown } from './markdown-html'
import { generateStableSlideId, makeTitlePage, repeatsTitle } from './projection-slides'
import { parseQuotation } from './quoted-reference'

export interface ManuscriptParseResult {
  readonly meta: SermonMeta
  readonly projectionSlides: readonly SermonProjectionSlide[]
  /** the headings of the sermon itself */
  readonly outline: readonly OutlineEntry[]
  readonly stats: ManuscriptStats
}

/** Lines are counted from 0 over the whole manuscript, header included. */
export interface OutlineEntry {
  readonly level: number
  readonly text: string
  readonly line: number
}

export interface ManuscriptStats {
  readonly charCount: number
  readonly wordCount: number
  readonly estimatedMinutes: number
  /** of the sermon itself */
  readonly projectionCount: number
}

const HEADING = /^(#{1,4})\s+(.+)$/s
const QUOTATION = /^>\s?/
const BULLET = /^[-*]\s+/
/** A heading, a list, a rule, a table, a picture or code: none of them goes on with the line above. */
const NEW_BLOCK = /^\s{0,3}(?:#{1,6}\s|[-*+]\s|\d+[.)]\s|(?:[-*_]\s*){3,}$|\||!\[|```|~~~)/
/** The text goes on in a new line, as after Shift and Enter. */
const LINE_BREAK = /(?<!\\)(?:\\\\)*\\$/
const IMAGE = /^!\[([^\]]*)\]\(([^)]+)\)$/

/** What a sermon puts on the screens, read from its text alone. Prose stays with the preacher. */
export function parseManuscript(markdown: string): ManuscriptParseResult {
  const { pages, ...manuscript } = scan(markdown)
  return { ...manuscript, projectionSlides: pages.map((make) => make()) }
}

/** Only the figures, for whoever asks at every pause in writing. */
export const measureManuscript = (markdown: string): ManuscriptStats => scan(markdown).stats

/** The pages are found, but their Markdown isn't rendered yet: that takes most of the time. */
function scan(markdown: string) {
  const { meta, bodyStartLine, body } = parseFrontMatter(markdown)
  const lines = body.split('\n')
  const sermonLine = findSermonLine(lines) ?? 0
  const pages: (() => SermonProjectionSlide)[] = []
  let noteCount = 0
  if (meta.title) {
    pages.push(() => ({ ...makeTitlePage(meta), sourceLineEnd: Math.max(bodyStartLine - 1, 0) }))
  }
  const outline: OutlineEntry[] = []

  for (let index = 0; index < lines.length; ) {
    const line = bodyStartLine + index
    const text = lines[index]
    const heading = HEADING.exec(text)
    const image = IMAGE.exec(text)
    const isNote = index < sermonLine
    const add = (make: () => SermonProjectionSlide) => {
      if (isNote) noteCount++
      pages.push(isNote ? () => asNote(make()) : make)
    }
    let length = 1
    if (heading) {
      const entry = { level: heading[1].length, text: heading[2].trim(), line }
      if (!isNote) outline.push(entry)
      const isPage = !isSermonTitle(entry.text) && !repeatsTitle(entry.text, meta, pages.length)
      if (isPage) add(() => makeHeadingPage(entry))
    } else if (QUOTATION.test(text)) {
      const quotation = takeQuotation(lines, index)
      length = quotation.length
      add(() => makeVersePage(quotation, line))
    } else if (BULLET.test(text)) {
      const points = takePoints(lines, index)
      length = points.flat().length
      add(() => makePointsPage(points, line))
    } else if (image) {
      add(() => makeImagePage(image[2], image[1], line))
    }
    index += length
  }
  return { meta, pages, outline, stats: measure(markdown, body, pages.length - noteCount) }
}

/** The lines from there on up to one that ends them. A long manuscript has thousands of such runs: none looks further. */
function takeUntil(lines: readonly string[], start: number, isEnd: (line: string) => boolean): string[] {
  let end = start
  while (end < lines.length && !isEnd(lines[end])) end += 1
  return lines.slice(start, end)
}

/** Each with the lines that were begun anew in it. */
function takePoints(lines: readonly string[], start: number): string[][] {
  const points: string[][] = []
  for (let index = start; index < lines.length; index++) {
    const line = lines[index]
    const point = points.at(-1)
    if (BULLET.test(line)) points.push([line.replace(BULLET, '').trim()])
    else if (point && LINE_BREAK.test(point.at(-1)!) && /^\s+\S/.test(line)) point.push(line.trim())
    else break
  }
  return points
}

/** Ends with a blank line, as in the writing window: whoever leaves out the ">" further down still quotes. */
function takeQuotation(lines: readonly string[], start: number): string[] {
  const quoted = takeUntil(lines, start, (line) => !QUOTATION.test(line)).map((line) =>
    line.replace(QUOTATION, ''),
  )
  if (!quoted.at(-1)!.trim()) return quoted
  const next = start + quoted.length
  return [...quoted, ...takeUntil(lines, next, (line) => !line.trim() || NEW_BLOCK.test(line))]
}

/** The writing window knows its pages by their plain words, and finds these again. */
const withoutEmphasis = (text: string) => text.replace(/(\*{1,3}|`)([^*`]+)\1/g, '$2')

function makeHeadingPage({ text, line }: OutlineEntry): SermonProjectionSlide {
  return {
    id: generateStableSlideId('heading', line, withoutEmphasis(text)),
    projectionType: 'heading',
    title: renderInlineMarkdown(text),
    sourceLineStart: line,
    sourceLineEnd: line,
  }
}

function makeVersePage(lines: readonly string[], line: number): SermonProjectionSlide {
  const [begin, ...rest] = lines
  const first = rest.length > 0 && LINE_BREAK.test(begin) ? begin.slice(0, -1) : begin
  // Many set the reference in bold.
  const quotation = parseQuotation([withoutEmphasis(first), ...rest])
  const content = renderBlockMarkdown(keepListMarks(quotation ? quotation.words : lines.join('\n')))
  return {
    id: generateStableSlideId('verse', line, withoutEmphasis(first).trim()),
    projectionType: 'verse',
    ...(quotation && { title: escapeHtml(quotation.reference), verseRef: quotation.verseRef }),
    ...((content || !quotation) && { content }),
    sourceLineStart: line,
    sourceLineEnd: line + lines.length - 1,
  }
}

/** The wall shows a quotation in its lines, and a list there with the numbers that it was given. */
const keepListMarks = (text: string) =>
  text.replace(/^ *[-*+](?=\s)/gm, '•').replace(/^ *(\d{1,9})([.)])(?=\s)/gm, '$1\\$2')

function makePointsPage(points: readonly string[][], line: number): SermonProjectionSlide {
  const [first] = points
  return {
    id: generateStableSlideId(
      'points',
      line,
      withoutEmphasis(first.map((part) => part.replace(LINE_BREAK, '')).join('')),
    ),
    projectionType: 'points',
    items: points.map((point) => renderInlineMarkdown(point.join('\n')).replace(/<br>\n/g, '\n')),
    sourceLineStart: line,
    sourceLineEnd: line + points.flat().length - 1,
  }
}

function makeImagePage(imagePath: string, imageCaption: string, line: number): SermonProjectionSlide {
  return {
    id: generateStableSlideId('image', line, imagePath),
    projectionType: 'image',
    imagePath,
    ...(imageCaption && { imageCaption }),
    sourceLineStart: line,
    sourceLineEnd: line,
  }
}

const CHINESE = /[\u4e00-\u9fff]/g
const WORDS_PER_MINUTE = 150

function measure(markdown: string, body: string, projectionCount: number): ManuscriptStats {
  const characters = body.match(CHINESE)?.length ?? 0
  const otherWords = body.replace(CHINESE, '').split(/\s+/).filter(Boolean).length
  const wordCount = characters + otherWords
  return {
    charCount: markdown.length,
    wordCount,
    estimatedMinutes: Math.max(1, Math.round(wordCount / WORDS_PER_MINUTE)),
    projectionCount,
  }
}
