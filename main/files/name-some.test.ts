/*
 * Checks that `nameSome` shortens by whole characters, not by halves of surrogate pairs.
 */
import { expect, test } from 'vitest'
import { nameSome } from './name-some'

test('a name without end leaves room for the others', () => {
  expect(nameSome([`C:\\photos\\${'𠮷'.repeat(5000)}`, '/home/ann/wall.jpg'])).toEqual([
    `${'𠮷'.repeat(100)}…`,
    'wall.jpg',
  ])
})
