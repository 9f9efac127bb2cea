export const languages = ['zh', 'zh-Hant', 'en'] as const
export type Language = (typeof languages)[number]

/** A song as its text file tells it. */
export interface SongText {
  readonly title: string
  /** the title in another language */
  readonly otherTitle: string | null
  /** names under which others know it, from other books or by its first words */
  readonly knownAs: readonly string[]
  readonly author: string
  readonly composer: string | null
  readonly translator: string | null
  /** the book in which the words first stood */
  readonly source: string
  readonly number: string | null
  readonly year: number
  readonly language: Language
  readonly themes: readonly string[]
  readonly occasions: readonly string[]
  readonly keywords: readonly string[]
  /** one sentence on what the song says */
  readonly summary: string
  /** every section once; an empty line parts two pages */
  readonly lyrics: string
  /** with repeated sections written out, where there are any */
  readonly lyricsAsSung: string | null
}

/** Says everything that is wrong with a file at once, each point with its line. */
export class SongFileError extends Error {
  constructor(readonly problems: readonly string[]) {
    super(problems.join('\n'))
  }
}

const REQUIRED = ['title', 'author', 'source', 'year', 'language', 'themes', 'summary'] as const
const OPTIONAL = [
  'other title',
  'known as',
  'composer',
  'translator',
  'number',
  'occasions',
  'keywords',
] as const
type Field = (typeof REQUIRED)[number] | (typeof OPTIONAL)[number]
const FIELDS: readonly string[] = [...REQUIRED, ...OPTIONAL]

/** What a congregation reads at a glance; a longer section goes on on another page. */
const LINES_PER_PAGE = 6
/** In half-width letters: a Chinese character counts as two. */
const LINE_WIDTH = 64

interface Section {
  readonly name: string
  readonly line: number
  readonly pages: string[][]
}

/**
 * Reads a song: lines such as "title: …" first, then its sections in the order in which they are sung, each under
 * its name in brackets. A name that comes again without words repeats the section. Lines that begin with "#" are for
 * the reader.
 */
export function readSongFile(text: string): SongText {
  const problems: string[] = []
  const fields = new Map<Field, string>()
  const sections: Section[] = []

  for (const [index, raw] of text.split(/\r?\n/).entries()) {
    const line = raw.trim()
    const number = index + 1
    if (line.startsWith('#')) continue
    const heading = /^\[(.*)\]$/.exec(line)
    if (heading) sections.push({ name: heading[1].trim(), line: number, pages: [[]] })
    else if (sections.length === 0) readField(line, number, fields, problems)
    else addLine(sections.at(-1)!, line)
  }

  for (const name of REQUIRED) if (!fields.get(name)) problems.push(`"${name}: …" is missing`)
  const year = Number(fields.get('year'))
  if (fields.get('year') && !(Number.isInteger(year) && year >= 1 && year <= 9999))
    problems.push(`the year is no number: ${fields.get('year')}`)
  const language = fields.get('language') as Language
  if (language && !languages.includes(language))
    problems.push(`the language is none of ${languages.join(', ')}: ${language}`)

  const { once, asSung } = arrange(sections, problems)
  if (sections.length === 0) problems.push('there are no words: a section begins with its name in brackets')
  for (const section of once) checkWords(section, language, problems)
  if (problems.length > 0) throw new SongFileError(problems)

  const optional = (name: Field) => fields.get(name) || null
  return {
    title: fields.get('title')!,
    otherTitle: optional('other title'),
    knownAs: readList(fields.get('known as')),
    author: fields.get('author')!,
    composer: optional('composer'),
    translator: optional('translator'),
    source: fields.get('source')!,
    number: optional('number'),
    year,
    language,
    themes: readList(fields.get('themes')),
    occasions: readList(fields.get('occasions')),
    keywords: readList(fields.get('keywords')),
    summary: fields.get('summary')!,
    lyrics: writeLyrics(once),
    lyricsAsSung: asSung.length > once.length ? writeLyrics(asSung) : null,
  }
}

function readField(line: string, number: number, fields: Map<Field, string>, problems: string[]): void {
  if (!line) return
  const [, name, value] = /^([^:：]+)[:：](.*)$/.exec(line) ?? []
  const field = name?.trim().toLowerCase() as Field
  if (!field) problems.push(`line ${number} is neither "name: …" nor a section's name in brackets: ${line}`)
  else if (!FIELDS.includes(field))
    problems.push(`line ${number}: "${field}" is none of ${FIELDS.join(', ')}`)
  else if (fields.has(field)) problems.push(`line ${number}: "${field}" stands there twice`)
  else fields.set(field, value.trim())
}

function addLine({ pages }: Section, line: string): void {
  if (line) pages.at(-1)!.push(line)
  else if (pages.at(-1)!.length > 0) pages.push([])
}

/** The sections that bring words of their own, and the whole song with every repetition filled in. */
function arrange(sections: readonly Section[], problems: string[]) {
  const once: Section[] = []
  const asSung: Section[] = []
  for (const section of sections) {
    const earlier = once.find(({ name }) => name === section.name)
    const hasWords = section.pages[0].length > 0
    if (!section.name) problems.push(`line ${section.line}: the section has no name`)
    else if (hasWords && earlier)
      problems.push(`line ${section.line}: [${section.name}] has its words in line ${earlier.line} already`)
    else if (!hasWords && !earlier)
      problems.push(`line ${section.line}: [${section.name}] has no words, and none stand further up`)
    if (hasWords) once.push(section)
    const sung = hasWords ? section : earlier
    if (sung) asSung.push(sung)
  }
  return { once, asSung }
}

function checkWords({ name, line, pages }: Section, language: Language, problems: string[]): void {
  for (const page of pages) {
    if (page.length > LINES_PER_PAGE)
      problems.push(
        `line ${line}: [${name}] has a page of ${page.length} lines; part it with an empty line (at most ${LINES_PER_PAGE})`,
      )
    for (const words of page) {
      if (widthOf(words) > LINE_WIDTH)
        problems.push(`[${name}]: this line is too long for a screen: ${words}`)
      if (language !== 'en' && /[，。、；：！？,.;:!?]/.test(words))
        problems.push(`[${name}]: Chinese lines are sung without marks, a space parts the phrases: ${words}`)
    }
  }
}

const widthOf = (words: string) =>
  [...words].reduce((width, letter) => width + (letter > '\u2E80' ? 2 : 1), 0)

const writeLyrics = (sections: readonly Section[]) =>
  sections
    .flatMap(({ pages }) => pages.filter((page) => page.length > 0).map((page) => page.join('\n')))
    .join('\n\n')

const readList = (text = '') =>
  text
    .split(/[、,，;；]/)
    .map((entry) => entry.trim())
    .filter(Boolean)
