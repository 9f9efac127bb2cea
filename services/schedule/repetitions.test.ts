/*
 * Checks on which days of a period an event falls, for single events and for each kind of series.
 */
import { expect, test } from 'vitest'
import { repetitions } from './repetitions'

// The series from 2026-01-31 shows that months are reckoned from the first day and not from the
// previous one: February shortens it to the 28th, yet March is back at the 31st.
test.each([
  ['a single event', '2026-03-15', null, '2026-03-01', '2026-03-31', ['2026-03-15']],
  ['a single event of another month', '2026-03-15', null, '2026-04-01', '2026-04-30', []],
  [
    'a series that begins in the period',
    '2026-03-15',
    'weekly',
    '2026-03-01',
    '2026-03-31',
    ['2026-03-15', '2026-03-22', '2026-03-29'],
  ],
  [
    'every other week, years later',
    '2024-01-07',
    'biweekly',
    '2026-03-01',
    '2026-03-31',
    ['2026-03-01', '2026-03-15', '2026-03-29'],
  ],
  [
    'both ends of the period',
    '2026-03-01',
    'weekly',
    '2026-03-08',
    '2026-03-15',
    ['2026-03-08', '2026-03-15'],
  ],
  [
    'months without such a day',
    '2026-01-31',
    'monthly',
    '2026-02-01',
    '2026-04-30',
    ['2026-02-28', '2026-03-31', '2026-04-30'],
  ],
  ['monthly, years later', '2020-05-03', 'monthly', '2026-03-01', '2026-04-30', ['2026-03-03', '2026-04-03']],
] as const)('%s', (_name, first, rule, from, to, expected) => {
  expect(repetitions(first, rule, { from, to })).toEqual(expected)
})
