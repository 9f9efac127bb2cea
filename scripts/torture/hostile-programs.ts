/*
 * Writes a programme file that is broken, oversized or odd in a way that the dice choose, and
 * answers the name of that way for the report. The kind is drawn first. Two kinds change the bytes
 * of a good archive, while the others pack a manifest of their own, either as raw text or made
 * from a sound document. Spoiling works on a clone and the floods spread the document into new
 * objects, so the same document can serve for file after file.
 */
import { readFileSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { kindOfText, LETTERS, LISTS, type TextKind } from '../../bridge/checks/limits'
import type { ProgramDocument } from '../../bridge/records'
import { writePackage } from '../../tests/support/write-package'
import { combine, patternsInPatterns } from './combinations'
import type { Dice } from './dice'
import { damage } from './hostile-media'
import { stranger } from './stranger'

type Json = { [key: string]: unknown } | unknown[]

/** Lists that begin to hurt, and those that nobody's service has. */
const LENGTHS = [0, 1, 100, 1000, 4000, 20_000, 100_000]

/** One number wherever a style has one, as nobody can set it here. */
function styleOf(number: number): object {
  const glass = ['Blur', 'BorderRadius', 'MarginTop', 'MarginLeft'].map((name) => [`glass${name}`, number])
  return {
    background: { type: 'color', color: '#204060', glass: true, blur: number, ...Object.fromEntries(glass) },
    text: {
      ...{ fontSize: number, letterSpacing: number, lineHeight: number },
      textShadow: { enabled: true, color: '#000000', blur: number, offsetX: number, offsetY: number },
      textStroke: { enabled: true, color: '#000000', width: number },
    },
    layout: { paddingTop: number, paddingLeft: number },
    transition: { enabled: true, type: 'fade', duration: number },
  }
}

/** Everything of one kind at once: more than anybody has, or as much as just comes in. */
const FLOODS: readonly ((document: ProgramDocument, dice: Dice) => object)[] = [
  (document) => {
    const drawing = { type: 'svg-animation', width: 1e6, svgContent: patternsInPatterns() }
    return { ...document, globalWidgets: [drawing] }
  },
  (document) => {
    // A single tag with 9000 attributes, a0 to a8999, and then one whose name begins with a colon
    // and that has no value.
    const names = Array.from({ length: 9000 }, (_, index) => ` a${index}="1"`)
    const drawing = { type: 'svg-animation', width: 100, svgContent: `<svg${names.join('')} :x></svg>` }
    return { ...document, globalWidgets: [drawing] }
  },
  (document) => {
    // Ten sermons of 4900 pages make 49,000 pictures, and each manuscript names its 4900 once
    // more. A path that begins with two slashes means another host to a browser.
    const pages = Array.from({ length: 4900 }, (_, index) => ({
      ...{ id: `${index}`, projectionType: 'image', imagePath: `//stranger/${index}.png` },
    }))
    const sermon = { type: 'sermon', title: '光', projectionSlides: pages }
    const manuscript = pages.map(({ imagePath }) => `![](${imagePath})\n`).join('')
    const sermons = Array.from({ length: 10 }, (_, index) => ({ ...sermon, id: `s${index}`, manuscript }))
    return { ...document, program: [...document.program, ...sermons] }
  },
  (document, dice) => ({ ...document, defaultStyle: styleOf(dice.pick([-1000, 0, 1, 1000, 1e6, 1e300])) }),
  (document, dice) => ({
    ...document,
    profiles: document.profiles.map((profile) => ({
      ...profile,
      ...{ canvasWidth: dice.pick([1, 320, 1e5]), canvasHeight: dice.pick([1, 240, 1e5]) },
      styleOverrides: styleOf(1000),
    })),
  }),
  ...Object.entries(LETTERS)
    .filter(([kind]) => !['drawing', 'pasted'].includes(kind))
    .map(([kind, most]) => (document: ProgramDocument, dice: Dice) => {
      // The slice ends at the limit or one character past it, to try both sides. If most were
      // 1000, a one-letter word repeated 1000 times would stay at 1000 either way; repeated 2000
      // times, it is cut to 1000 or 1001.
      const words = dice
        .pick(['x', '光', '神就是光。', '1, '])
        .repeat(dice.pick([most, 2 * most]))
        .slice(0, most + dice.below(2))
      return floodTexts(document, kind as TextKind, words)
    }),
  (document, dice) => {
    const song = { id: 'song', type: 'lyrics', title: '光', currentSection: 0 }
    // below(2) adds 0 or 1, so the list is exactly as long as the limit or one section longer.
    const { most } = LISTS.sections
    const sections = Array(most + dice.below(2)).fill('神就是光\n在他毫无黑暗')
    return { ...document, program: [...document.program, { ...song, sections }] }
  },
  (document, dice) => {
    const widget = {
      type: 'marquee',
      text: '光'.repeat(dice.pick([10, 1000, 5000])),
      speed: dice.pick([0, 1e9]),
    }
    // One object fills all the places, but JSON.stringify writes it out each time: 500 widgets of
    // 5000 letters come to 2.5 million letters.
    return { ...document, globalWidgets: Array(dice.pick([5, 40, 500])).fill(widget) }
  },
]

/** The words in one field of that kind in each item. */
function floodTexts(document: ProgramDocument, kind: TextKind, words: string): object {
  const program = document.program.map((item) => {
    // Only the first field that fits is flooded. The id and the type are left alone, so that the
    // item keeps its identity and its kind.
    const field = Object.entries(item).find(
      ([name, value]) =>
        typeof value === 'string' && !['id', 'type'].includes(name) && kindOfText(name) === kind,
    )
    return field ? { ...item, [field[0]]: words } : item
  })
  return { ...document, program }
}

/** Numbers that mean another place, or none, where an archive says where its parts are. */
const PLACES = [0n, 1n, 2n ** 32n - 1n, 2n ** 32n, 2n ** 53n, 2n ** 63n, 2n ** 64n - 5n, 2n ** 64n - 1n]

/** What no record expects in any place. */
const WRONG_VALUES: readonly (() => unknown)[] = [
  () => null,
  () => 0,
  () => -1,
  () => 1e300,
  () => 'Infinity',
  () => true,
  () => '',
  () => [],
  () => {},
  () => ({}),
  () => ({ text: 'x' }),
  () => [null],
  () => [[], {}],
  () => 'x'.repeat(100_000),
  () => '光'.repeat(20_000),
  () => '<b>'.repeat(20_000),
  () => '<'.repeat(50_000),
  () => '<img src=x onerror="document.body.remove()"><style>*{display:none}</style>',
  () => '</p></div></body><script>document.body.remove()</script>',
  () => '../../../../../../../etc/passwd',
  () => 'assets/../../../../x',
  () => '\\\\stranger\\share\\x.png',
  () => '/dev/zero',
  () => stranger.address('plain.png'),
  () => stranger.address('tab.png').replace('t', 't\t'),
  () => `\u0001 ${stranger.address('sign.png')}`,
  () => `url(${stranger.address('colour.png')})`,
  () =>
    `<img src="${stranger.address('markup.png')}"><p style="background: url(${stranger.address('style.png')})">`,
  () => `![](${stranger.address('manuscript.png')})`,
  () => '__proto__',
  () => 'constructor',
  () => '\u0000\ud800\u202e',
  () => '\n'.repeat(5000),
  () => 'YYYY年M月D日 dddd'.repeat(50_000),
]

/** Every place of a record that holds something, by the way to it. */
function* places(holder: Json, path: readonly string[] = []): Generator<{ holder: Json; key: string }> {
  // Lists work like records here, with '0', '1' and so on as keys. For {a: [5]} this yields a in
  // the record and then 0 in the list.
  for (const [key, value] of Object.entries(holder)) {
    yield { holder, key }
    if (typeof value === 'object' && value !== null) yield* places(value as Json, [...path, key])
  }
}

/** A copy with up to three things in it that nobody expects there. */
export function spoil(record: object, dice: Dice): unknown {
  const spoilt = structuredClone(record) as Json
  for (let count = 1 + dice.below(3); count > 0; count--) {
    // Gathered anew for each change, because the one before may have removed places or added some.
    const all = [...places(spoilt)]
    const { holder, key } = dice.pick(all)
    // Hides the parameter of the same name: from here on, it is a holder inside the clone, and the
    // caller's record stays untouched.
    const record = holder as Record<string, unknown>
    // Of ten values, 0 removes a field, 1 puts in a copy of some holder, 2 stretches a list and
    // the other seven set a wrong value. A 0 that meets a list or a 2 that meets a record ends in
    // a wrong value as well.
    const kind = dice.below(10)
    // Kind 1 needs its clone: the chosen holder may enclose this very place, and a record that
    // contains itself can't be written as JSON.
    if (kind === 0 && !Array.isArray(holder)) delete record[key]
    else if (kind === 1) record[key] = structuredClone(dice.pick(all).holder)
    else if (kind === 2 && Array.isArray(holder)) stretch(holder, dice.pick(LENGTHS))
    else record[key] = dice.pick(WRONG_VALUES)()
  }
  return spoilt
}

/** An empty programme ends the projection, as it should; that would be taken for a dark screen. */
function spoilItems(document: ProgramDocument, dice: Dice): unknown {
  const spoilt = spoil(document, dice) as { readonly program?: unknown }
  // Only an empty list is put back. A programme that is missing or isn't a list at all stays
  // spoilt.
  return Array.isArray(spoilt.program) && spoilt.program.length === 0
    ? { ...spoilt, program: document.program }
    : spoilt
}

/**
 * Changes the list in place, as its holder keeps pointing to it. Two entries a and b stretched to
 * 5 become a, b, a, b, a; a length of 1 leaves a alone, and an empty list stays empty.
 */
function stretch(list: unknown[], length: number): void {
  const entries = [...list]
  list.length = 0
  for (let index = 0; entries.length > 0 && index < length; index++)
    list.push(entries[index % entries.length])
}

/** The same archive with a large directory's records in front of its end, one of whose places is a lie. */
function lieAboutPlaces(archive: Buffer, dice: Dice): Buffer {
  // A ZIP archive without a comment closes with an end record of 22 bytes. It holds the number of
  // entries at 10, the directory's length at 12 and its start at 16.
  const end = archive.subarray(-22)
  const [count, length, start] = [end.readUInt16LE(10), end.readUInt32LE(12), end.readUInt32LE(16)]
  // Room for the Zip64 end record of 56 bytes and, right behind it, the locator of 20 that says
  // where that record begins.
  const records = Buffer.alloc(56 + 20)
  records.writeUInt32LE(0x06064b50, 0)
  // The record's own size leaves out its first 12 bytes, the signature and this field: 56 - 12 =
  // 44.
  records.writeBigUInt64LE(44n, 4)
  for (const [at, value] of [
    [24, count],
    [32, count],
    [40, length],
    [48, start],
  ]) {
    records.writeBigUInt64LE(BigInt(value), at)
  }
  records.writeUInt32LE(0x07064b50, 56)
  // The new records go in where the old end record began, so that offset is where a reader has to
  // look.
  records.writeBigUInt64LE(BigInt(archive.length - end.length), 64)
  records.writeUInt32LE(1, 72)
  // All five places are right until now, and one is overwritten. 24 to 48 lie in the record, and
  // 64 is the offset in the locator.
  records.writeBigUInt64LE(dice.pick(PLACES), dice.pick([24, 32, 40, 48, 64]))
  return Buffer.concat([archive.subarray(0, -end.length), records, end])
}

/** A programme file as bad luck, a careless program or a stranger may make it. Answers what is wrong with it. */
export async function writeHostileProgram(
  path: string,
  goodFile: string,
  document: ProgramDocument,
  dice: Dice,
): Promise<string> {
  // Repeats serve as weights. Of the 32 entries 12 are spoilt records, so these come three times
  // in eight, and 'deep' comes once in 32.
  const kind = dice.pick([
    ...Array<'spoilt record'>(12).fill('spoilt record'),
    ...(['damaged', 'damaged', 'lying places', 'lying places'] as const),
    ...(['deep', 'wide', 'no programme', 'strange entries'] as const),
    ...Array<'flood'>(4).fill('flood'),
    ...Array<'combination'>(8).fill('combination'),
  ])
  switch (kind) {
    case 'damaged':
      await writeFile(path, damage(readFileSync(goodFile), dice))
      break
    case 'lying places':
      await writeFile(path, lieAboutPlaces(readFileSync(goodFile), dice))
      break
    case 'deep':
      // Two million levels are opened and none is closed. It has to be made as text, since
      // JSON.stringify can't descend that far.
      await writePackage(path, { 'manifest.json': dice.pick(['[', '{"a":']).repeat(2_000_000) })
      break
    case 'wide':
      // Sound JSON this time, with 3,000,001 empty items; the last one stands apart because no
      // comma may follow it.
      await writePackage(path, { 'manifest.json': `{"program":[${'{},'.repeat(3_000_000)}{}]}` })
      break
    case 'flood':
      await writePackage(path, { 'manifest.json': JSON.stringify(dice.pick(FLOODS)(document, dice)) })
      break
    case 'combination':
      await writePackage(path, { 'manifest.json': JSON.stringify(combine(document, dice)) })
      break
    case 'no programme':
      await writePackage(path, { 'manifest.json': dice.pick(['', '{', 'null', '7', '[]', '{}', '\ufeff{}']) })
      break
    case 'strange entries':
      // The manifest itself is sound here, and only the name of the second entry is strange.
      await writePackage(path, {
        'manifest.json': JSON.stringify(document),
        [dice.pick(['../x', '/x', 'manifest.json/x', 'a'.repeat(300), 'con', 'assets/', 'x\u0000y'])]: 'x',
      })
      break
    default:
      await writePackage(path, { 'manifest.json': JSON.stringify(spoilItems(document, dice)) })
  }
  return kind
}
