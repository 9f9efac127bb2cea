/*
 * Plain objects, such as a parsed file would give, go through `readProgram`, and the checks look
 * at what comes out: the mended document, the warning in the operator's words, the `isPartial`
 * mark, or the reason with which it throws. Cases fall into three groups: gaps and excesses that
 * are put right in silence, losses that are told of, and data that are refused. Most item cases
 * lay their odd fields over one intact song and stand second in the programme, which is why the
 * messages speak of “第 2 项”. The last test holds the size limits from the other side, with a very
 * full service that must pass unchanged.
 */
import { describe, expect, test } from 'vitest'
import { DEFAULT_STYLE, DEFAULT_TEXT_STYLE } from '../records/defaults'
import { readProgram } from './read-program'

/**
 * Comes through reading without a change, so a difference in a result stems from the fields that a
 * case lays over it. Its title matters too: messages quote it after the item's number.
 */
const song = { id: 'song', type: 'lyrics', title: '奇异恩典', sections: ['一'], currentSection: 0 }
/**
 * The second item has an id of its own, because a repeated `song` would be given a new one and the
 * exact comparisons below would fail. Fields are spread last, so even `sections: undefined` covers
 * the song's own lines.
 */
const item = (fields: object) => ({ program: [song, { ...song, id: 'other', ...fields }] })
/**
 * Reads anew at each call and hands back only the item at index 1; a test that also wants the
 * warning reads the same data once more.
 */
const second = (data: unknown) => readProgram(data).document.program[1]

/**
 * A single colour written as a function, which must survive. In the row that uses it, `url(x.png)`
 * is dropped and a colour with a list of shadows behind it gives way to the default shadow.
 */
const WIDE_RED = 'color(display-p3 1 0 0)'

// Numbers out of range are drawn to the nearest bound instead of being dropped: a canvas of 1 by
// 100,000 becomes 64 by 16,384, and a glass margin of -1,000,000 becomes 0. A width of 11,520 lies
// within the range and stays. In the title, the whole pair of 😀 is kept while the lone half after
// it turns into U+FFFD.
test.each<[string, object, object]>([
  [
    'a default style with gaps',
    { defaultStyle: { text: { fontSize: 60 } } },
    {
      defaultStyle: { ...DEFAULT_STYLE, text: { ...DEFAULT_TEXT_STYLE, fontSize: 60 } },
    },
  ],
  ['no default style', {}, { defaultStyle: DEFAULT_STYLE, profiles: [], displayAssignments: {} }],
  [
    'an output without a canvas',
    { profiles: [{ id: 'p', name: '台' }] },
    {
      profiles: [{ id: 'p', name: '台', canvasWidth: 1920, canvasHeight: 1080 }],
    },
  ],
  [
    'half a character',
    { program: [{ ...song, title: '光😀\ud83d' }] },
    { program: [{ ...song, title: '光😀\ufffd' }] },
  ],
  [
    'words that look like markup, however many',
    {
      program: [
        { ...song, sections: ['<ann@example.org>\n'.repeat(900), '<b>'.repeat(5000), '<3 '.repeat(9000)] },
      ],
    },
    { program: [{ sections: ['<ann@example.org>\n'.repeat(900), '<b>'.repeat(5000), '<3 '.repeat(9000)] }] },
  ],
  [
    'fields of another version',
    { program: [{ ...song, mood: [1] }], mood: 1 },
    { program: [{ ...song, mood: [1] }] },
  ],
  [
    'a blur beyond anything that a screen can draw',
    { program: [{ ...song, style: { background: { type: 'image', path: 'image/lake.jpg', blur: 1e6 } } }] },
    { program: [{ style: { background: { blur: 20 } } }] },
  ],
  [
    'a style that no screen could draw in time',
    {
      defaultStyle: {
        background: { type: 'color', glass: true, glassBlur: 1e6, glassMarginTop: -1e6 },
        text: {
          fontSize: 1e12,
          letterSpacing: 1e6,
          lineHeight: 1e6,
          textShadow: { enabled: true, blur: 1000 },
        },
        transition: { duration: 1e9 },
      },
    },
    {
      defaultStyle: {
        background: { glassBlur: 30, glassMarginTop: 0 },
        text: { fontSize: 300, letterSpacing: 20, lineHeight: 3, textShadow: { blur: 20 } },
        transition: { duration: 2000 },
      },
    },
  ],
  [
    'an output of one pixel, or larger than any',
    { profiles: [{ id: 'p', canvasWidth: 1, canvasHeight: 1e5 }] },
    { profiles: [{ canvasWidth: 64, canvasHeight: 16_384 }] },
  ],
  [
    'a colour with twenty shadows behind it',
    {
      defaultStyle: {
        background: { type: 'color', color: 'url(x.png)', overlayColor: 'rgba(0, 0, 0, 0.5)' },
        text: { color: WIDE_RED, textShadow: { color: `red${', 1px 1px 99px red'.repeat(20)}` } },
      },
    },
    {
      defaultStyle: {
        background: { color: undefined, overlayColor: 'rgba(0, 0, 0, 0.5)' },
        text: { color: WIDE_RED, textShadow: DEFAULT_TEXT_STYLE.textShadow },
      },
    },
  ],
  [
    'an output as wide as several screens',
    { profiles: [{ id: 'p', canvasWidth: 11_520, canvasHeight: 1080 }] },
    { profiles: [{ canvasWidth: 11_520, canvasHeight: 1080 }] },
  ],
  [
    'a drawing larger than all screens',
    { globalWidgets: [{ id: 'star', type: 'svg-animation', svgContent: '<svg/>', width: 1e5 }] },
    { globalWidgets: [{ width: 800 }] },
  ],
])('%s is no fault', (_name, fields, expected) => {
  // The empty list stands before the spread, so a row with its own `program` replaces it. Rows
  // about styles or outputs need it, as data without a programme are refused.
  const { document, warning } = readProgram({ program: [], ...fields })
  expect(document).toMatchObject(expected)
  // An unknown word stays on the item that bears it, as the row with `mood` expects, but has no
  // place at the top of the document.
  expect(document).not.toHaveProperty('mood')
  // A warning arises only from things dropped or refused. Filling a gap or drawing a number to its
  // bound is neither.
  expect(warning).toBeUndefined()
})

