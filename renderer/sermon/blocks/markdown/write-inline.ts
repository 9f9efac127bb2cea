import type { Node } from '@tiptap/pm/model'
import { WRITTEN_SEPARATOR } from './separator'

const EMPHASIS = { bold: '**', italic: '*' } as const
type Emphasis = keyof typeof EMPHASIS

/** A stretch of one look. */
interface Run {
  /** "\n" for a forced line break */
  readonly text: string
  readonly look: readonly Emphasis[]
  /** already in Markdown: code and pictures */
  readonly isWritten: boolean
}

/** The text of a block, whose forced line breaks go on in lines of their own. */
export function writeInline(block: Node): string {
  return writeLines(block).map(protectLineStart).join('\\\n')
}

/** The same for headings and cells: they have one line only, and its start can't be taken for another block's. */
export function writeLine(block: Node): string {
  return writeLines(block).map(protectIndent).join(' ')
}

const writeLines = (block: Node) =>
  writeRuns(smoothBlanks(readRuns(block)))
    .trimEnd()
    .split('\n')

function readRuns(block: Node): Run[] {
  const runs: Run[] = []
  for (const node of block.children) {
    const names = node.marks.map(({ type }) => type.name)
    const look = (['bold', 'italic'] as const).filter((name) => names.includes(name))
    const add = (text: string, isWritten: boolean) => {
      const last = runs.at(-1)
      if (last && !last.isWritten && !isWritten && isSame(last.look, look)) {
        runs[runs.length - 1] = { ...last, text: last.text + text }
      } else runs.push({ text, look, isWritten })
    }
    if (node.isText && names.includes('code')) {
      // Code can't run over a line break.
      for (const [index, line] of (node.text ?? '').split('\n').entries()) {
        if (index > 0) add('\n', false)
        if (line) add(writeCode(line), true)
      }
    } else if (node.isText) add(node.text ?? '', false)
    else if (node.type.name === 'hardBreak') add('\n', false)
    else if (node.type.name === 'image') add(writeImage(node), true)
  }
  return runs
}

const isSame = (a: readonly Emphasis[], b: readonly Emphasis[]) => a.join() === b.join()
const common = (a: readonly Emphasis[], b: readonly Emphasis[] = []) => a.filter((name) => b.includes(name))

/** Blanks alone have no look of their own, only one that goes on over them. */
function smoothBlanks(runs: readonly Run[]): Run[] {
  return runs.map((run, index) => {
    if (run.isWritten || run.text.trim()) return run
    return { ...run, look: common(common(run.look, runs[index - 1]?.look), runs[index + 1]?.look) }
  })
}

function writeRuns(runs: readonly Run[]): string {
  const written: string[] = []
  let result = ''
  const open: Emphasis[] = []
  runs.forEach((run, index) => {
    const kept = open.findIndex((name) => !run.look.includes(name))
    const closing = kept < 0 ? [] : open.splice(kept).reverse()
    const opening = run.look
      .filter((name) => !open.includes(name))
      // What lasts longest is opened first.
      .sort((a, b) => lastsFor(runs, index, b) - lastsFor(runs, index, a))
    const endTogether = new Set(opening.map((name) => lastsFor(runs, index, name))).size < 2
    const text = run.isWritten ? run.text : escapeText(run.text)
    result = switchEmphasis(result, closing, opening, text, endTogether)
    open.push(...opening)
    // What follows looks at the last letter and the blanks behind it. With all the rest it would take longer each time.
    const end = Math.max(0, result.trimEnd().length - 2)
    written.push(result.slice(0, end))
    result = result.slice(end)
  })
  return written.join('') + switchEmphasis(result, open.reverse(), [], '')
}

function lastsFor(runs: readonly Run[], start: number, name: Emphasis): number {
  let end = start + 1
  while (runs[end]?.look.includes(name)) end++
  return end - start
}

const PUNCTUATION = /[\p{P}\p{S}]/u
/** Letters beside which punctuation keeps emphasis from being seen. Chinese ones do no harm. */
const LETTER = /[^\s\p{P}\p{S}\p{sc=Han}\u3000-\u30ff\uff00-\uffef]/u

