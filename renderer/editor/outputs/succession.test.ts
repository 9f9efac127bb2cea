import { expect, test } from 'vitest'
import { output } from '../../program/samples.fixture'
import { findSuccessors } from './succession'

/** Once for each name, since an empty programme gives its windows other ones. */
test.each([
  ['an empty programme was begun between two files', ['__default__', '__display_2']],
  ['the next file was opened at once', ['Hall', 'Stage']],
])('screens keep their outputs when %s, on whatever display these have stood in', (_name, [hall, stage]) => {
  const windows = [
    { id: hall, displayId: 1 },
    { id: stage, displayId: 2 },
  ]
  const plan = { profiles: [output('Hall'), output('Stage')], displayAssignments: { Hall: 71, Stage: 72 } }
  const names = findSuccessors(windows, plan, {
    isNewProgram: true,
    connected: new Set([0, 1, 2]),
    origins: new Map([
      [hall, 'Hall'],
      [stage, 'Stage'],
    ]),
  })
  expect(windows.map(({ id }) => names[id] ?? id)).toEqual(['Hall', 'Stage'])
})

test('the hall’s window stays what it is beside an output that was only tried there once', () => {
  const windows = [{ id: '__default__', displayId: 1 }]
  const plan = { profiles: [output('Stage')], displayAssignments: {} }
  expect(findSuccessors(windows, plan, { isNewProgram: true, connected: new Set([1]) })).toEqual({})
})