describe('what can’t be used gives way, and the operator hears of it', () => {
  // The third column holds only what differs from the song. Among the lines, the number 2 is
  // usable and becomes '2', while the record between them is left out. The sermon row also shows
  // gaps being filled beside a loss: manuscript, page kind and current index get their defaults.
  test.each<[string, object, object]>([
    ['a title that is a record', { title: { text: 'x' } }, { title: '' }],
    ['a line that is a record', { sections: ['一', { text: 'x' }, 2] }, { sections: ['一', '2'] }],
    [
      'a style of another kind',
      { style: { text: 'big', layout: { paddingTop: '1' } } },
      { style: { layout: {} } },
    ],
    ['a widget without a kind', { widgets: [{ id: 'w' }, 3] }, { widgets: [] }],
    [
      'a page that is a note in words',
      { type: 'sermon', projectionSlides: [{ id: 'p', isNote: 'yes' }] },
      {
        type: 'sermon',
        manuscript: '',
        projectionSlides: [{ id: 'p', projectionType: 'custom' }],
        currentProjectionIndex: 0,
      },
    ],
  ])('%s', (_name, fields, expected) => {
    const data = item(fields)
    // Strict equality also tells a missing key from one that holds undefined, so a dropped field
    // must be gone altogether.
    expect(second(data)).toStrictEqual({ ...song, id: 'other', ...expected })
    // Rows lose one thing or two, hence the class in the pattern. It ends at the item's number
    // because the first row has no usable title, and the place is then named by number alone.
    expect(readProgram(data).warning?.message).toMatch(/^有 [12] 处内容无法识别，已略过：第 2 项/)
  })

  test('nothing is nothing, and needs no word', () => {
    // Null counts as absence, not as a loss: the title is filled with '', the style vanishes, the
    // empty line closes up and the current section falls back to 0.
    const data = item({ title: null, style: null, sections: ['一', null], currentSection: null })
    expect(second(data)).toStrictEqual({ ...song, id: 'other', title: '' })
    expect(readProgram(data).warning).toBeUndefined()
  })

  test('the places are named once, and not all of them', () => {
    // Nine is the number of losses: two parts of the style in four items, and the profiles. The
    // places are five, the four items and the settings; only the first three are named, and “等”
    // stands for the rest. The repeated ids are replaced without being counted.
    const broken = { ...song, title: '歌', style: { text: 1, layout: 2 } }
    const program = [broken, broken, broken, broken]
    expect(readProgram({ program, profiles: 7 }).warning?.message).toBe(
      '有 9 处内容无法识别，已略过：第 1 项“歌”、第 2 项“歌”、第 3 项“歌”等',
    )
  })
})

