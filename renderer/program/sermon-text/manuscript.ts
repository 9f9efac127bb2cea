import type { SermonMeta } from '../../../bridge/records/program'

/** A manuscript is Markdown below an optional header: lines of "key: value" between two lines of "---". */
interface FrontMatter {
  readonly meta: SermonMeta
  /** where the body begins, counted from 0 over the lines of the whole text */
  readonly bodyStartLine: number
  readonly body: string
}

/** What a new sermon can begin with. */
export interface SermonTemplate {
  readonly id: string
  readonly name: string
  readonly description: string
  readonly icon: string
  /** a key of the catalogue of ways to preach; absent on the blank template */
  readonly preachingType?: string
  readonly tags?: readonly [string, string]
  readonly recommended?: boolean
  readonly meta: Omit<SermonMeta, 'title'>
  /** Markdown without a header */
  readonly body: string
}

const KEYS = ['title', 'author', 'date', 'scripture', 'preachingType'] as const satisfies (keyof SermonMeta)[]

/** The programme's items hold these; how a sermon is preached stands in its text alone. */
const SHARED_KEYS = KEYS.filter((key) => key !== 'preachingType')

/** What people call them who write a header themselves. */
const OTHER_NAMES: Readonly<Record<string, (typeof KEYS)[number]>> = {
  标题: 'title',
  標題: 'title',
  讲员: 'author',
  講員: 'author',
  日期: 'date',
}

const isDelimiter = (line: string) => line.trim() === '---'

/** Note programs have keys of their own, in any language. A sentence is none. */
const KEY_LINE = /^\s*(?!- )[^\s:：,，;；.。!！?？>*][^:：,，;；。!！?？]{0,39}[:：]/
/** Ours, and those that such programs write by themselves. What else stands there may be meant for the congregation. */
const TELLING_KEY = new RegExp(
  `^\\s*(?:${KEYS.join('|')}|${Object.keys(OTHER_NAMES).join('|')}|tags?|alias(?:es)?|cssclass(?:es)?|created|updated|modified|标签|標籤|别名|別名)\\s*[:：]`,
  'i',
)
const COMMENT = /^\s*#/
/** Lists and longer texts go on below their key. */
const BELOW_KEY = /^(?:\s+\S|- )/
const OPEN_KEY = /:\s*$/

/** A text may begin with a line drawn across it, too, and have another one later: what stands between them is no header. */
function isHeader(lines: readonly string[]): boolean {
  const filled = lines.filter((line) => line.trim())
  const said = filled.filter((line) => !COMMENT.test(line))
  const isBelowKey = (line: string, above: string | undefined) =>
    above !== undefined &&
    BELOW_KEY.test(line) &&
    (!line.startsWith('-') || OPEN_KEY.test(above) || BELOW_KEY.test(above))
  const isRead = (line: string, index: number) => KEY_LINE.test(line) || isBelowKey(line, said[index - 1])
  return filled.length === 0 || (said.every(isRead) && said.some((line) => TELLING_KEY.test(line)))
}

/** For the programme: the header's fields, and where the body begins. */
export function parseFrontMatter(text: string): FrontMatter {
  return readHeader(text, SHARED_KEYS)
}

/** For the writing window: all that the header says, and the body as the preacher goes on writing it. */
export function splitMarkdown(text: string): { readonly meta: SermonMeta; readonly body: string } {
  const { meta, bodyStartLine, body } = readHeader(text, KEYS)
  if (bodyStartLine === 0) return { meta, body }
  const otherLines = findOtherLines(inOurWords(text.split('\n').slice(1, bodyStartLine - 1)))
  return { meta: { ...meta, ...(otherLines && { otherLines }) }, body: body.replace(/^\n+/, '') }
}

const OWN_LINE = new RegExp(`^(?:${KEYS.join('|')})\\s*:(.*)$`)

