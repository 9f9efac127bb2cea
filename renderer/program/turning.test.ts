import { expect, test } from 'vitest'
import type { HallPhase } from '../../bridge/records/hall'
import type { Slide } from '../../bridge/records/program'
import { getPlace, setPlace } from './cursors'
import { hallAt } from './hall'
import { bible, openProgram, screens, sermon, song } from './samples.fixture'
import type { ProgramState } from './state'
import { findTurn, type Press } from './turning'

/** Three songs of three verses each, and a place between the first two that isn't filled yet. */
const SERVICE: readonly Slide[] = [
  song('a', ['1', '2', '3']),
  { ...song('-', []), placeholder: true },
  song('b', ['1', '2', '3']),
  song('c', ['1', '2', '3']),
]

interface Case extends Partial<ProgramState> {
  /** the page on the wall, as "a2" */
  readonly wall?: string
  readonly phase?: HallPhase
  /** the item that the operator has chosen; none in the overview */
  readonly chosen: string
}

function arrange({ wall, phase = 'lit', chosen, ...more }: Case): ProgramState {
  const program = SERVICE.map((slide) => (wall?.startsWith(slide.id) ? setPlace(slide, +wall[1] - 1) : slide))
  const find = (name: string) => program.findIndex(({ id }) => id === name[0])
  const state = openProgram({ program, currentIndex: find(chosen), hasViewers: true, ...more })
  return wall ? { ...state, hall: { ...hallAt({ ...state, currentIndex: find(wall) }), phase } } : state
}

/** What people see after a press, and the item that is chosen then. */
function turn(state: ProgramState, press: Press): string {
  const turned = findTurn(state, press)
  if (!turned) return 'nothing'
  const shown = turned.program[turned.shown]
  return `${shown.id}${getPlace(shown) + 1} ${turned.program[turned.currentIndex]?.id ?? 'none'}`
}

test.each<[string, Case, operator: string, hall: string]>([
  ['a page', { wall: 'a2', chosen: 'a' }, 'a3 a', 'a3 a'],
  ['a page, and another item is chosen', { wall: 'a2', chosen: 'c' }, 'c1 c', 'a3 c'],
  ['a page, and a place that isn’t filled is chosen', { wall: 'a2', chosen: '-' }, 'b1 b', 'a3 -'],
  ['the page before such a place', { wall: 'a3', chosen: 'a' }, 'b1 b', 'b1 b'],
  ['the page behind such a place, which is chosen', { wall: 'b1', chosen: '-' }, 'b2 b', 'b2 -'],
  ['the last page of all', { wall: 'c3', chosen: 'c' }, 'nothing', 'nothing'],
  ['black', { wall: 'a2', phase: 'black', chosen: 'a' }, 'a3 a', 'a3 a'],
  ['black, and another item is chosen', { wall: 'a2', phase: 'black', chosen: 'c' }, 'c1 c', 'c1 c'],
  ['nothing yet', { chosen: 'b' }, 'b1 b', 'b1 b'],
  ['nothing yet, and the first phone is still to come', { chosen: 'b', hasViewers: false }, 'b1 b', 'b1 b'],
  ['nothing yet, and a place that isn’t filled is chosen', { chosen: '-' }, 'b1 b', 'b1 b'],
  ['nothing yet, and the overview is open', { chosen: 'none', overviewMode: true }, 'a1 a', 'a1 a'],
  [
    'a page, and the overview is open',
    { wall: 'b2', chosen: 'none', overviewMode: true, overviewPreviousIndex: 2 },
    'b3 b',
    'b3 b',
  ],
  [
    'a page, while another item is corrected',
    { wall: 'a2', chosen: 'c', editingSlideId: 'c' },
    'a3 c',
    'a3 c',
  ],
  [
    'the last page of a service that begins anew',
    { wall: 'c3', phase: 'begins anew', chosen: 'a' },
    'a1 a',
    'a1 a',
  ],
  [
    'the first page of a service that begins anew',
    { wall: 'a1', phase: 'begins anew', chosen: 'a' },
    'a2 a',
    'a2 a',
  ],
  [
    'the end of the last service, which phones still have',
    { wall: 'c3', phase: 'ended', chosen: 'b' },
    ...(['b1 b', 'b1 b'] as const),
  ],
])('a press shows the next page where the wall shows %s', (_wall, state, operator, hall) => {
  const turns = (['operator', 'hall'] as const).map((by) => turn(arrange(state), { by, direction: 1 }))
  expect(turns).toEqual([operator, hall])
})

test.each<[string, Case, Partial<Press>, string]>([
  ['inside an item', { wall: 'b2', chosen: 'b' }, {}, 'b1 b'],
  ['into an item that was left at its end', { wall: 'b1', chosen: 'b', leftAtEnd: ['a'] }, {}, 'a3 a'],
  ['into any other', { wall: 'b1', chosen: 'b' }, {}, 'a1 a'],
  [
    'to the item that the operator has chosen meanwhile',
    { wall: 'b1', chosen: 'a', leftAtEnd: ['a'] },
    { by: 'hall' },
    'a3 a',
  ],
  ['sideways at the beginning of an item', { wall: 'b1', chosen: 'b' }, { staysInside: true }, 'nothing'],
  ['from the first page of all', { wall: 'a1', chosen: 'a' }, {}, 'nothing'],
])('a step back leads %s', (_where, state, press, expected) => {
  expect(turn(arrange(state), { by: 'operator', direction: -1, ...press })).toBe(expected)
})

test('a phone turns the item that it has in hand behind a black wall', () => {
  const state = arrange({ wall: 'a2', phase: 'black', chosen: 'c' })
  expect(turn(state, { by: 'hall', direction: 1, slideId: 'a' })).toBe('a3 c')
})

test.each<[string, Slide, string]>([
  ['a sermon leads on', sermon('s', [{}]), 'a1 a'],
  ['a reading’s last screen is sent again', bible('s', { hall: screens(1) }), 's1 s'],
])('at its end, %s by a key that stays inside', (_what, slide, expected) => {
  const state = openProgram({ program: [slide, ...SERVICE], hasViewers: true })
  const press: Press = { by: 'operator', direction: 1, staysInside: true }
  expect(turn({ ...state, hall: hallAt(state) }, press)).toBe(expected)
})