test('files that may not be named are left out, and the operator hears of it', () => {
  const pages = [{ index: 0, imageUrl: '\\\\nas\\a.png', sourcePath: 'h\tttp://x.example/a.png' }]
  const data = item({
    type: 'image',
    pages,
    style: { background: { type: 'image', path: 'HTTPS://x.example/' } },
  })
  const { document, warning } = readProgram(data)
  expect(document.program[1]).toMatchObject({
    pages: [{ index: 0, imageUrl: '', thumbnailUrl: '' }],
    style: { background: { type: 'image' } },
  })
  // Searches the whole document as text, since the partial match above says nothing of
  // `sourcePath` or of the background's `path`.
  expect(JSON.stringify(document)).not.toMatch(/nas|example/)
  expect(warning?.message).toBe(
    '有 2 个图片或视频不在流程单文件里，为安全起见没有载入，可重新选择：第 2 项“奇异恩典”',
  )
})

test('a verse that has lost its number follows the one before', () => {
  // Counting goes on from the last verse kept: 16, then 17 for the empty record, then 18. The null
  // is left out and uses up no number; if it did, the last verse would be 19.
  const passages = [{ verses: [{ Verse: 16, Scripture: '神爱世人' }, {}, null, { Scripture: '因为' }] }]
  expect(second(item({ type: 'bible', passages }))).toMatchObject({
    passages: [{ verses: [{ Verse: 16 }, { Verse: 17, Scripture: '' }, { Verse: 18, Scripture: '因为' }] }],
  })
})

test.each(['__proto__', 'constructor', '__default__'])('the id %s is no item’s and no output’s', (id) => {
  const { program, profiles } = readProgram({ program: [{ ...song, id }], profiles: [{ id }] }).document
  expect([program[0].id, profiles[0].id]).toEqual([
    expect.stringMatching(/^\w{9}$/),
    expect.stringMatching(/^\w{9}$/),
  ])
})

test('no two items share an id', () => {
  // The first holder of an id keeps it. The second `song` and the empty id both get new ones, so
  // three different ids come back.
  const ids = readProgram({ program: [song, song, { ...song, id: '' }] }).document.program.map(({ id }) => id)
  expect(ids[0]).toBe('song')
  expect(new Set(ids).size).toBe(3)
})

test('a programme that was read once reads the same again', () => {
  const { document } = readProgram(
    item({ style: { text: { textShadow: {} } }, widgets: [{ type: 'clock' }] }),
  )
  // Whatever the first reading put into the gaps must satisfy the second. Strict equality with `{
  // document }` also demands that `warning` and `isPartial` be absent as keys, not merely
  // undefined.
  expect(readProgram(document)).toStrictEqual({ document })
})

test('a sermon keeps the photos that its manuscript has inside', () => {
  // With four copies of the photo the manuscript exceeds 16 million characters, whereas one of
  // 800,000 characters of plain lines is refused further down. Pictures held inside must therefore
  // not be weighed as text.
  const imagePath = `data:image/jpeg;base64,${'A'.repeat(4e6)}`
  const sermon = {
    ...{ id: 'sermon', type: 'sermon', title: '光', manuscript: `1 < 2 ![](${imagePath})\n`.repeat(4) },
    projectionSlides: [{ id: 'photo', projectionType: 'image', imagePath }],
  }
  const { document, warning } = readProgram({ program: [sermon] })
  expect(warning).toBeUndefined()
  expect(document.program[0]).toMatchObject(sermon)
})

test('a picture that may not be shown is lost, unless the manuscript names it', () => {
  const address = (index: number) => `https://example.org/${index}.png`
  const pages = Array.from({ length: 4000 }, (_, index) => ({
    ...{ id: `${index}`, projectionType: 'image', imagePath: address(index) },
  }))
  // The title after the address leaves a space before the quotation mark. Splitting at brackets
  // and quotes yields the address with that space, so it is found among the named pictures only
  // once trimmed.
  const manuscript = pages.map(({ imagePath }) => `![](${imagePath} "光")\n`).join('')
  const sermon = { id: 's', type: 'sermon', title: '光', manuscript, projectionSlides: pages }
  expect(readProgram({ program: [sermon] })).not.toHaveProperty('isPartial')
  // The pages end at 3999, so this address is one that the manuscript doesn't name. Its refusal is
  // a real loss, and saving over the data would make it final; the pages' pictures can come back
  // from the manuscript.
  const background = { type: 'image', path: address(4000) }
  expect(readProgram({ program: [{ ...sermon, style: { background } }] }).isPartial).toBe(true)
})