/** "标题: 光" says the title where no key of ours does. */
function inOurWords(lines: readonly string[]): readonly string[] {
  const said = new Set(lines.map((line) => /^(\w+)\s*:\s*\S/.exec(line)?.[1]))
  return lines.map((line) => {
    const [, name = '', value] = /^([^\s:：]+)\s*[:：]\s*(\S.*)$/.exec(line) ?? []
    const key = Object.hasOwn(OTHER_NAMES, name) ? OTHER_NAMES[name] : undefined
    if (!key || said.has(key)) return line
    said.add(key)
    return `${key}: ${value}`
  })
}

/** What others have written into a header. A key of ours without a value says nothing, unless it has one below it. */
const findOtherLines = (lines: readonly string[]): string =>
  lines
    .filter((line, index) => {
      const value = OWN_LINE.exec(line)?.[1]
      return value === undefined || (!value.trim() && BELOW_KEY.test(lines[index + 1] ?? ''))
    })
    .join('\n')

function readHeader(text: string, keys: readonly string[]): FrontMatter {
  const lines = text.split('\n')
  const end = isDelimiter(lines[0]) ? lines.findIndex((line, index) => index > 0 && isDelimiter(line)) : -1
  if (end < 0 || !isHeader(lines.slice(1, end))) return { meta: { title: '' }, bodyStartLine: 0, body: text }

  const fields = inOurWords(lines.slice(1, end)).flatMap((line) => {
    const [, key, value] = /^(\w+)\s*:\s*(.+)$/s.exec(line) ?? []
    return keys.includes(key) ? [[key, value.trim()]] : []
  })
  return {
    meta: { title: '', ...Object.fromEntries(fields) },
    bodyStartLine: end + 1,
    body: lines.slice(end + 1).join('\n'),
  }
}

/** Header and body as one text. Empty fields are left out. */
export function combineMarkdown(meta: SermonMeta, body: string): string {
  const fields = KEYS.flatMap((key) => (meta[key] ? [`${key}: ${meta[key]}`] : []))
  // Foreign lines alone could be the beginning of a text.
  const others = meta.otherLines ? [...(fields.length > 0 ? [] : ['title:']), meta.otherLines] : []
  return `${['---', ...fields, ...others, '---'].join('\n')}\n\n${body}`
}

/** "# 引言 {#引言}": word processors name the heading for their table of contents. */
const HEADING_NAME = / \{#[^{}\s]+\} *$(?<=^#.*)/gm

/** The text of a file from any computer, as the readers of a manuscript expect it. */
export function normaliseManuscript(fileContent: string): string {
  const text = fileContent.replace(/^\uFEFF/, '').replace(/\r\n?/g, '\n')
  return placePictures(text.replace(HEADING_NAME, ''))
}

/** "[image1]: <data:image/png;base64,…>" on a line of its own */
const ADDRESS_LINE = /^ {0,3}\[([^\]^\n]+)\]:[ \t]*(?:<([^<>\n]+)>|(\S+))[ \t]*$/gm
/** "![灯][image1]", "![image1][]" and "![image1]" */
const NAMED_PICTURE = /!\[([^\]\n]{0,300})\](?:\[([^\]\n]{0,300})\])?(?!\()/g

/** A picture that is repeated without end would take all memory. */
const MOST_LETTERS = 30_000_000

/** Some word processors name their pictures in the text and put the pictures themselves, millions of letters, at its end. */
function placePictures(text: string): string {
  if (!text.includes(']:')) return text
  const nameOf = (name: string) => name.trim().toLowerCase()
  const addresses = new Map(
    [...text.matchAll(ADDRESS_LINE)].map(([, name, inBrackets, bare]) => [
      nameOf(name),
      (inBrackets ?? bare).replace(/[\s()<>]/g, (sign) => `%${sign.charCodeAt(0).toString(16)}`),
    ]),
  )
  const placed = new Set<string>()
  let room = MOST_LETTERS
  const withPictures = text.replace(NAMED_PICTURE, (picture, words: string, given?: string) => {
    const name = nameOf(given || words)
    const address = addresses.get(name)
    if (!address || address.length > room) return picture
    room -= address.length
    placed.add(name)
    return `![${given ? words : ''}](${address})`
  })
  if (placed.size === 0) return text
  return withPictures
    .replace(ADDRESS_LINE, (line, name: string) => (placed.has(nameOf(name)) ? '' : line))
    .trimEnd()
}
