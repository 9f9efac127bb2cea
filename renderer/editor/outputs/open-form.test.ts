/*
 * Checks that opening a form for one item neither changes what people see nor loses the item in
 * the operator's hand. Before each test a programme of song, notice, reading and sermon is opened
 * under fake timers, and a stubbed `projectSlide` records the pages that go out. `put` brings an
 * item on air, a form is opened for some item, and `seenAfter` runs an action, lets the timers
 * finish and tells the last page sent. Later tests go through undo, phones, and a programme that
 * is replaced and comes back.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ProjectionData } from '../../../bridge/records'
import { type BibleSlide, DEFAULT_OUTPUT } from '../../../bridge/records/program'
import { generateId } from '../../program/records'
import { bible, held, notice, openProgram, screens, sermon, song } from '../../program/samples.fixture'
import { useProgramStore } from '../../program/store'
import { performUndo } from '../../program/undo'
import { gotoBibleFrame, jumpTo, leafToSermonPage } from '../preview/pick-page'
import { routeStyle, shownStyle } from '../style/style-routing'
import { keepOutputsInPlace } from './keep-in-place'
import { clearAll, goOnAt, projectCurrent } from './on-air'
import { useProjectorStore } from './projector-store'
import { goToEnd, turnPage } from './turn-page'
import { openWindows } from './windows.fixture'

/** What people see, and what the operator has in hand, while a form is open and another item was chosen before. */

const projectSlide = vi.fn(async (_page: ProjectionData) => {})
vi.stubGlobal('openOutputs', { takePlan: async () => {} })
vi.stubGlobal('church', { projectSlide, clearProjector: async () => {} })

let stop: () => void
beforeEach(() => {
  vi.useFakeTimers()
  // `true` replaces the whole state, so no status, warning or sync setting of an earlier test is
  // left. The initial state is spread in because the actions live in it as well.
  useProjectorStore.setState({ ...useProjectorStore.getInitialState(), ...openWindows('__default__') }, true)
  openProgram({
    program: [
      song('song', ['one', 'two', 'three'], 1),
      notice('notice'),
      bible('reading', { [DEFAULT_OUTPUT]: screens(3) }),
      sermon('sermon', [{ content: 'Light' }, { content: 'Life' }]),
    ],
  })
  stop = keepOutputsInPlace()
})
afterEach(() => {
  stop()
  vi.useRealTimers()
})

const place = (id: string) => held().program.findIndex((slide) => slide.id === id)
const chosen = () => held().program[held().currentIndex]?.id

/** The last page that people got, in a word. */
async function seenAfter(act: () => unknown): Promise<string | undefined> {
  // Otherwise a page sent during the preparations would pass for the result of `act`.
  projectSlide.mockClear()
  await act()
  await vi.runAllTimersAsync()
  // Undefined when no page went out, which is how the tests tell that people saw no change.
  return projectSlide.mock.lastCall?.[0].content.match(/(?<=verse 3:)\d|^\w+/)?.[0]
}

const put = (id: string) => async () => {
  held().setCurrentIndex(place(id))
  // Counted from zero, so the song stands at 'two'. That is why a page turned from here gives
  // 'three'.
  held().setCurrentSection('song', 1)
  await projectCurrent()
}
/**
 * Each entry gets the id of the item whose form will be opened, though only 'the item itself' uses
 * it. After `black` the window is still open and a turned page goes on in the song; after
 * `nothing` it is closed, and no row expects a page.
 */
const WALLS = {
  'another item': put('song'),
  'the item itself': (form: string) => put(form)(),
  black: () => put('song')().then(clearAll),
  nothing: () =>
    useProjectorStore.getState().updateInstanceStatus({ profileId: '__default__', isOpen: false }),
}
type Wall = keyof typeof WALLS

/**
 * Index 2 is the third screen, seen as '3', just as index 1 in the outline is 'Life'. `jumpTo(3,
 * true)` counts from one instead and also ends at '3'.
 */
const clickInStrip = () => gotoBibleFrame(held().program[place('reading')] as BibleSlide, 2)
const clickInOutline = () => leafToSermonPage({ id: 'sermon' }, 1)
const turn = (by: 'operator' | 'hall') => () => turnPage({ by, direction: 1 })
/**
 * Changes the size alone and keeps the other settings of the text. The new style should go to the
 * item in the form, so a page is sent only where that item is on the wall.
 */
const enlarge = () => {
  const { text, ...style } = shownStyle()
  routeStyle({ ...style, text: { ...text, fontSize: text.fontSize + 1 } })
}