/**
 * Puts the same entry in every place, not copies. Where entries must differ, the tests map over
 * the result.
 */
const many = (length: number, entry: unknown) => Array.from({ length }, () => entry)
const reading = (passages: unknown) => ({ ...song, type: 'bible', passages })

// Some limits run across items: 999 passages pass in one reading, and ten such readings make
// 9,990, but the eleventh brings 10,989 and is the one named. Trouble outside the items is
// reported under the styles and settings, and an excess of the list as a whole under the programme
// itself. The type `constructor` must not be taken for a kind just because plain objects inherit
// that name.
test.each<[string, unknown, string]>([
  ['a thousand outputs', { program: [song], profiles: many(1000, {}) }, '样式与投影设置的屏幕配置过多'],
  ['a library of passages', item(reading(many(20_000, { verses: [] }))), '第 2 项“奇异恩典”的经文过多'],
  [
    'a library in many items',
    { program: many(20, reading(many(999, { verses: [] }))) },
    '第 11 项“奇异恩典”的经文过多',
  ],
  ['a song of a whole hymnal', item({ sections: many(4900, '光') }), '第 2 项“奇异恩典”的歌词过多'],
  ['a song that is one long word', item({ sections: ['x'.repeat(40_000)] }), '第 2 项“奇异恩典”的歌词过多'],
  [
    'a book typed into a reading for many outputs',
    {
      ...item(reading([{ verses: [], editedContent: '神就是光\n'.repeat(3000) }])),
      profiles: many(3, {}),
    },
    '第 2 项“奇异恩典”的经文过多',
  ],
  ['a title without end', item({ title: '光'.repeat(20_000) }), '的文字过多'],
  [
    'a date without end',
    { program: [song], globalWidgets: [{ type: 'date', dateFormat: 'YYYY'.repeat(50_000) }] },
    '样式与投影设置的文字过多',
  ],
  [
    'a crowd of long lines at once',
    { program: [song], globalWidgets: many(90, { type: 'marquee', text: '光'.repeat(5000) }) },
    '样式与投影设置的文字过多',
  ],
  [
    'a page of points like a book',
    item({ type: 'sermon', projectionSlides: [{ items: many(2000, '光'.repeat(400)) }] }),
    '第 2 项“奇异恩典”的要点过多',
  ],
  [
    'a sermon with more on its pages than any manuscript has',
    item({
      type: 'sermon',
      projectionSlides: many(1000, { projectionType: 'heading', title: '光'.repeat(4900) }),
    }),
    '第 2 项“奇异恩典”的讲章页面过多',
  ],
  [
    'a library in announcements',
    { program: many(20, { ...song, type: 'announcement', content: '光'.repeat(600_000) }) },
    '流程单的文字过多',
  ],
  [
    'a library in the place of addresses',
    item({ type: 'image', pages: many(20, { imageUrl: `/${'x'.repeat(900_000)}` }) }),
    '流程单的文字过多',
  ],
  ['a year of services in one', { program: many(20_000, song) }, '流程单的项目过多'],
  ['a manuscript of one endless word', item({ type: 'sermon', manuscript: '光'.repeat(2e6) }), '的文字过多'],
  ['a manuscript without a break', item({ type: 'sermon', manuscript: '|'.repeat(900_000) }), '的文字过多'],
  [
    'a drawing with a crowd of attributes',
    {
      program: [song],
      globalWidgets: [
        {
          type: 'svg-animation',
          svgContent: `<svg ${many(60_000, 0)
            .map((_, at) => `a${at}="1"`)
            .join(' ')}/>`,
        },
      ],
    },
    '样式与投影设置的文字过多',
  ],
  ['a manuscript of many books', item({ type: 'sermon', manuscript: '光\n'.repeat(400_000) }), '的文字过多'],
  ['nothing', null, '文件中没有流程单'],
  ['a list', [], '文件中没有流程单'],
  ['no items', { defaultStyle: {} }, '文件中没有流程单'],
  ['an item that is none', { program: [null] }, '第 1 项无法识别'],
  ['an item of no kind', item({ type: 'constructor' }), '第 2 项“奇异恩典”无法识别'],
  ['a song without its lines', item({ sections: undefined }), '第 2 项“奇异恩典”的歌词不完整'],
  ['a song whose lines are a number', item({ sections: 3 }), '第 2 项“奇异恩典”的歌词不完整'],
  ['a deck without pages', item({ type: 'ppt' }), '第 2 项“奇异恩典”的页面不完整'],
  ['a passage without verses', item({ type: 'bible', passages: [{}] }), '第 2 项“奇异恩典”的经文不完整'],
])('%s is refused with its reason', (_name, data, reason) => {
  // A string given to `toThrow` need only occur within the message, so some rows leave out the
  // place and name just the excess.
  expect(() => readProgram(data)).toThrow(reason)
})

