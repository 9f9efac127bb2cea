/*
 * Checks with plain numbers, without a page to measure in, how verse heights are divided into
 * screens and how titles name a range of verses.
 */
import { expect, test } from 'vitest'
import { passage } from '../program/samples.fixture'
import { divideVerses, generateFrameTitle } from './bible-frames'

/**
 * Turns heights into edges with 10 px between verses: 100 and 190 give 0 to 100 and 110 to 300,
 * which with the heading of 100 fill 400 exactly.
 */
const stack = (...heights: number[]) => {
  let bottom = 0
  return heights.map((height) => {
    const top = bottom
    bottom += height + 10
    return { top, bottom: top + height }
  })
}

test.each([
  ['all fit', [100, 100], [[0, 1]]],
  ['the last distance doesn’t count', [100, 190], [[0, 1]]],
  [
    'one pixel too many',
    [100, 191],
    [
      [0, 0],
      [1, 1],
    ],
  ],
  [
    'the heading takes more room than the titles after it',
    [150, 150, 180, 180],
    [
      [0, 0],
      [1, 2],
      [3, 3],
    ],
  ],
  [
    'a verse too high stands alone',
    [50, 900, 50, 50],
    [
      [0, 0],
      [1, 1],
      [2, 3],
    ],
  ],
])('screens of 400: %s', (_name, heights, expected) => {
  expect(divideVerses({ verses: stack(...heights), heading: 100, titleRoom: 20 }, 400)).toEqual(expected)
})

test('the title names what the screen holds', () => {
  const titles = [
    [0, 0],
    [0, 2],
    [1, 9],
    [9, 9],
  ].map(([start, end]) => generateFrameTitle(passage(3, 3), start, end))
  // An end beyond the passage falls back to the start verse; a missing start leaves only the book.
  expect(titles).toEqual(['约 3:1', '约 3:1-3', '约 3:2-2', '约'])
})
