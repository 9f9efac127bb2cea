/*
 * Runs Markdown through the reader and the writer with the editor's own schema and checks what
 * comes out. Fixed examples compare a short sketch of the blocks read, or the text written again,
 * with an expected value. Generated documents go the other way round: they are built from a seed,
 * written, read and reduced to what must survive, then written once more. A last test puts a limit
 * on the time that very long lines take.
 */
import { Node } from '@tiptap/pm/model'
import { describe, expect, test } from 'vitest'
import { schema } from '../schema'
import { readMarkdown } from './read'
import { writeMarkdown } from './write'

const read = (text: string) => readMarkdown(text, schema)

/** A document in short: each kind by its name, text as it stands, marks around it. */
function sketch(node: Node): unknown {
  if (node.isText) {
    const marks = node.marks.map(({ type }) => type.name).join('+')
    return marks ? `${marks}(${node.text})` : node.text
  }
  const kind = node.type.name
  // Only a heading's level and a picture's address get into the name. A list's start or a
  // picture's other attributes can't make these comparisons fail.
  const name =
    kind === 'heading' ? `h${node.attrs.level}` : kind === 'image' ? `image ${node.attrs.src}` : kind
  // An empty paragraph is the bare string 'paragraph', one with content an object that holds a
  // list.
  return node.childCount === 0 ? name : { [name]: node.children.map(sketch) }
}
const blocks = (text: string) => read(text).children.map(sketch)
const p = (...content: unknown[]) => ({ paragraph: content })

describe('reading', () => {
  // An item whose first block is neither paragraph nor heading gets an empty paragraph before it,
  // hence 'paragraph' ahead of the blockquote in '- > 二'.
  test.each<[name: string, text: string, expected: unknown[]]>([
    ['blanks to fill in', '经文：____ v.__-__ 主题：____', [p('经文：____ v.__-__ 主题：____')]],
    ['a Chinese quotation in bold', '他说**“你好。”**然后', [p('他说', 'bold(“你好。”)', '然后')]],
    ['lines', '一\n二', [p('一', 'hardBreak', '二')]],
    [
      'a quotation line by line',
      '> 约翰福音 3:16\n> 神爱世人\n>\n> 　甚至',
      [{ blockquote: [p('约翰福音 3:16'), p('神爱世人'), p('　甚至')] }],
    ],
    [
      'verses that look like a list',
      '> 诗篇 23:2-3\n>\n> 2. 他使我\n> 3. 他为自己',
      [{ blockquote: [p('诗篇 23:2-3'), p('2. 他使我'), p('3. 他为自己')] }],
    ],
    ['a picture between lines', '一\n![灯](a.png)\n二', [p('一'), p('image a.png'), p('二')]],
    ['a deep heading', '###### 深', [{ h4: ['深'] }]],
    ['a heading with a line below', '一\n二\n===', [{ h1: ['一 二'] }]],
    ['an e-mail address', '<a@example.org>', [p('a@example.org')]],
    ['a link', '见[书](http://a.example/_b_)。', [p('见书 (http://a.example/_b_)。')]],
    ['an address alone', '<http://a.example>', [p('http://a.example')]],
    ['a footnote', '字[^1]\n\n[^1]: 注释', [p('字[^1]'), p('[^1]: 注释')]],
    ['what is crossed out', '~~旧~~', [p('~~旧~~')]],
    [
      'markup',
      '<b>a</b>\n\n<div>\nb\n</div>',
      [p('<b>a</b>'), p('<div>', 'hardBreak', 'b', 'hardBreak', '</div>')],
    ],
    [
      'code',
      '```js\na\n\n  b\n```',
      [p('code(js)', 'hardBreak', 'code(a)', 'hardBreak', 'hardBreak', 'code(  b)')],
    ],
    ['an indented line', '    深', [p('深')]],
    [
      'a list that begins with a heading',
      '- # 一\n- > 二',
      [{ bulletList: [{ listItem: [p('一')] }, { listItem: ['paragraph', { blockquote: [p('二')] }] }] }],
    ],
    [
      'a table whose rows are too long',
      '|A|\n|-|\n|1|2|3|\n|4|',
      [
        {
          table: [
            {
              tableRow: [
                { tableHeader: [p('A')] },
                { tableHeader: ['paragraph'] },
                { tableHeader: ['paragraph'] },
              ],
            },
            { tableRow: [{ tableCell: [p('1')] }, { tableCell: [p('2')] }, { tableCell: [p('3')] }] },
            {
              tableRow: [{ tableCell: [p('4')] }, { tableCell: ['paragraph'] }, { tableCell: ['paragraph'] }],
            },
          ],
        },
      ],
    ],
    ['a table that isn’t one', '|A|B|\n|-|\n|1|', [p('|A|B|', 'hardBreak', '|-|', 'hardBreak', '|1|')]],
    ['nothing', '', ['paragraph']],
  ])('%s', (_name, text, expected) => {
    expect(blocks(text)).toEqual(expected)
  })
})

