import type { ProgramDocument } from '../../bridge/records'
import { makeLargePicture } from '../../main/resources/large-picture.fixture'
import { DEFAULT_STYLE } from '../../renderer/program/style'
import type { Dice } from './dice'

type Json = Record<string, unknown> | unknown[]

const svg = (...parts: readonly string[]) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 800 800">${parts.join('')}</svg>`
const addressOf = (drawing: string) => `data:image/svg+xml,${encodeURIComponent(drawing)}`
const SHAPE = '<rect width="700" height="700" fill="red"/>'

/** Each pattern is filled with the one before, ten times. */
export function patternsInPatterns(): string {
  const patterns = Array.from({ length: 9 }, (_, level) => {
    const parts = `<rect width="9" height="9" fill="url(#p${level})"/>`.repeat(10)
    return `<pattern id="p${level + 1}" width="9" height="9">${parts}</pattern>`
  })
  return svg(...patterns, '<rect width="9" height="9" fill="url(#p9)"/>')
}

/** Texts that are short for what they ask, or that somebody may read letter by letter, and again from each. */
const ODD_TEXTS: readonly ((length: number) => string)[] = [
  ...[
    '光',
    'x',
    '神就是光。',
    'holy ',
    ' ',
    '\n',
    '，',
    '1-',
    '光\n',
    '<b>',
    '</p>',
    '<',
    '&amp;',
    '*',
    '`',
  ].map((piece) => (length: number) => piece.repeat(Math.ceil(length / piece.length))),
  ...[
    '- 光\n\n',
    '> 光\n\n',
    '# 光\n',
    '1. 光\n',
    '| 光 |\n',
    '![](x.png)\n\n',
    '---\n\n',
    '> 约 3:16\n\n',
  ].map((piece) => (length: number) => piece.repeat(Math.ceil(length / piece.length))),
  (length) => `John ${'1'.repeat(length)}`,
  (length) => `---\nscripture: John ${'1'.repeat(length)}\n---\n\n光`,
  (length) => Array.from({ length: length / 9 }, (_, index) => `Font ${index}`).join(),
  (length) => Array.from({ length: length / 30 }, (_, index) => `red, ${index}px 9px 300px blue`).join(),
  () => patternsInPatterns(),
  () => svg(`<image width="800" height="800" href="${addressOf(patternsInPatterns())}"/>`),
  () => {
    const photo = makeLargePicture(20_000, 20_000).toString('base64')
    return svg(`<image width="800" height="800" href="data:image/png;base64,${photo}"/>`)
  },
  () =>
    svg(
      '<filter id="f"><feTurbulence baseFrequency="0.9" numOctaves="9"/><feGaussianBlur stdDeviation="40"/></filter>',
      SHAPE.replace('/>', ' filter="url(#f)"/>').repeat(300),
    ),
  () => svg(`<g style="filter: ${'drop-shadow(1px 1px 9px red) '.repeat(30)}">${SHAPE}</g>`),
  () => svg('<g opacity="0.99">'.repeat(500), SHAPE, '</g>'.repeat(500)),
]
const LENGTHS = [30, 4900, 29_000, 190_000, 990_000]
const COUNTS = [1, 1, 50, 400, 2500]
/** A file of more can't be opened anyway. */
const MOST_LETTERS = 15_000_000

/** With a look, a widget of each kind and a text over each film, so that each field of a text stands somewhere. */
function withEverything({ program, ...document }: ProgramDocument): Json {
  const style = { ...DEFAULT_STYLE, background: { type: 'color', color: '#204060', overlayColor: '#000000' } }
  const widget = { position: 'center', color: '#ffffff' }
  const widgets = [
    { ...widget, id: 'drawing', type: 'svg-animation', width: 800, height: 800, svgContent: svg(SHAPE) },
    { ...widget, id: 'line', type: 'marquee', text: '平安' },
    { ...widget, id: 'date', type: 'date', dateFormat: 'YYYY' },
  ]
  return structuredClone({
    ...document,
    globalWidgets: widgets,
    program: program.map((item) => ({ style, mood: '平安', ...item })),
  }) as unknown as Json
}

interface Place {
  readonly holder: Record<string, unknown>
  readonly key: string
  /** the lists that it stands in, the nearest one last, and where */
  readonly lists: readonly { readonly list: unknown[]; readonly index: number }[]
}

/** Every text of a programme, but for what tells its records apart. */
function* findTexts(holder: Json, lists: Place['lists'] = []): Generator<Place> {
  for (const [key, value] of Object.entries(holder)) {
    const around = Array.isArray(holder) ? [...lists, { list: holder, index: Number(key) }] : lists
    if (typeof value === 'object' && value !== null) yield* findTexts(value as Json, around)
    else if (typeof value === 'string' && !['id', 'type', 'projectionType'].includes(key)) {
      yield { holder: holder as Record<string, unknown>, key, lists: around }
    }
  }
}

/** A programme in which any field has a value that nobody expects there, any number of times. */
export function combine(document: ProgramDocument, dice: Dice): object {
  const combined = withEverything(document)
  const { holder, key, lists } = dice.pick([...findTexts(combined)])
  const text = dice.pick(ODD_TEXTS)(dice.pick(LENGTHS))
  holder[key] = text
  const around = lists.length > 0 ? dice.pick(lists) : undefined
  if (around) {
    const entry = around.list[around.index]
    const most = Math.max(1, Math.floor(MOST_LETTERS / JSON.stringify(entry).length))
    const count = Math.min(dice.pick(COUNTS), most)
    const copies = Array.from({ length: count - 1 }, (_, index) =>
      typeof entry === 'object' ? { ...entry, id: `copy ${index}` } : entry,
    )
    around.list.splice(around.index, 0, ...copies)
  }
  return combined
}
