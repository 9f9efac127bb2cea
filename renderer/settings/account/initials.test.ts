/*
 * Checks which letter and which colour stand for a name.
 */
import { expect, test } from 'vitest'
import { getInitial, nameToColor } from './initials'

test.each([
  ['John Smith', 'j@example.org', 'J'],
  ['Anna Maria van Dyk', '', 'A'],
  ['小明', 'x@example.org', '小'],
  ['', 'maria@example.org', 'M'],
  [null, null, '?'],
])('%s with %s shows %s', (displayName, email, initials) => {
  expect(getInitial(displayName, email)).toBe(initials)
})

// "abc" gives 97, then 3105, then 96354; the remainder by 8 is 2, the third colour.
test.each([
  ['?', '#f5222d'],
  ['abc', '#fa8c16'],
  // Its sum leaves the 32 bits.
  ['Worship Team', '#52c41a'],
])('%s always has the colour %s', (name, colour) => {
  expect(nameToColor(name)).toBe(colour)
})
