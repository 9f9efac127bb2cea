/*
 * Checks two steps on lyrics: giving rewritten sections the singers and styles of the stored ones,
 * and taking out punctuation. The first compares plain texts with stored sections, which are
 * either strings or objects with a label or style.
 */
import { expect, test } from 'vitest'
import { mergeSectionsWithOriginalStyles, removePunctuation } from './lyrics-text'

const women = { content: 'A', label: '女声' }
const large = { content: 'B', style: { text: { fontSize: 72 } } }

// New in front of A stays plain, because A is still in the song and has taken its label along. New
// instead of A gets the label, because A is gone.
test.each([
  ['nothing changed', ['A', 'B', 'C'], [women, large, 'C']],
  ['a section rewritten in its place', ['A', 'B2', 'C'], [women, { ...large, content: 'B2' }, 'C']],
  ['two sections exchanged', ['B', 'A', 'C'], [large, women, 'C']],
  ['a new section before the others', ['New', 'A', 'B', 'C'], ['New', women, large, 'C']],
  ['a new first section in place of the old', ['New', 'B', 'C'], [{ ...women, content: 'New' }, large, 'C']],
  ['a section sung twice', ['A', 'B', 'C', 'A'], [women, large, 'C', women]],
  ['a section added at the end', ['A', 'B', 'C', 'D'], [women, large, 'C', 'D']],
])('singers and styles after %s', (_name, texts, expected) => {
  expect(mergeSectionsWithOriginalStyles(texts, [women, large, 'C'])).toEqual(expected)
})

// A is stored twice and wanted once, so the A at the third place counts as rewritten, not moved.
test('one of two like choruses keeps its singers when it is rewritten', () => {
  expect(mergeSectionsWithOriginalStyles(['A', 'C', 'A2'], [women, 'C', women])).toEqual([
    women,
    'C',
    { ...women, content: 'A2' },
  ])
})

// The verse is now third of three, but only two are stored, so it can't inherit by place. It has
// to be recognised by its text, across script and punctuation.
test('a song in the other script keeps its singers, also behind a new section', () => {
  const verse = { content: '许多危险 试炼网罗', label: '女声' }
  expect(
    mergeSectionsWithOriginalStyles(['前奏', '我罪已得赦免', '許多危險，試煉網羅'], ['我罪已得赦免', verse]),
  ).toEqual(['前奏', '我罪已得赦免', { ...verse, content: '許多危險，試煉網羅' }])
})

// A mark becomes a space only with text directly on both sides. In a run such as "……" each mark
// touches another, so the run leaves nothing.
test.each([
  ['天还未亮，我来到', '天还未亮 我来到'],
  ['Lord, I come', 'Lord I come'],
  ['圣哉！！\n圣哉。', '圣哉\n圣哉'],
  ['哈利路亚……阿们', '哈利路亚阿们'],
  ['“平安”，平安', '平安平安'],
  ['a,b,c', 'a b c'],
  ["don't", 'don t'],
  ['—主啊?', '主啊'],
])('%s without punctuation', (text, expected) => {
  expect(removePunctuation(text)).toBe(expected)
})
