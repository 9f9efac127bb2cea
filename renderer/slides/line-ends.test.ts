/*
 * Gives markup and the room of a line to `markLineEnds` and checks where its marks land. Some
 * tables name the exact places, with strokes standing for `<wbr>`; others only bound the longest
 * part, since the word boundaries come from `Intl.Segmenter`. Without that no marks are set, and
 * the rows that expect some fail.
 */
import { expect, test } from 'vitest'
import { markLineEnds } from './line-ends'

// Ten letters are the limit for a clause, tags not counted: six before the first comma stay whole,
// twelve in the second row are parted.
test.each([
  ['a short clause stays whole', '叫一切信他的，不至灭亡，反得永生。', '叫一切信他的，不至灭亡，反得永生。'],
  ['a long one is parted between words', '甚至将他的独生子赐给他们，', '甚至|将他的|独生子|赐给|他们，'],
  ['Traditional characters', '他兒子耶穌的血也洗淨我們一切的罪', '他兒子|耶穌的|血也洗淨|我們|一切的罪'],
  ['a name keeps together', '神使亚伯拉罕成为多国之父', '神使亚伯拉罕|成为|多国之父'],
  [
    'a mark in the text parts nothing',
    '<sup class="verse-number">8</sup>就把<u>独生</u>子耶稣赐给我们大家',
    '<sup class="verse-number">8</sup>就把<u>独生</u>子|耶稣|赐给|我们|大家',
  ],
  ['a time of day', '1月10日中午12:30在副堂举行，', '1月10日|中午12:30在副堂|举行，'],
  ['English', 'Thy word is a lamp unto my feet', 'Thy word is a lamp unto my feet'],
  [
    'what is no text',
    '<td class="一二三四五六七八九十赞美主">主</td>',
    '<td class="一二三四五六七八九十赞美主">主</td>',
  ],
  ['a character of markup', 'R&amp;B 晚会', 'R&amp;B 晚会'],
])('%s', (_name, markup, expected) => {
  expect(markLineEnds(markup, { fontSize: 48 }).replaceAll('<wbr>', '|')).toBe(expected)
})

// A line without a mark ends anywhere, even before a comma.
test.each([
  ['a clause with its brackets', '（基列巴力就是基列耶琳）、拉巴', 72, '（基列巴力|就是|基列耶琳）、拉巴'],
  ['letters that are no words', '拿拉給亞施戶生亞戶撒、', 80, 11],
  ['large letters', '你受造在諸山之先嗎？', 96, 9],
  ['a clause that has the room', '神就是这样爱世人的，', 72, '神就是这样爱世人的，'],
])('no line is too long for its marks: %s', (_name, markup, fontSize, expected) => {
  const marked = markLineEnds(markup, { fontSize }).replaceAll('<wbr>', '|')
  // A number is a bound that no part may reach: at 80 px, 896 / (80 + 2) leaves room for 10
  // letters, hence 11.
  if (typeof expected === 'string') expect(marked).toBe(expected)
  else expect(Math.max(...marked.split('|').map((part) => part.length))).toBeLessThan(expected)
})

test.each([
  ['a comma stays with its clause', '我将你的话藏在心里，免得我得罪你。', { fontSize: 72, lineLength: 512 }],
  [
    'large gaps between the letters count',
    '求你将你的律例教训我！',
    { fontSize: 48, letterSpacing: 20, lineLength: 512 },
  ],
  ['a list stands further in', '亚哈谢行恶太甚，所以遭害。', { fontSize: 72, lineLength: 512, indent: 72 }],
  ['a name that is too long is parted', '玛黑珥沙拉勒哈施罢斯，', { fontSize: 72, lineLength: 512 }],
  [
    'so is a sung line without room for its phrase',
    '求你使我们因你的慈爱每天早晨都欢呼，阿们！',
    { fontSize: 72, lineLength: 512, isSung: true },
  ],
])('beside wide margins no part is longer than its line: %s', (_name, text, room) => {
  const { fontSize, letterSpacing = 2, lineLength, indent = 0 } = { letterSpacing: 2, indent: 0, ...room }
  // Lines may also end after these marks, so each stays with the part before it and counts in its
  // length.
  const parts = markLineEnds(text, room).split(/<wbr>|(?<=[，。！])/)
  const longest = Math.max(...parts.map((part) => part.length))
  // At 72 px six letters take 444 of 512; an indent of 72 leaves 440, enough for five.
  expect(longest * (fontSize + letterSpacing)).toBeLessThanOrEqual(lineLength - indent)
})

// Its comma is a breath, so the limit is the room, 1792 / 50 = 35 letters, and the 14 after the
// comma stay together.
test('a sung line with room for its phrases has no other ends', () => {
  const line = '这是天父世界，孩童当倾耳听宇宙唱歌四围响应'
  expect(markLineEnds(line, { fontSize: 48, lineLength: 1792, isSung: true })).toBe(line)
})

test('a column of a table may be as narrow as a word', () => {
  const ends = markLineEnds('<td>彼此相交</td><td>暗中</td>', { fontSize: 48, isTable: true })
  expect(ends).toBe('<td>彼此<wbr>相交</td><td>暗中</td>')
})

// 262 / 50 gives five letters, less one for the comma: six are parted, four are not.
test('on a phone held upright short clauses are parted, too', () => {
  expect(markLineEnds('叫一切信他的，不至灭亡，', { fontSize: 48 })).not.toContain('<wbr>')
  expect(markLineEnds('叫一切信他的，不至灭亡，', { fontSize: 48, lineLength: 262 })).toMatch(
    /^叫一切<wbr>信.*他的，不至灭亡，$/,
  )
})

test.each([
  ['那时耶和华的话临到先知耶利米说', '耶和华的话|临到'],
  ['大卫早晨起来听见所应许的是什么', '所应许的是|什么'],
])('a line begins with no letter that leans on the word before: %s', (text, expected) => {
  expect(markLineEnds(text, { fontSize: 48 }).replaceAll('<wbr>', '|')).toContain(expected)
})

const whole = (text: string) => `<span style="white-space: nowrap">${text}</span>`

// At 48 px a line holds 17 letters, or 30 figures, so 81 characters stay unwrapped.
test.each([
  ['诗篇 119:1-32', `诗篇 ${whole('119:1-32')}`],
  ['电话 138-0000-0000。', `电话 ${whole('138-0000-0000')}。`],
  ['19:00–20:30 诗班', `${whole('19:00–20:30')} 诗班`],
  ['3:16 - 18', '3:16 - 18'],
  // Wider than any line: it ends where it must.
  [`1${'-1'.repeat(40)}`, `1${'-1'.repeat(40)}`],
])('the figures of %s', (text, expected) => {
  expect(markLineEnds(text, { fontSize: 48 })).toBe(expected)
})
