import type { SermonMeta } from '../../bridge/records/program'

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

const isDelimiter = (line: string) => line.trim() === '---'

/** For the programme: the header's fields, and where the body begins. */
export function parseFrontMatter(text: string): FrontMatter {
  return readHeader(text, SHARED_KEYS)
}

/** For the writing window: every field, and the body as the preacher goes on writing it. */
export function splitMarkdown(text: string): { readonly meta: SermonMeta; readonly body: string } {
  const { meta, bodyStartLine, body } = readHeader(text, KEYS)
  return { meta, body: bodyStartLine > 0 ? body.replace(/^\n+/, '') : body }
}

function readHeader(text: string, keys: readonly string[]): FrontMatter {
  const lines = text.split('\n')
  const end = isDelimiter(lines[0]) ? lines.findIndex((line, index) => index > 0 && isDelimiter(line)) : -1
  if (end < 0) return { meta: { title: '' }, bodyStartLine: 0, body: text }

  const fields = lines.slice(1, end).flatMap((line) => {
    const [, key, value] = /^(\w+)\s*:\s*(.+)$/.exec(line) ?? []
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
  return `${['---', ...fields, '---'].join('\n')}\n\n${body}`
}

/** A template as a manuscript. A field of `overrides` replaces the template's own, also by nothing. */
export function templateToMarkdown(template: SermonTemplate, overrides: Partial<SermonMeta> = {}): string {
  const meta = { ...template.meta, ...overrides }
  return combineMarkdown({ ...meta, title: meta.title || '讲章标题' }, template.body)
}

/** The text of a file from any computer, as the readers of a manuscript expect it. */
export function normaliseManuscript(fileContent: string): string {
  return fileContent.replace(/^\uFEFF/, '').replace(/\r\n?/g, '\n')
}
