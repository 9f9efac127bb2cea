/*
 * Pins down which display an output opens on, which one it is offered for, which output belongs on
 * a given display, and which output a window passes to when the programme changes. The tables
 * share four displays and two outputs, and each row gives the assignments of the programme by
 * output id. Display 9 is never connected, so it stands for one that belongs to another computer
 * or has gone. Where a row expects undefined, leaving the display alone is the right answer.
 */
import { expect, test } from 'vitest'
import type { DisplayInfo } from '../../../bridge/records'
import { output } from '../../program/samples.fixture'
import { DEFAULT_TELEPROMPTER_CONFIG } from '../../program/style'
import { findOwner, findPlace, recallDisplay } from './placement'
import { findSuccessors } from './succession'

/**
 * The cast allows for displays with no more than the fields that the placement reads.
 */
const display = (id: number, width = 1920, height = 1080, isOperators = false) =>
  ({ id, bounds: { width, height }, isOperators }) as DisplayInfo

const desk = display(1, 1920, 1080, true)
/**
 * Displays 2 and 3 have the same shape and differ in size, while 4 is narrower. For the hall, 2
 * fits exactly and 3 is off by about 0.8 in size; for the stage, 2 is off by about 601, nearly all
 * of it for the shape, and 4 by nothing.
 */
const [beamer, small, old] = [display(2), display(3, 1280, 720), display(4, 1024, 768)]
const profiles = [
  output('hall', { canvasWidth: 1920, canvasHeight: 1080 }),
  output('stage', { canvasWidth: 1024, canvasHeight: 768 }),
]

// Columns: assignments, connected displays, displays in use, the output to open, the display
// expected. An assignment blocks a display only while its output exists: `stage: 2` keeps the hall
// off display 2, `gone: 2` doesn't.
test.each<[string, Record<string, number>, DisplayInfo[], number[], string, number | undefined]>([
  ['its own display, even the operator’s', { hall: 1 }, [desk, beamer], [], 'hall', 1],
  ['a free one of its shape', { stage: 9 }, [desk, beamer, old], [], 'stage', 4],
  ['a free one of its size', { hall: 9 }, [desk, small, beamer], [], 'hall', 2],
  ['none that is in use', { hall: 9 }, [desk, beamer], [2], 'hall', undefined],
  ['none that belongs to another output', { hall: 9, stage: 2 }, [desk, beamer], [], 'hall', undefined],
  ['one whose output has been deleted', { hall: 9, gone: 2 }, [desk, beamer], [], 'hall', 2],
  ['nothing beside the operator’s', { hall: 9 }, [desk], [], 'hall', undefined],
])('an output opens on %s', (_case, displayAssignments, displays, inUse, id, expected) => {
  expect(findPlace(id, { profiles, displayAssignments }, displays, new Set(inUse))).toBe(expected)
})

// Columns: assignments, the displays that outputs were last on, the outputs that are open, the
// display expected. In the last row the hall loses display 2 only because the stage is open there;
// a closed stage that was once on it wouldn't count.
test.each<[string, Record<string, number>, Record<string, number>, string[], number | undefined]>([
  ['that the programme names', { hall: 3 }, { hall: 2 }, [], 3],
  ['that it was on, where the programme names none', {}, { hall: 2 }, [], 2],
  ['that it was on, where the programme names that of another computer', { hall: 9 }, { hall: 2 }, [], 2],
  ['of the other computer, where that one has gone as well', { hall: 9 }, { hall: 8 }, [], 9],
  ['that is left: none, since another output belongs there', { stage: 2 }, { hall: 2 }, [], undefined],
  ['that is left: none, since another output is open there', {}, { hall: 2, stage: 2 }, ['stage'], undefined],
])('a closed output is offered for the display %s', (_case, displayAssignments, places, open, expected) => {
  // Outputs that aren't listed have no entry, which counts as closed.
  const instances = Object.fromEntries(open.map((id) => [id, true]))
  const screens = { availableDisplays: [desk, beamer, small], places, instances }
  expect(recallDisplay('hall', { profiles, displayAssignments }, screens)).toBe(expected)
})

