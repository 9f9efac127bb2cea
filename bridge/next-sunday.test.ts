/*
 * Pins the proposed date where the year or the month turns, and on a Sunday itself.
 */
import { expect, test } from 'vitest'
import { getNextSundayDateString } from './next-sunday'

// For the Sunday, 25 + 7 - 0 gives 32 February, which `Date` carries over to 3 March in a leap
// year.
test.each([
  ['a Saturday', '2022-12-31', '2023-01-01'],
  ['a Sunday', '2024-02-25', '2024-03-03'],
  ['a Monday', '2024-09-02', '2024-09-08'],
])('on %s the service of the next Sunday is proposed', (_name, today, expected) => {
  // A time without a zone is read as local; a bare date would mean midnight UTC, still the day
  // before in the Americas.
  expect(getNextSundayDateString(new Date(`${today}T12:00`))).toBe(expected)
})
