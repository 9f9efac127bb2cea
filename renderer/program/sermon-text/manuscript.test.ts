/*
 * Pins down how a manuscript is read and written: its header of fields, its pictures, the Bible
 * references that open a quotation, and the ids of slides. Most cases are tables of an input and
 * its exact result. The header cases go both ways, since splitMarkdown takes a text apart and
 * combineMarkdown has to put it together without losing lines that this program doesn't know.
 */
import { describe, expect, test } from 'vitest'
import { generateStableSlideId } from '../../manuscript/projection-slides'
import { readQuotedReference } from '../../manuscript/quoted-reference'
import { combineMarkdown, normaliseManuscript, parseFrontMatter, splitMarkdown } from './manuscript'

describe('the header of a manuscript', () => {
  test.each([
    ['none', '# 引言', { title: '' }, 0],
    [
      'all keys, the last title counts',
      '---\ntitle: A\nauthor: 吕底亚\ntitle: "B: C"\n---\n',
      { title: '"B: C"', author: '吕底亚' },
      5,
    ],
    [
      'a reference keeps its colon',
      '---\nscripture: 约翰福音 3:16\n---',
      { title: '', scripture: '约翰福音 3:16' },
      3,
    ],
    [
      'unknown, indented, capital and empty keys',
      '---\nmood: x\n title: x\nTitle: x\ntitle:\n---',
      { title: '' },
      6,
    ],
    ['no end', '---\ntitle: A\n', { title: '' }, 0],
    ['an empty line before it', '\n---\ntitle: A\n---', { title: '' }, 0],
    ['a text between two lines', '---\n\n# 引言\n\n---\n', { title: '' }, 0],
    ['a text with a colon', '---\nPrayer: for the sick\n---\n', { title: '' }, 0],
    ['a text behind what looks like a title', '---\ntitle: A\n- 光\n---', { title: '' }, 0],
    [
      'names in Chinese alone',
      '---\n标题：在光中行走\n讲员: 吕底亚\n日期: 2027-01-10\n---',
      { title: '在光中行走', author: '吕底亚', date: '2027-01-10' },
      5,
    ],
    ['a key of ours beside its Chinese name', '---\n标题: B\ntitle: A\n讲员:\n---', { title: 'A' }, 5],
    ['lists and texts of other editors', '---\ntitle: A\ntags:\n- x\nabout: |\n  y\n---', { title: 'A' }, 7],
  ])('%s', (_name, text, meta, bodyStartLine) => {
    expect(parseFrontMatter(text)).toMatchObject({ meta, bodyStartLine })
    // The match above lets further keys pass. This one doesn't, so an unknown key such as mood
    // can't slip into the fields.
    expect(parseFrontMatter(text).meta).toEqual(meta)
  })

  test.each([
    ['a key in Chinese', 'title: 光\n标签: 讲道'],
    ['a comment', '# 草稿\ntitle: 光\n#待改'],
    ['keys of note programs alone', 'tags:\n  - 讲道\n  - 约翰\naliases: []\ncreated: 2027-01-03T10:00'],
    ['their keys in Chinese alone', '标签: [讲道, 约翰]\n系列: 光'],
    [
      'keys of several words, in quotes and with a full colon',
      'title: 光\ndate created: x\n"a b": x\n系列：光',
    ],
    ['texts of several lines', 'title: 光\nabout: >-\n  在他毫无黑暗。\n\n  他说：来！\nnote: 一\n  二'],
  ])('may have %s', (_name, header) => {
    const { meta, body } = splitMarkdown(`---\n${header}\n---\n\n# 引言`)
    // The blank line behind the header belongs to neither part here, while the body from
    // parseFrontMatter keeps it.
    expect(body).toBe('# 引言')
    // All of it is there when the manuscript is saved again, whatever becomes of its own fields.
    const saved = combineMarkdown({ ...meta, title: '', author: '吕底亚' }, body)
    // Lines of the title are left out because the title was emptied before saving. Any other line
    // has to come back whole, with its indent and quotes.
    for (const line of header.split('\n'))
      if (!line.startsWith('title')) expect(saved).toContain(`\n${line}\n`)
    // Writing and reading once more must change nothing, or a manuscript would drift a little with
    // each save.
    const cleared = splitMarkdown(combineMarkdown({ ...meta, title: '' }, body))
    expect(cleared).toEqual({ meta: { ...meta, title: '' }, body })
  })

  // One line that is no field is enough to make all of it text, even below a real title. The body
  // is then the whole input, with both rules.
  test.each([
    '祷告: 为病人',
    '耶稣说: 我就是道路、真理、生命',
    '启: 主啊，开我的眼\n应: 使我看见',
    '时间: 主日 10:00\n地点: 大堂',
    '# 引言',
    '# 引言\n\n- 光\n- 爱: 永不止息',
    'title: 光\n神就是光，在他毫无黑暗',
    'title: 光\n> 约翰一书 1:5',
    '[标签: 讲道](x)',
    '我说：好。标签: 讲道',
  ])('isn’t the text %j between two lines', (text) => {
    const whole = `---\n${text}\n---\n\n# 一`
    expect(splitMarkdown(whole)).toEqual({ meta: { title: '' }, body: whole })
  })

  test('leaves out empty fields that are filled here, and no author who stands in a list', () => {
    // The author is a list here, so its lines are carried along as they came. The empty date is
    // dropped, and the empty title gives way to the new one.
    const { meta, body } = splitMarkdown('---\ntitle:\nauthor:\n  - 吕底亚\ndate: \n---\n光')
    expect(combineMarkdown({ ...meta, title: '光' }, body)).toBe(
      '---\ntitle: 光\nauthor:\n  - 吕底亚\n---\n\n光',
    )
  })

  test('has each of its fields once, by whatever name it came', () => {
    const { meta, body } = splitMarkdown('---\n标题: 光\n系列: 约翰一书\n---\n\n一')
    // The field is written under the key title, and its line with the Chinese name has to go, or
    // the file would hold two titles.
    expect(combineMarkdown({ ...meta, title: '盐' }, body)).toBe('---\ntitle: 盐\n系列: 约翰一书\n---\n\n一')
  })

  test('is found in files from other computers', () => {
    // The byte order mark and the Windows line ends both have to go, as the first line must be
    // exactly the rule.
    const text = normaliseManuscript('\uFEFF---\r\ntitle: 在光中行走\r\n---\r\n\r\n# 引言\r\n')
    expect(parseFrontMatter(text)).toEqual({
      meta: { title: '在光中行走' },
      bodyStartLine: 3,
      body: '\n# 引言\n',
    })
  })
})