const singers = output('singers', { teleprompterConfig: { ...DEFAULT_TELEPROMPTER_CONFIG, enabled: true } })

// The display asked about is always 2. An output that was on it before goes ahead of one that has
// merely lost its own: with `hall: 9, stage: 8` and the stage last seen on 2, the stage wins
// although the hall comes first in the list.
test.each<[string, Record<string, number>, Record<string, number>, string | undefined]>([
  ['its own', { stage: 2, hall: 9 }, {}, 'stage'],
  ['the hall’s, where the singers’ is on the same', { singers: 2, hall: 2 }, {}, 'hall'],
  ['one that has lost its display', { __default__: 3, hall: 9 }, {}, 'hall'],
  ['the built-in one, when that has lost it, too', { __default__: 8, hall: 9 }, {}, '__default__'],
  ['one that was there before, on this other computer', { hall: 9, stage: 8 }, { stage: 2 }, 'stage'],
  ['none of those that are at home', { hall: 3 }, {}, undefined],
  ['none whose display was in use here before it went', { hall: 9 }, { hall: 9 }, undefined],
  ['none that only singers read', { singers: 9 }, {}, undefined],
  ['none that has never had a display', {}, {}, undefined],
])('the output that F5 shows on a display is %s', (_case, displayAssignments, places, expected) => {
  const screens = { availableDisplays: [desk, beamer, small], places, instances: {} }
  // The singers come before the hall here, so the hall can't win by order alone where both are
  // assigned to display 2.
  const plan = { profiles: [singers, ...profiles], displayAssignments }
  expect(findOwner(2, plan, screens)).toBe(expected)
})

const on = (id: string, displayId: number) => ({ id, displayId })
const connected = new Set([1, 2, 3, 4])

// The result maps a window's present output to its next one, and a window that keeps its output
// has no entry. `hall: 9` changes nothing since 9 isn't connected, whereas `hall: 4` is, so the
// window on 2 passes to the built-in output. That one can be given out once; the second window
// gets an id made from its display.
test.each([
  ['the output for its display', [on('hall', 2)], { stage: 2 }, { hall: 'stage' }],
  ['the same output when it is at home', [on('hall', 2)], { stage: 2, hall: 2 }, {}],
  ['outputs that have changed places', [on('hall', 2), on('stage', 3)], { hall: 3, stage: 2 }, swapped()],
  ['the same output when its display is another computer’s', [on('hall', 2)], { hall: 9 }, {}],
  [
    'the built-in output when its own belongs elsewhere',
    [on('hall', 2)],
    { hall: 4 },
    { hall: '__default__' },
  ],
  [
    'the built-in output once, where the programme has none',
    [on('old', 2), on('older', 3)],
    {},
    { old: '__default__', older: '__display_3' },
  ],
  ['the output for a display without one', [on('__display_2', 2)], { hall: 2 }, { __display_2: 'hall' }],
])('with another programme a window goes on as %s', (_case, windows, displayAssignments, expected) => {
  const plan = { profiles, displayAssignments }
  expect(findSuccessors(windows, plan, { isNewProgram: true, connected })).toEqual(expected)
})

/**
 * Has to stay a function declaration: the table above calls it while the module loads, when a
 * `const` down here would not be initialised yet.
 */
function swapped() {
  return { hall: 'stage', stage: 'hall' }
}

test('a deleted output leaves its window to the built-in one, and gets it back when it is brought back', () => {
  const isNewProgram = false
  // Stays the same throughout, with the entry of the deleted hall. That entry is what leads the
  // window on display 2 back to it.
  const displayAssignments = { hall: 2, stage: 3 }
  const without = { profiles: profiles.slice(1), displayAssignments }
  // The stage is on 4 although it is assigned to 3. Within the same programme that is no reason to
  // change its window, so it is missing from both results.
  const windows = [on('hall', 2), on('stage', 4)]
  expect(findSuccessors(windows, without, { isNewProgram, connected })).toEqual({ hall: '__default__' })
  const later = [on('__default__', 2), on('stage', 4)]
  const plan = { profiles, displayAssignments }
  expect(findSuccessors(later, plan, { isNewProgram, connected })).toEqual({ __default__: 'hall' })
})