test('a later version’s words stay on their records, but no library of them', () => {
  // The shorter text is kept and the longer replaced by null, also inside a list, where the null
  // holds the position. This happens before sizes are measured, so an unknown field of two million
  // characters costs only itself and not the whole programme.
  const [mood, library] = ['光'.repeat(100_000), '光'.repeat(2_000_000)]
  const { document, warning, isPartial } = readProgram(item({ mood, library, notes: [mood, library] }))
  expect(document.program[1]).toMatchObject({
    ...song,
    id: 'other',
    mood,
    library: null,
    notes: [mood, null],
  })
  expect(warning?.message).toBe('有 2 处内容无法识别，已略过：第 2 项“奇异恩典”')
  // Null now stands where the data held text, so writing this document over them would lose it.
  expect(isPartial).toBe(true)
})

test('the fullest service that anybody holds comes in as it is', () => {
  // A counterweight to the refusals above: whoever lowers a limit below what this service holds
  // will see it fail here.
  const verses = many(176, 0).map((_, index) => ({
    Verse: index + 1,
    Scripture: '你的话是我脚前的灯。'.repeat(4),
  }))
  const psalm = {
    ...song,
    type: 'bible',
    passages: [{ verses, editedContent: '你的话是我脚前的灯，是我路上的光。\n'.repeat(176) }],
  }
  const hymn = { ...song, sections: many(60, '你的话是我脚前的灯\n'.repeat(8)) }
  const notices = {
    id: 'n',
    type: 'announcement',
    title: '本周报告'.repeat(30),
    content: '平安'.repeat(20_000),
  }
  const page = {
    imageUrl: `/home/ann/${'聚会照片/'.repeat(40)}page.png`,
    thumbnailUrl: `data:image/jpeg;base64,${'A'.repeat(2000)}`,
  }
  const deck = { id: 'd', type: 'ppt', title: '见证', pages: many(1200, page) }
  const sermon = {
    ...{ id: 's', type: 'sermon', title: '光', manuscript: '神就是光。\n'.repeat(7000) },
    projectionSlides: many(400, 0).map((_, index) => ({ id: `${index}`, content: '神就是光。'.repeat(100) })),
  }
  const kinds = [psalm, hymn, notices, deck, sermon]
  // The first fifty items run through the five kinds, ten of each; the other 250 only through
  // psalm, hymn and notices. Decks thus add up to 12,000 pages and sermons to 4,000. Ids of their
  // own keep the repeated items from being renamed.
  const program = many(300, 0).map((_, index) => ({ ...kinds[index % (index < 50 ? 5 : 3)], id: `${index}` }))
  // Blurs of 20 and 30 are the very bounds to which greater ones are drawn above, so they must
  // pass untouched.
  const style = { background: { type: 'color', color: '#000', blur: 20, glass: true, glassBlur: 30 } }
  const profiles = many(6, 0).map((_, index) => ({ id: `p${index}`, canvasWidth: 7680, canvasHeight: 4320 }))
  // The whole bulletin runs through below.
  const globalWidgets = [{ type: 'marquee', text: '周三晚上七点半祷告会，'.repeat(800) }]
  const service = { program, defaultStyle: style, profiles, globalWidgets }
  const { document, warning } = readProgram(service)
  expect(warning).toBeUndefined()
  // A partial match, since reading adds defaults that the service leaves open; what it does state
  // must come back as it was.
  expect(document).toMatchObject(service)
})
