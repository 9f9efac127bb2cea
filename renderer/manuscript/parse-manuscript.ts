import type { SermonMeta, SermonProjectionSlide } from '../../bridge/records/program'
import { escapeHtml } from '../program/scripture-html'
import { parseFrontMatter } from './manuscript'
import { renderBlockMarkdown, renderInlineMarkdown } from './markdown-html'
import { hidePreparation } from './preparation'
import { generateStableSlideId, makeTitlePage, repeatsTitle } from './projection-slides'
import { parseQuotation } from './quoted-reference'

export interface ManuscriptParseResult {
  readonly meta: SermonMeta
  readonly projectionSlides: readonly SermonProjectionSlide[]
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
  readonly projectionCount: number
}

const HEADING = /^(#{1,4})\s+(.+)$/
const QUOTATION = /^>\s?/
const BULLET = /^[-*]\s+/
/** A heading, a list, a rule, a table, a picture or code: none of them goes on with the line above. */
const NEW_BLOCK = /^\s{0,3}(?:#{1,6}\s|[-*+]\s|\d+[.)]\s|(?:[-*_]\s*){3,}$|\||!\[|```|~~~)/
/** Below a text it would make that a heading. */
const LINE = /^-{3,}\s*$/
/** The text goes on in a new line, as after Shift and Enter. */
const LINE_BREAK = /(?<!\\)(?:\\\\)*\\$/
const IMAGE = /^!\[([^\]]*)\]\(([^)]+)\)$/

/** What a sermon puts on the screens, read from its text alone. Prose stays with the preacher. */
export function parseManuscript(markdown: string): ManuscriptParseResult {
  const { pages, firstLine, ...manuscript } = scan(markdown)
  const made = pages.map((make) => make())
  return { ...manuscript, projectionSlides: hidePreparation(made, firstLine) }
}

/** Only the figures, for whoever asks at every pause in writing. */
export const measureManuscript = (markdown: string): ManuscriptStats => scan(markdown).stats

/** The pages are found, but their Markdown isn't rendered yet: that takes most of the time. */
function scan(markdown: string) {
  const { meta, bodyStartLine, body } = parseFrontMatter(markdown)
  const lines = body.split('\n')
  const pages: (() => SermonProjectionSlide)[] = []
  if (meta.title) {
    pages.push(() => ({ ...makeTitlePage(meta), sourceLineEnd: Math.max(bodyStartLine - 1, 0) }))
  }
  const outline: OutlineEntry[] = []
  let firstLine: number | undefined

  for (let index = 0; index < lines.length; ) {
    const line = bodyStartLine + index
    const text = lines[index]
    const heading = HEADING.exec(text)
    const image = IMAGE.exec(text)
    let length = 1
    if (heading) {
      const entry = { level: heading[1].length, text: heading[2].trim(), line }
      outline.push(entry)
      if (!repeatsTitle(entry.text, meta, pages.length)) pages.push(() => makeHeadingPage(entry))
    } else if (QUOTATION.test(text)) {
      const quotation = takeQuotation(lines, index)
      length = quotation.length
      pages.push(() => makeVersePage(quotation, line))
    } else if (BULLET.test(text)) {
      const points = takePoints(lines, index)
      length = points.flat().length
      pages.push(() => makePointsPage(points, line))
    } else if (image) {
      pages.push(() => makeImagePage(image[2], image[1], line))
    } else if (LINE.test(text) && !lines[index - 1]?.trim()) {
      firstLine ??= pages.length
    }
    index += length
  }
  return { meta, pages, firstLine, outline, stats: measure(markdown, body, pages.length) }
}

/** The lines from there on that begin alike, without their marks. */
function takeRun(lines: readonly string[], start: number, mark: RegExp): string[] {
  const end = lines.findIndex((line, index) => index > start && !mark.test(line))
  return lines.slice(start, end < 0 ? undefined : end).map((line) => line.replace(mark, ''))
}

/** Each with the lines that were begun anew in it. */
function takePoints(lines: readonly string[], start: number): string[][] {
  const points: string[][] = []
  for (const line of lines.slice(start)) {
    const point = points.at(-1)
    if (BULLET.test(line)) points.push([line.replace(BULLET, '').trim()])
    else if (point && LINE_BREAK.test(point.at(-1)!) && /^\s+\S/.test(line)) point.push(line.trim())
    else break
  }
  return points
}

/** Ends with a blank line, as in the writing window: whoever leaves out the ">" further down still quotes. */
function takeQuotation(lines: readonly string[], start: number): string[] {
  const quoted = takeRun(lines, start, QUOTATION)
  const next = start + quoted.length
  if (!quoted.at(-1)!.trim()) return quoted
  const end = lines.findIndex((line, index) => index >= next && (!line.trim() || NEW_BLOCK.test(line)))
  return [...quoted, ...lines.slice(next, end < 0 ? undefined : end)]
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
  const content = renderBlockMarkdown(quotation ? quotation.words : lines.join('\n'))
  return {
    id: generateStableSlideId('verse', line, withoutEmphasis(first).trim()),
    projectionType: 'verse',
    ...(quotation && { title: escapeHtml(quotation.reference), verseRef: quotation.verseRef }),
    ...((content || !quotation) && { content }),
    sourceLineStart: line,
    sourceLineEnd: line + lines.length - 1,
  }
}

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
