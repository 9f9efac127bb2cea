import {
  ANY_OTHER_LIST,
  ATTRIBUTES,
  kindOfText,
  LETTERS,
  LETTERS_IN_LINE,
  LETTERS_ON_SCREEN,
  LISTS,
  type Part,
  SUMS,
  type TextKind,
} from './limits'
import type { DataPath } from './mend'

/** Manuscripts may have their pictures inside, and so have the pages made from them. Photos take millions of letters. */
export const MAX_LETTERS_WITH_PICTURES = 30_000_000
export const PICTURE = /data:image\/[\w.+;=-]+;base64,[\w+/=]+/g
const MAX_LINES = 300_000

/** Lists and texts of a length that no service has freeze the editor first, and then the hall. */
export function refuseOversize(programme: unknown, refuse: (path: DataPath, what: Part) => never): void {
  if (typeof programme !== 'object' || programme === null) return
  const entries = new Map<string, number>()
  let letters = 0
  // Counted apart: the fullest service may lie in the deepest folders.
  let lettersOfAddresses = 0

  const look = (value: unknown, path: DataPath): void => {
    const name = String(path.findLast((step) => typeof step === 'string') ?? '')
    if (typeof value === 'string') {
      const kind = kindOfText(name)
      if (isOversizeText(value, kind)) {
        refuse(path, value.length > MAX_LETTERS_WITH_PICTURES ? 'text-and-pictures' : 'text')
      }
      // Hundreds of small pictures may stand in the place of addresses, each shorter than a page.
      if (kind === 'address') lettersOfAddresses += value.replace(PICTURE, '').length
      else if (kind !== 'drawing') letters += countWords(value)
      if (Math.max(letters, lettersOfAddresses) > SUMS.letters) refuse(['program'], 'text')
      return
    }
    if (typeof value !== 'object' || value === null) return
    // Before anything in it is looked at: that alone could take minutes.
    const list = String(path.at(-1))
    const { length } = Array.isArray(value) ? value : Object.keys(value)
    const { most, inAll = Infinity, name: what } = Object.hasOwn(LISTS, list) ? LISTS[list] : ANY_OTHER_LIST
    const total = (entries.get(list) ?? 0) + length
    entries.set(list, total)
    if (length > most || total > inAll) refuse(path, what)
    if (/^(globalW|w)idgets$/.test(list)) {
      const sum = listOf(value).reduce((sum: number, widget) => sum + lettersOf(widget), 0)
      if (sum > SUMS.widgetLetters) refuse(path, 'text')
    }
    if (list === 'items' && !isReadable(listOf(value), SUMS.pointLetters)) refuse(path, 'points')
    for (const [key, entry] of Object.entries(value))
      look(entry, [...path, Array.isArray(value) ? Number(key) : key])
  }
  look(programme, [])

  const { program, profiles } = programme as { readonly program?: unknown; readonly profiles?: unknown }
  const outputs = 1 + listOf(profiles).length
  for (const [index, item] of listOf(program).entries()) {
    const verses = listOf(item?.passages).flatMap(shownVerses)
    if (verses.length * outputs > SUMS.measuredVerses) refuse(['program', index], 'verses')
    if (!isReadable(verses, SUMS.measuredLetters / outputs)) refuse(['program', index], 'verses')
    const sections = listOf(item?.sections).map((section) => section?.content ?? section)
    if (!isReadable(sections, SUMS.songLetters)) refuse(['program', index], 'lyrics')
    const pages = listOf(item?.projectionSlides).flatMap((page) =>
      [page?.title, page?.content, page?.items].flat(),
    )
    if (sumOf(pages) > SUMS.sermonLetters) refuse(['program', index], 'sermon-pages')
  }
}

/** The verses as they were printed, or the lines that were typed in their place. */
function shownVerses(passage: { readonly verses?: unknown; readonly editedContent?: unknown }): unknown[] {
  const { verses, editedContent } = passage ?? {}
  if (typeof editedContent === 'string') return editedContent.split('\n')
  return listOf(verses).map((verse) => verse?.Scripture ?? '')
}

const isReadable = (texts: readonly unknown[], mostInAll: number) =>
  texts.every((text) => typeof text !== 'string' || text.length <= LETTERS_ON_SCREEN) &&
  sumOf(texts) <= mostInAll

const sumOf = (texts: readonly unknown[]) =>
  texts.reduce((sum: number, text) => sum + (typeof text === 'string' ? countWords(text) : 0), 0)

/** Letters without the pictures among them. Short texts have none. */
const countWords = (text: string) =>
  (text.length > LETTERS_ON_SCREEN ? text.replace(PICTURE, '') : text).length

/** Whether a text of this kind is longer than anybody's, as a whole or in a part. Pictures inside don't count. */
export function isOversizeText(text: string, kind: TextKind): boolean {
  if (countLines(text) > MAX_LINES || text.length > MAX_LETTERS_WITH_PICTURES) return true
  if (kind === 'drawing' && hasCrowdedElement(text)) return true
  if (text.length <= Math.min(LETTERS[kind], LETTERS_IN_LINE)) return false
  const words = text.replace(PICTURE, '')
  const hasEndlessLine = () => words.split('\n').some((line) => line.length > LETTERS_IN_LINE)
  return words.length > LETTERS[kind] || (kind === 'manuscript' && hasEndlessLine())
}

/** Each attribute has a name and a value. */
const MOST_PIECES = 2 * ATTRIBUTES
/** An element with its attributes, whose values may hold any sign. */
const ELEMENT = new RegExp(`<[a-z](?:[^"'<>]+|"[^"]*"|'[^']*'){0,${MOST_PIECES}}`, 'gi')

/** Browsers read them one by one, and so does whoever tidies a drawing up. */
function hasCrowdedElement(drawing: string): boolean {
  for (const [element] of drawing.matchAll(ELEMENT)) {
    if (element.length > MOST_PIECES && element.split(/"[^"]*"|'[^']*'|\s+/).length > MOST_PIECES) return true
  }
  return false
}

const lettersOf = (widget: unknown) =>
  Object.entries(widget ?? {}).reduce(
    (sum, [field, value]) =>
      typeof value === 'string' && kindOfText(field) !== 'drawing' ? sum + value.length : sum,
    0,
  )

// biome-ignore lint/suspicious/noExplicitAny: nobody has looked at the data yet
const listOf = (value: unknown): readonly any[] => (Array.isArray(value) ? value : [])

function countLines(text: string): number {
  let lines = 0
  if (text.length < MAX_LINES) return lines
  for (let at = text.indexOf('\n'); at >= 0; at = text.indexOf('\n', at + 1)) lines += 1
  return lines
}