/** What is done while the form is open, and what people see then for each wall. */
test.each<[string, string, () => unknown, Partial<Record<Wall, string>>]>([
  ['nothing', 'reading', () => {}, {}],
  ['a click in the strip', 'reading', clickInStrip, { 'the item itself': '3' }],
  ['a click in the outline', 'sermon', clickInOutline, { 'the item itself': 'Life' }],
  ['larger letters', 'sermon', enlarge, { 'the item itself': 'Light' }],
  [
    'a key of the operator’s',
    'reading',
    turn('operator'),
    { 'another item': 'three', 'the item itself': '2', black: 'three' },
  ],
  [
    'a remote control',
    'sermon',
    turn('hall'),
    { 'another item': 'three', 'the item itself': 'Life', black: 'three' },
  ],
  [
    'a number that is typed at a screen',
    'reading',
    () => jumpTo(3, true),
    { 'another item': 'three', 'the item itself': '3', black: 'three' },
  ],
  ['End', 'reading', () => goToEnd(1), {}],
  [
    'End at a screen',
    'reading',
    () => goToEnd(1, true),
    { 'another item': 'Light', 'the item itself': 'Light', black: 'Light' },
  ],
  ['F6', 'reading', projectCurrent, { 'another item': '1', 'the item itself': '1', black: '1' }],
])('with a form open and %s', async (_what, form, act, expected) => {
  // Lets the outputs follow edits of the item they show; the row with larger letters depends on
  // it.
  useProjectorStore.getState().setSyncEnabled(true)
  for (const [wall, prepare] of Object.entries(WALLS)) {
    useProjectorStore.getState().updateInstanceStatus({ profileId: '__default__', isOpen: true })
    await prepare(form)
    // The notice is neither on the wall nor in the form, so an action that still went by the
    // earlier choice would be noticed.
    held().setCurrentIndex(place('notice'))
    expect(await seenAfter(() => held().startEditing(form)), wall).toBeUndefined()
    // A wall that the row leaves out gives undefined: no page may be sent. With the reading on the
    // wall, the operator's key leads from screen 1 to '2'; with the song there, the same key gives
    // 'three', although the form is open for the reading.
    expect(await seenAfter(act), wall).toBe(expected[wall as Wall])
    expect(chosen(), wall).toBe(form)
    expect(held().program[place('notice')].style).toBeUndefined()
    held().stopEditing()
    // Afterwards the service stands where the hall stands.
    if (wall !== 'nothing') expect(chosen(), wall).toBe(held().hall?.slide?.id)
  }
})

test('whatever comes into the running order meanwhile, the item in hand stays the same', async () => {
  await put('song')()
  // Without the song the reading is at index 1, and the undo moves it back to 2. The choice has to
  // follow the item and not the number.
  held().removeSlide('song')
  held().startEditing('reading')
  performUndo()
  expect(chosen()).toBe('reading')
  useProjectorStore.getState().updateInstanceStatus({ profileId: '__default__', isOpen: false })
  held().insertPlaceholderSlide('lyrics', 'Late song', 0)
  expect(chosen()).toBe('reading')
})

test('with a phone that has come after a rehearsal, the operator stays at the item that they have corrected', async () => {
  await put('song')()
  useProjectorStore.getState().updateInstanceStatus({ profileId: '__default__', isOpen: false })
  held().leaveHall()
  // Phones now follow the default output although its window is closed. Even so, closing the form
  // must not take the operator back to the song.
  useProjectorStore.getState().setSyncRunning(true, [DEFAULT_OUTPUT])
  held().startEditing('reading')
  held().stopEditing()
  expect(chosen()).toBe('reading')
})

test('a programme that comes back with an open form goes on with the item at which it stood', async () => {
  const { program } = held()
  await put('song')()
  useProgramStore.setState({ mark: generateId(), currentIndex: 0, program: [notice('other')] })
  // Lets everything that the other programme sets off run its course before the first one returns.
  await vi.runAllTimersAsync()
  const comeBack = () => {
    // All three steps run before any timer does, so the page that is checked goes out with the
    // form already open: the song at 'two', not the reading.
    useProgramStore.setState({ mark: generateId(), currentIndex: 0, program })
    goOnAt('song')
    held().startEditing('reading')
  }
  expect(await seenAfter(comeBack)).toBe('two')
  expect(chosen()).toBe('reading')
  // Opened anew from its file it has the same items, and begins where that does.
  held().stopEditing()
  // The items are the same but the mark is new, and nothing calls `goOnAt`. So index 1 counts,
  // which is the notice with its 'Tea'.
  const openAnew = () => useProgramStore.setState({ mark: generateId(), currentIndex: 1, program })
  expect(await seenAfter(openAnew)).toBe('Tea')
})
