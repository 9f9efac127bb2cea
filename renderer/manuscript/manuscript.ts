import type { SermonMeta } from '../../bridge/records/program'

/** A manuscript is Markdown below an optional header: lines of "key: value" between two lines of "---". */
export interface FrontMatter {
  readonly meta: SermonMeta
  /** where the body begins, counted from 0 over the lines of the whole text */
  readonly bodyStartLine: number
  readonly body: string
}

const KEYS: readonly string[] = ['title', 'author', 'date', 'scripture'] satisfies (keyof SermonMeta)[]

const isDelimiter = (line: string) => line.trim() === '---'

export function parseFrontMatter(text: string): FrontMatter {
  const lines = text.split('\n')
  const end = isDelimiter(lines[0]) ? lines.findIndex((line, index) => index > 0 && isDelimiter(line)) : -1
  if (end < 0) return { meta: { title: '' }, bodyStartLine: 0, body: text }

  const fields = lines.slice(1, end).flatMap((line) => {
    const [, key, value] = /^(\w+)\s*:\s*(.+)$/.exec(line) ?? []
    return KEYS.includes(key) ? [[key, value.trim()]] : []
  })
  return {
    meta: { title: '', ...Object.fromEntries(fields) },
    bodyStartLine: end + 1,
    body: lines.slice(end + 1).join('\n'),
  }
}

/** The text of a file from any computer, as the readers of a manuscript expect it. */
export function normaliseManuscript(fileContent: string): string {
  return fileContent.replace(/^\uFEFF/, '').replace(/\r\n?/g, '\n')
}
