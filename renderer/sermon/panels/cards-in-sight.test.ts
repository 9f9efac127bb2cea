/*
 * Checks which cards a scrolled list draws and that padding makes up for the rest. Two cards to a
 * row make 500 rows of 1000 cards. At top 8500 row 100 is the first in sight, and two spare rows
 * before it give card 98 * 2 = 196.
 */
import { expect, test } from 'vitest'
import { findCardsInSight } from './cards-in-sight'

// Two cards of 144 pixels' width side by side: rows of 85 pixels.
const room = { width: 300, height: 400, top: 0 }

test.each([
  ['a short list', 5, room, 0, 5],
  ['the beginning of a long one', 1000, room, 0, 14],
  ['the middle', 1000, { ...room, top: 8500 }, 196, 214],
  ['the end', 999, { ...room, top: 42_116 }, 986, 999],
  ['a list that became shorter than it was scrolled', 20, { ...room, top: 42_116 }, 6, 20],
  ['a list in a tab that is not open', 1000, { width: 0, height: 0, top: 0 }, 0, 0],
])('%s draws the cards in sight', (_name, count, place, first, end) => {
  expect(findCardsInSight(count, place)).toMatchObject({ first, end })
})

test('the list is as long as if all cards were drawn', () => {
  for (const top of [0, 300, 8500, 42_116]) {
    const { first, end, paddingTop, paddingBottom, rowHeight } = findCardsInSight(1000, { ...room, top })
    // 500 rows of 85 pixels and 16 below make 42,516 at each scroll position; otherwise the
    // scrollbar would jump.
    expect(paddingTop + Math.ceil((end - first) / 2) * rowHeight + paddingBottom).toBeCloseTo(500 * 85 + 16)
  }
})
