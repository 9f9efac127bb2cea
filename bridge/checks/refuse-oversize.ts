import type { DataPath } from './mend'

/** What there is too much of. */
type Part =
  | 'items'
  | 'outputs'
  | 'lyrics'
  | 'verses'
  | 'pages'
  | 'sermon-pages'
  | 'points'
  | 'widgets'
  | 'content'
  | 'text'
  | 'text-and-pictures'

/** Longer than anybody's service, and short enough that the window stays quick. */
const LONGEST: Readonly<Record<string, readonly [length: number, name: Part]>> = {
  program: [5000, 'items'],
  profiles: [50, 'outputs'],
  sections: [5000, 'lyrics'],
  passages: [1000, 'verses'],
  verses: [5000, 'verses'],
  pages: [5000, 'pages'],
  projectionSlides: [5000, 'sermon-pages'],
  items: [2000, 'points'],
  widgets: [500, 'widgets'],
  globalWidgets: [500, 'widgets'],
}
const ANYTHING_ELSE = [20_000, 'content'] as const
/** Of each kind the whole programme may hold more than one list could. */
const LISTS = 10

const MAX_LETTERS = 1_000_000
/** A drawing is typed in as its file has it. */
const MAX_LETTERS_OF_DRAWING = 10_000_000
/** Manuscripts may have their pictures inside, and so have the pages made from them. Photos take millions of letters. */
const MAX_LETTERS_WITH_PICTURES = 30_000_000
const PICTURE = /data:image\/[\w.+;=-]+;base64,[\w+/=]+/g
const MAX_LINES = 300_000
/** A reading is measured for every output before it is shown: a book of the Bible for some, a chapter for many. */
const MAX_MEASURED_VERSES = 8000

/** Lists and texts of a length that no service has freeze the editor first, and then the hall. */
export function refuseOversize(programme: unknown, refuse: (path: DataPath, what: Part) => never): void {
  if (typeof programme !== 'object' || programme === null) return
  const totals = new Map<string, number>()

  const look = (value: unknown, path: DataPath): void => {
    const name = String(path.at(-1))
    if (typeof value === 'string') {
      const longest = name === 'svgContent' ? MAX_LETTERS_OF_DRAWING : MAX_LETTERS
      const mayHavePictures = /^(manuscript|imagePath)$/.test(name)
      if (mayHavePictures && value.length > MAX_LETTERS_WITH_PICTURES) refuse(path, 'text-and-pictures')
      const letters = mayHavePictures && value.length > longest ? value.replace(PICTURE, '') : value
      if (letters.length > longest || countLines(value) > MAX_LINES) refuse(path, 'text')
      return
    }
    if (typeof value !== 'object' || value === null) return
    // Before anything in it is looked at: that alone could take minutes.
    const { length } = Array.isArray(value) ? value : Object.keys(value)
    const isKnown = Object.hasOwn(LONGEST, name)
    const [longest, what] = isKnown ? LONGEST[name] : ANYTHING_ELSE
    const total = (totals.get(name) ?? 0) + length
    totals.set(name, total)
    if (length > longest || (isKnown && total > LISTS * longest)) refuse(path, what)
    for (const [key, entry] of Object.entries(value))
      look(entry, [...path, Array.isArray(value) ? Number(key) : key])
  }
  look(programme, [])

  const { program, profiles } = programme as { readonly program?: unknown; readonly profiles?: unknown }
  const outputs = 1 + listOf(profiles).length
  for (const [index, item] of listOf(program).entries()) {
    const verses = listOf(item?.passages).reduce(
      (sum: number, passage) => sum + listOf(passage?.verses).length,
      0,
    )
    if (verses * outputs > MAX_MEASURED_VERSES) refuse(['program', index], 'verses')
  }
}

// biome-ignore lint/suspicious/noExplicitAny: nobody has looked at the data yet
const listOf = (value: unknown): readonly any[] => (Array.isArray(value) ? value : [])

function countLines(text: string): number {
  let lines = 0
  if (text.length < MAX_LINES) return lines
  for (let at = text.indexOf('\n'); at >= 0; at = text.indexOf('\n', at + 1)) lines += 1
  return lines
}
