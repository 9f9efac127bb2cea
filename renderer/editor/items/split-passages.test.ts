/*
 * Checks how passages are grouped into items by characters and verses, and which text of a passage
 * is counted and edited. The helpers below let one limit matter at a time.
 */
import { expect, test } from 'vitest'
import { passage } from '../../program/samples.fixture'
import { getPassageText, splitPassages } from './split-passages'

const typed = (length: number) => ({ ...passage(1, 1), editedContent: 'x'.repeat(length) })
/**
 * An empty edited text counts as no characters, so only the number of verses can fill an item.
 */
const verses = (count: number) => ({ ...passage(1, count), editedContent: '' })

// Two passages of 200 make 400, a third would make 600, so it opens a new item and the count
// restarts at 200. Exactly 500 still fits.
test.each([
  ['three of 200 characters', [typed(200), typed(200), typed(200)], [2, 1]],
  ['exactly 500 characters', [typed(300), typed(200), typed(1)], [2, 1]],
  ['a long one between short ones', [typed(5), typed(501), typed(5)], [1, 1, 1]],
  ['many verses between short ones', [verses(1), verses(21), verses(1)], [1, 1, 1]],
  ['25 single verses', Array.from({ length: 25 }, () => verses(1)), [20, 5]],
  ['nothing', [], []],
])('%s', (_name, passages, sizes) => {
  const items = splitPassages(passages)
  expect(items.map((item) => item.length)).toEqual(sizes)
  // Put together again, the items give the same passages in the same order.
  expect(items.flat()).toEqual(passages)
})

test('the text to edit has no markup, and stays empty when it was emptied', () => {
  const marked = {
    ...passage(1, 0),
    verses: [
      { Verse: 1, Scripture: '神<u>爱</u>世人' },
      { Verse: 2, Scripture: '光' },
    ],
  }
  expect(getPassageText(marked)).toBe('1 神爱世人\n2 光')
  expect(getPassageText({ ...marked, editedContent: '' })).toBe('')
})