describe('writing', () => {
  // Numbers are counted anew from a list's start: 1, 1, 2 is one list and becomes 1, 2, 3. After
  // 16 neither 18 nor 1 goes on, so three lists come out, parted by empty lines.
  test.each([
    ['# 一\n\n## 二', '# 一\n\n## 二'],
    ['# 1. 引言\n\n1\\. 一', '# 1. 引言\n\n1\\. 一'],
    ['> 约翰福音 3:16\n> 16. 神爱世人', '> 约翰福音 3:16\n>\n> 16\\. 神爱世人'],
    ['* 一\n* 二\n\n\n1) 一\n2) 二', '- 一\n- 二\n\n1. 一\n2. 二'],
    ['1. 一\n1. 二\n2. 三', '1. 一\n2. 二\n3. 三'],
    ['16. 神\n18. 信\n1. 有', '16. 神\n\n18. 信\n\n1. 有'],
    ['![灯](灯塔.png)', '![灯](灯塔.png)'],
    ['一\n***\n二', '一\n\n---\n\n二'],
    ['|A|B|\n|:-:|-|\n|1|`x`|', '| A | B |\n| --- | --- |\n| 1 | `x` |'],
    ['__v.__-____', '__v.__-____'],
  ])('%j becomes %j', (text, expected) => {
    expect(writeMarkdown(read(text))).toBe(expected)
  })

  test('the text of merged cells and of several blocks in a cell stays', () => {
    // "|" parts the paragraphs of a cell here: 'D|E' makes two, which the writer joins with a
    // blank.
    const cell = (text: string, attrs = {}) => ({
      type: 'tableCell',
      attrs,
      content: text
        .split('|')
        .map((line) => ({ type: 'paragraph', content: [{ type: 'text', text: line }] })),
    })
    const rows = [
      [cell('A', { colspan: 2 }), cell('B', { rowspan: 2 })],
      [cell('C'), cell('D|E')],
    ]
    const table = {
      type: 'table',
      content: rows.map((content) => ({ type: 'tableRow', content })),
    }
    const doc = Node.fromJSON(schema, { type: 'doc', content: [table] })
    // A takes columns 0 and 1, B column 2 in both rows. C and D therefore fill columns 0 and 1 of
    // the second row, and the places covered by A and B stay empty.
    expect(writeMarkdown(doc)).toBe('| A |  | B |\n| --- | --- | --- |\n| C | D E |  |')
  })
})

// ---- Generated documents ----

/** The same numbers each time, so that a failure can be looked at again. */
function createRandom(seed: number) {
  let state = seed
  const next = () => {
    // Math.imul keeps the low 32 bits of the product and ">>> 0" makes the sum an unsigned 32-bit
    // number. Divided by 2 ** 32 it stays below 1, so pick never reaches past the end of its list.
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    return state / 2 ** 32
  }
  return {
    next,
    pick: <T>(values: readonly T[]) => values[Math.floor(next() * values.length)],
    // Both limits are included: many(1, 5, make) gives 1 + floor(next() * 5), that is 1 to 5
    // values. The length is drawn before the values.
    many: <T>(least: number, most: number, make: () => T) =>
      Array.from({ length: least + Math.floor(next() * (most - least + 1)) }, make),
  }
}

/**
 * Pieces are joined with nothing between them, so that syntax arises by chance: '[x]' before '(y)'
 * looks like a link. Adding or removing one changes what the seeds produce.
 */
const PIECES = [
  '神爱世人',
  '，甚至',
  '“你好。”',
  '（',
  '）',
  '3:16',
  '16. ',
  '1) ',
  'a',
  'word',
  ' ',
  '  ',
  '　',
  '*',
  '**',
  '_',
  '__',
  '____',
  '`',
  '``',
  '~~',
  '#',
  '# ',
  '>',
  '> ',
  '-',
  '- ',
  '---',
  '+ ',
  '=',
  '===',
  '|',
  ' | ',
  '[x]',
  '](',
  '(y)',
  '![',
  '<b>',
  '</b>',
  '<',
  '&amp;',
  '&',
  '\\',
  '\\\\',
  '!',
  '.',
  ',',
  '😀',
  'http://a.example/b_c_d',
  '~~~',
  ':',
  '--',
  '|-|',
  '**b',
  'é',
  '"',
  '://',
]

