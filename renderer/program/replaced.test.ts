/*
 * Checks isReplaced on pairs of states of one item: lyrics, Bible passages and pages of pictures.
 * Small builders lay the changed content over the shared samples, and both states of a pair keep
 * the same id, so a replacement has to be told from what the item holds.
 */
import { expect, test } from 'vitest'
import type { BibleSlide, Slide } from '../../bridge/records/program'
import { isReplaced } from './replaced'
import { bible, deck, passage, song } from './samples.fixture'

const GRACE = '奇异恩典 何等甘甜\n我罪已得赦免'
const ROCK = '万古磐石为我开\n容我藏身在你怀'
const ENGLISH = ['Amazing grace, how sweet the sound', 'Rock of ages, cleft for me']

/**
 * The reference and the short book name stay those of the sample, so the rows differ in bookName
 * and verses alone.
 */
const reading = (...passages: Partial<BibleSlide['passages'][number]>[]): BibleSlide => ({
  ...bible('b'),
  passages: passages.map((fields) => ({ ...passage(8, 0), ...fields })),
})
/**
 * Both ends count: verses(15, 39) shares 15, 16 and 17 with verses(1, 17), while verses(18, 39)
 * shares none.
 */
const verses = (first: number, last: number) =>
  Array.from({ length: last - first + 1 }, (_, index) => ({
    Verse: first + index,
    Scripture: `${first + index}`,
  }))
/**
 * With no sourcePath, cloudRef or noted digest, the pictures are told apart by imageUrl: a, b and
 * then b are numbered [0, 1] and [1].
 */
const pictures = (...names: string[]): Slide => ({
  ...deck('d', 0),
  pages: names.map((imageUrl, index) => ({ index, imageUrl, thumbnailUrl: imageUrl })),
})
const romans = { bookName: '罗马书', verses: verses(1, 17) }

// ENGLISH passes as a translation of [GRACE, ROCK] because the title and the count of two parts
// agree; another title, or one part against two, ends that.
test.each<[string, Slide, Slide, boolean]>([
  ['a verse is corrected', song('s', [GRACE, ROCK]), song('s', [GRACE, '万古磐石']), false],
  ['another song comes', song('s', [GRACE]), song('s', [ROCK]), true],
  [
    'another song has parts of the same names',
    song('s', [`副歌\n${GRACE}`, '[Verse 1]\nA', '第一节：\nB']),
    song('s', [`副歌\n${ROCK}`, '[Verse 1]\nC', '第一节：\nD']),
    true,
  ],
  ['it is sung in another language', song('s', [GRACE, ROCK]), song('s', ENGLISH), false],
  [
    'an English song comes in its place',
    song('s', [GRACE, ROCK]),
    { ...song('s', ENGLISH), title: 'Rock' },
    true,
  ],
  ['an English song of other length comes', song('s', [GRACE]), song('s', ENGLISH), true],
  ['an empty place is filled', song('s', []), song('s', [ROCK]), false],
  ['a reading goes on where it ended', reading(romans), reading({ ...romans, verses: verses(18, 39) }), true],
  ['a reading is made longer', reading(romans), reading({ ...romans, verses: verses(15, 39) }), false],
  [
    'the same verses come in another language',
    reading(romans),
    reading({ ...romans, bookName: 'Romans' }),
    false,
  ],
  [
    'the same numbers come from another book',
    reading(romans),
    reading({ ...romans, bookName: 'John' }),
    true,
  ],
  ['a picture goes', pictures('a', 'b'), pictures('b'), false],
  ['other pictures come', pictures('a', 'b'), pictures('c', 'd'), true],
  ['they end with the one of each week', pictures(...'abcde'), pictures(...'fghie'), true],
])('an item is another one only when its own words have gone: %s', (_name, before, now, expected) => {
  expect(isReplaced(before, now)).toBe(expected)
})