const isHidden = (outside: string, inside: string) => LETTER.test(outside) && PUNCTUATION.test(inside)

/** Ends and begins emphasis between two texts. It neither begins nor ends with a blank: those are left between. */
function switchEmphasis(
  before: string,
  closing: readonly Emphasis[],
  opening: readonly Emphasis[],
  after: string,
  /** Three asterisks at once would be taken for the end of what only one of them has begun. */
  endTogether = true,
): string {
  if (closing.length === 0 && opening.length === 0) return before + after
  const marks = (names: readonly Emphasis[], between = '') =>
    names.map((name) => EMPHASIS[name]).join(between)
  const [text, tail] = closing.length > 0 ? cut(before, before.trimEnd().length) : [before, '']
  const [lead, next] = opening.length > 0 ? cut(after, after.length - after.trimStart().length) : ['', after]
  const isApart = tail + lead !== ''
  const inside = endTogether ? firstLetter(next) : WRITTEN_SEPARATOR[0]
  const needsSeparator =
    !isApart &&
    (opening.length === 0
      ? isHidden(firstLetter(next), lastLetter(text))
      : closing.length > 0 || isHidden(lastLetter(text), inside))
  const gap = needsSeparator ? WRITTEN_SEPARATOR : tail + lead
  return text + marks(closing) + gap + marks(opening, endTogether ? '' : WRITTEN_SEPARATOR) + next
}

const cut = (text: string, at: number) => [text.slice(0, at), text.slice(at)] as const
const firstLetter = (text: string) => [...text.slice(0, 2)][0] ?? ''
const lastLetter = (text: string) => [...text.slice(-2)].at(-1) ?? ''

/** Everything that would be read as more than text. */
function escapeText(text: string): string {
  return (
    text
      .replace(/[\\`*]/g, '\\$&')
      // A single one can be emphasis; runs are blanks to fill in.
      .replace(/(?<!_)_(?!_)/g, '\\_')
      .replace(/\](?=\()/g, ']\\')
      .replace(/<(?=[a-z/!?])/gi, '\\<')
      .replace(/&(?=#?\w+;)/g, '\\&')
  )
}

const BLOCK_START = /^(?:#{1,6}(?=\s|$)|>|[-+](?=\s|$)|[-=|:~][-=|:~\s]*$|~~~|\||---|(?:_\s*){3,}$)/
const NUMBER_START = /^(\d{1,9})([.)])(?=\s|$)/

const protectIndent = (line: string) => (/^[ \t]/.test(line) ? protectBlank(line) : line)

/** A line that begins like a heading, a list or a rule stays a line; blanks that lead it stay, too. */
const protectLineStart = (line: string) =>
  protectIndent(line.replace(BLOCK_START, '\\$&').replace(NUMBER_START, '$1\\$2'))

/** Readers skip a blank at the start, but not one written like this. */
export const protectBlank = (text: string) => text.replace(/^\s/, (blank) => `&#${blank.charCodeAt(0)};`)

function writeCode(text: string): string {
  const longest = Math.max(0, ...(text.match(/`+/g) ?? []).map(({ length }) => length))
  const fence = '`'.repeat(longest + 1)
  // One blank at each end belongs to the marks.
  const needsRoom = /^`|`$|^ .+ $/.test(text)
  return needsRoom ? `${fence} ${text} ${fence}` : fence + text + fence
}

const ADDRESS_BREAKERS = /[\s()<>\\]/g

function writeImage({ attrs }: Node): string {
  const { src, alt, title } = attrs
  const address = (src ?? '').replace(ADDRESS_BREAKERS, encodeCharacter)
  const words = title ? ` "${title.replace(/["\\]/g, '\\$&')}"` : ''
  return `![${(alt ?? '').replace(/[[\]\\*_`&<]/g, '\\$&')}](${address}${words})`
}

const encodeCharacter = (character: string) =>
  `%${character.charCodeAt(0).toString(16).toUpperCase().padStart(2, '0')}`