function createDocument(seed: number): Node {
  const { next, pick, many } = createRandom(seed)
  const text = (isMarked = true) => {
    const marks = isMarked
      ? pick([
          [],
          [],
          [],
          ['bold'],
          ['italic'],
          ['bold', 'italic'],
          ['code'],
          ['underline'],
          ['highlight', 'bold'],
        ])
      : []
    return {
      type: 'text',
      text: many(1, 5, () => pick(PIECES)).join(''),
      marks: marks.map((type) => ({ type })),
    }
  }
  // Headings and cells are written as one line, where a break would come back as a blank. They ask
  // for none, and the share of the breaks then falls to pictures: 12 instead of 4 in a hundred.
  const inline = (hasBreaks = true): object[] =>
    many(1, 5, () => {
      const kind = next()
      if (kind < 0.08 && hasBreaks) return { type: 'hardBreak' }
      if (kind < 0.12)
        return {
          type: 'image',
          attrs: { src: pick(['a.png', 'http://a.example/灯.png']), alt: pick([null, '灯', '[a]*']) },
        }
      return text()
    })
  const paragraph = () => ({ type: 'paragraph', content: inline() })
  const list = (depth: number): object => {
    // Four items in ten get a second block, a deeper list or a paragraph, until depth 2 ends the
    // nesting.
    const item = () => ({
      type: 'listItem',
      content: [
        paragraph(),
        ...(depth < 2 && next() < 0.4 ? [pick([list, () => paragraph()])(depth + 1)] : []),
      ],
    })
    return next() < 0.5
      ? { type: 'bulletList', content: many(1, 4, item) }
      : { type: 'orderedList', attrs: { start: pick([1, 1, 4]) }, content: many(1, 4, item) }
  }
  const table = () => {
    const columns = 1 + Math.floor(next() * 4)
    const row = (type: string) => ({
      type: 'tableRow',
      content: Array.from({ length: columns }, () => ({
        type,
        content: [{ type: 'paragraph', content: inline(false) }],
      })),
    })
    return { type: 'table', content: [row('tableHeader'), ...many(0, 3, () => row('tableCell'))] }
  }
  // Picks a function and calls only that one, so the others draw no numbers. Within a quotation
  // the kind is picked once and holds for its one to three blocks.
  const block = (): object =>
    pick([
      paragraph,
      paragraph,
      () => ({ type: 'heading', attrs: { level: pick([1, 2, 3, 4]) }, content: inline(false) }),
      () => list(0),
      () => ({ type: 'blockquote', content: many(1, 3, pick([paragraph, paragraph, () => list(1), table])) }),
      () => ({ type: 'horizontalRule' }),
      table,
    ])()
  const doc = Node.fromJSON(schema, { type: 'doc', content: many(1, 8, block) })
  // Throws if the generator has built something that the schema doesn't allow, before the writer
  // gets to see it.
  doc.check()
  return doc
}

/** Everything that Markdown is to keep: kinds, words and emphasis. Blanks at the edges and their look may go. */
function essence(node: Node): unknown {
  if (!node.isTextblock) {
    // A textblock without visible content yields '', which the filter drops. In an item an empty
    // first paragraph stays unless the second block is a textblock, too.
    const isItem = node.type.name === 'listItem'
    // Empty paragraphs are left out, except where a list hangs on them.
    const content = node.children
      .map(essence)
      .filter(
        (text, index, all) =>
          text ||
          (index === 0 && !all.some((other) => other)) ||
          (isItem && index === 0 && typeof all[1] !== 'string'),
      )
    // A list that starts at 4 gets the key 'orderedList4', so a lost start number shows.
    return { [`${node.type.name}${node.attrs.level ?? ''}${node.attrs.start ?? ''}`]: content }
  }
  // Compared letter by letter, it doesn't matter that the reader joins neighbouring texts of one
  // look which the generator left apart.
  let letters: [string, string][] = []
  for (const child of node.children) {
    const marks = child.marks
      .map(({ type }) => type.name)
      .filter((name) => name !== 'underline' && name !== 'highlight')
    const look = marks.sort().join('+')
    if (child.isText)
      letters.push(...[...(child.text ?? '')].map((letter): [string, string] => [letter, look]))
    else letters.push([child.type.name === 'hardBreak' ? '\n' : JSON.stringify(child.attrs), ''])
  }
  const isBlank = ([letter, look]: [string, string]) => letter.trim() === '' && look !== 'code'
  // With nothing but blanks findLastIndex gives -1, the slice is empty and the result is ''.
  letters = letters.slice(0, letters.findLastIndex((letter) => !isBlank(letter)) + 1)
  // Blanks lose their look: a bold "a " before a plain "b" gives 'a bold· ·b '.
  return letters.map((letter) => (isBlank(letter) ? letter[0] : letter.join(' '))).join('·')
}

test('200 generated documents come back as they were', () => {
  for (let seed = 1; seed <= 200; seed++) {
    const doc = createDocument(seed)
    const text = writeMarkdown(doc)
    const again = read(text)
    expect(essence(again), `document ${seed}:\n${text}`).toEqual(essence(doc))
    // Writing must settle at once; escapes that grew with each round would show here.
    expect(writeMarkdown(again), `document ${seed}, written again`).toBe(text)
  }
})

test('a line of a hundred thousand marks is read and written at once', () => {
  const start = performance.now()
  for (const part of ['a*', '**a', '[a](b) ']) {
    // repeat drops the fraction: 140,000 times 'a*', 93,333 times '**a', 40,000 times the link.
    const line = part.repeat(280_000 / part.length)
    expect(writeMarkdown(read(line)).length).toBeGreaterThan(line.length / 2)
  }
  // It took half a minute.
  expect(performance.now() - start).toBeLessThan(15_000)
})