test('pictures that a word processor has put at the end of the text stand where they are seen', () => {
  const [lamp, way] = ['<data:image/png;base64,AA+/==>', '路 (1).png'.replace(' ', '%20')]
  // Way finds way, as the case of a label doesn't count. The picture without a definition and the
  // footnote stay as they are.
  const text = `一\n\n![][image1]\n\n![路][Way] ![别的]\n\n[image1]: ${lamp}\n\n[way]: ${way}\n[^1]: 注释\n`
  // Brackets in the path are escaped, since a ")" would end the target of the picture early.
  expect(normaliseManuscript(text)).toBe(
    '一\n\n![](data:image/png;base64,AA+/==)\n\n![路](路%20%281%29.png) ![别的]\n\n\n\n\n[^1]: 注释',
  )
})

// A psalm without verses means all of it, so 23 gives 1 to 6. Jude has a single chapter, so its 3
// is a verse. In 3:16-4:2 the end is verse 2 of the next chapter and may be smaller than the
// start. Further words or a second reference behind the first give null, but a version in brackets
// doesn't.
test.each([
  ['约翰福音3:16', ['约翰福音', 3, 16, undefined]],
  [' 约翰福音 3：16 – 18 ', ['约翰福音', 3, 16, 18]],
  ['約翰福音 3:16', ['約翰福音', 3, 16, undefined]],
  ['1 John 1:5-7', ['1 John', 1, 5, 7]],
  ['约三16', ['约翰福音', 3, 16, undefined]],
  ['约 3.16', ['约翰福音', 3, 16, undefined]],
  ['约翰福音第三章十六至十八节', ['约翰福音', 3, 16, 18]],
  ['诗篇23', ['诗篇', 23, 1, 6]],
  ['詩篇第23篇', ['诗篇', 23, 1, 6]],
  ['Psalm 23', ['诗篇', 23, 1, 6]],
  ['犹大书 3', ['犹大书', 1, 3, undefined]],
  ['约翰福音 3:16 (和合本)', ['约翰福音', 3, 16, undefined]],
  ['约翰福音 3:16-4:2', ['约翰福音', 3, 16, 2]],
  ['放入经文，如：启示录 3:20', null],
  ['约翰福音 3:16,18', null],
  ['约翰福音 3:16上', null],
  ['约翰福音三章十六节下', null],
  ['John 3:16b-18', null],
  ['约 3:16；罗 8:28', null],
  ['约3:16 罗8:28', null],
  ['罗马书 8:28 告诉我们', null],
  ['——约 3:16', null],
  ['3:16', null],
  ['约翰福音99', null],
  ['创 1:1-50:26', null],
  ['Number 1', null],
  ['得一', null],
  ['早上 9:30', null],
  ['爱是恒久忍耐，又有恩慈。', null],
  ['恩典一路', null],
])('a quotation that begins with “%s” quotes %j', (line, expected) => {
  const found = readQuotedReference(line)
  // A null passes through as it is, so rows without a reference are compared with null itself.
  expect(found && [found.book, found.chapter, found.verseStart, found.verseEnd]).toEqual(expected)
})

// The ids are written out, not calculated, so a change in how they are made fails here. The last
// piece depends on the hint: verse 4 ends in 1kchfrv with one and in 0 with an empty one.
test.each([
  ['heading', 12, '引言', 'sp_heading_12_gxhn'],
  ['title', 0, '讲章标题', 'sp_title_0_i4td27'],
  ['verse', 4, '约翰福音3_p1', 'sp_verse_4_1kchfrv'],
  ['verse', 4, '', 'sp_verse_4_0'],
] as const)('a %s at %i called “%s” is always %s', (kind, position, hint, id) => {
  expect(generateStableSlideId(kind, position, hint)).toBe(id)
})
