/*
 * Puts sample programmes into the shared store, runs its actions on them and compares what the
 * store holds afterwards. `openProgram` hands back the actions, `held()` gives the state as it is
 * by then, and `history()` the steps for undo. Because the tests work on one store, each opens a
 * programme of its own first, and the counts of steps rely on a history that is empty after that.
 */
import { describe, expect, test } from 'vitest'
import type { ProgramDocument, Slide, StyleOverrides } from '../../bridge/records/program'
import { getPlace } from './cursors'
import { readDocument, readInterruptedDocument } from './load'
import {
  bible,
  deck,
  held,
  notice,
  openProgram,
  output,
  screens,
  sermon,
  song,
  steer,
  video,
} from './samples.fixture'
import { useProgramStore } from './store'
import { DEFAULT_STYLE } from './style'

/**
 * Asks anew at each call: a state taken before an edit would still show the old lists of steps.
 */
const history = () => useProgramStore.temporal.getState()

describe('undo', () => {
  test('cursors, playback and measuring leave no step', () => {
    const points = { projectionType: 'points', items: ['a'] } as const
    const program = [song('a', ['1', '2']), deck('d', 2), video('v'), sermon('s', [points]), bible('b')]
    const store = openProgram({ program })
    // Runs until `navigateNext` returns something falsy, so it passes the places inside the items
    // as well as the items. Should it go on returning true at the end, the test would hang here.
    while (store.navigateNext());
    steer('v', { currentTime: 3, isPlaying: true })
    store.initBibleFrames('b', 'x', screens(2).frames)
    expect(history().pastStates).toHaveLength(0)
  })

  test('brings back the text and the cursors as they were at the edit', () => {
    const store = openProgram({ program: [song('a', ['1', '2', '3'], 1)] })
    store.renameSlide('a', 'New')
    // Moving the cursor after the rename adds no step of its own. Undo therefore goes straight
    // back to section 1, where the rename happened, and redo to section 2, where undo was called.
    store.setCurrentSection('a', 2)
    history().undo()
    expect(held().program[0]).toMatchObject({ title: 'Song a', currentSection: 1 })
    history().redo()
    expect(held().program[0]).toMatchObject({ title: 'New', currentSection: 2 })
    // Leaves one step to redo, so that the next rename has something to throw away.
    history().undo()
    store.renameSlide('a', 'Newer')
    expect(history().futureStates).toHaveLength(0)
  })

  test('goes back 50 steps, also for changes from outside the actions', () => {
    const store = openProgram({ program: [notice('a')] })
    for (let step = 0; step < 50; step++) store.renameSlide('a', `Title ${step}`)
    // The 51st change, made past the actions. With room for 50 steps the oldest, the untouched
    // notice, has fallen out, so going back 50 ends at `Title 0`, the state after the first
    // rename.
    useProgramStore.setState({ program: [] })
    expect(history().pastStates).toHaveLength(50)
    history().undo(50)
    expect(held().program[0].title).toBe('Title 0')
  })

  test('an equal copy is no change', () => {
    const store = openProgram({ program: [notice('a')], profiles: [output('p')] })
    // Clones have the same content under new references, so a comparison by identity would record
    // three steps here. The history stays empty although the programme counts as unsaved: the two
    // don't depend on each other.
    store.updateSlide('a', structuredClone(notice('a')))
    store.updateProfile('p', structuredClone(output('p')))
    store.setDefaultStyle(structuredClone(DEFAULT_STYLE))
    expect([history().pastStates.length, held().isDirty]).toEqual([0, true])
  })
})

/**
 * `fields` comes last and may be of any shape, so a case can spoil a default: `program: undefined`
 * really takes the list away.
 */
const document = (fields: object): ProgramDocument => ({
  program: [],
  defaultStyle: DEFAULT_STYLE,
  profiles: [],
  displayAssignments: {},
  ...fields,
})

describe('opening a programme', () => {
  // Each row is a name, an item as it was stored, and the fields it must have once loaded; others
  // aren't compared. Cursors are brought into range: 9 among three sections becomes 2, and -1
  // becomes 0. The text '1' isn't read as a number but gives 0. A film keeps its second 9 but no
  // longer runs.
  test.each<[string, object, object]>([
    ['a cursor past the end', song('a', ['1', '2', '3'], 9), { currentSection: 2 }],
    ['a cursor before the start', song('a', ['1'], -1), { currentSection: 0 }],
    ['a cursor that is no number', { ...song('a', ['1', '2']), currentSection: '1' }, { currentSection: 0 }],
    ['a page past the end', deck('a', 2, 7), { currentPage: 1 }],
    [
      'images out of step',
      { ...deck('a', 2), type: 'image', pages: [{ index: 4 }, { index: 4 }] },
      { pages: [{ index: 0 }, { index: 1 }] },
    ],
    ['a video never played', { ...video('a'), playbackState: undefined }, { playbackState: { volume: 1 } }],
    [
      'a film that was saved while it ran',
      { ...video('a'), playbackState: { isPlaying: true, currentTime: 9 } },
      { playbackState: { isPlaying: false, currentTime: 9 } },
    ],
    ['a reading without passages', { id: 'a', type: 'bible' }, { passages: [] }],
    ['an empty sermon', { id: 'a', type: 'sermon' }, { projectionSlides: [], manuscript: '' }],
    ['an item without an id', { ...notice(''), note: 1 }, { id: expect.stringMatching(/./), note: 1 }],
    [
      'a countdown of an earlier version',
      { id: 'a', type: 'countdown', title: '', duration: 600 },
      {
        id: 'a',
        type: 'announcement',
        title: '倒计时',
        content: '',
        widgets: [{ type: 'countdown', duration: 600, position: 'center', fontSize: 120, displayMode: 'ms' }],
      },
    ],
  ])('%s', (_name, stored, expected) => {
    openProgram({}).loadProgram(document({ program: [stored] }))
    expect(held().program[0]).toMatchObject(expected)
  })

  test('drops the null background of an item, which would look like a style of its own', () => {
    const text = { fontSize: 40 }
    const program = [
      notice('a', { style: { background: null } }),
      notice('b', { style: { background: null, text } }),
    ]
    openProgram({}).loadProgram(document({ program }))
    // Without its null background the first item has nothing left in its style, so the whole style
    // goes; the second keeps its text.
    expect(held().program.map(({ style }) => style)).toEqual([undefined, { text }])
  })

  test('a service that a power cut broke off goes on where it stood, an opened one begins anew', () => {
    // The sermon stands on its second page and the reading on the last of three screens, so a lost
    // place shows as 0 in either.
    const talk = { ...sermon('s', [{}, {}]), currentProjectionIndex: 1 }
    const stored = document({ program: [talk, bible('b', { x: screens(3, 2) })] })
    const places = () => {
      // Measures the reading again with a fresh set of screens, as an output would after a
      // restart. The place has to outlast this too, not just the reading of the document.
      held().initBibleFrames('b', 'x', screens(3).frames)
      return held().program.map((slide) => getPlace(slide))
    }
    openProgram(readInterruptedDocument(stored))
    expect(places()).toEqual([1, 2])
    // Reads the same stored document again, so that the reader is the one difference between [1,
    // 2] and [0, 0].
    openProgram(readDocument(stored))
    expect(places()).toEqual([0, 0])
  })

  test.each<[string, StyleOverrides, StyleOverrides | undefined]>([
    ['beside a text', { background: null, text: { fontSize: 40 } }, { text: { fontSize: 40 } }],
    ['alone', { background: null }, undefined],
    ['of an item', { slideOverrides: { a: { background: null } } }, undefined],
    [
      'among others',
      {
        background: { type: 'color' },
        slideOverrides: { a: { background: null, sectionOverrides: { 1: {} } } },
      },
      { background: { type: 'color' }, slideOverrides: { a: { sectionOverrides: { 1: {} } } } },
    ],
  ])('drops the null background of an output %s', (_name, stored, expected) => {
    openProgram({}).loadProgram(document({ profiles: [output('p', { styleOverrides: stored })] }))
    // Strict equality also fails on a key that is left with the value undefined. So the null
    // background must be gone as a key, and with it the overrides that it leaves empty, while the
    // empty entry of section 1 was stored that way and stays.
    expect(held().profiles[0].styleOverrides).toStrictEqual(expected)
  })

  test.each([
    ['no items', { program: undefined }],
    ['a song without sections', { program: [notice('x'), { id: 'a', type: 'lyrics' }] }],
    ['a deck without pages', { program: [{ id: 'a', type: 'ppt' }] }],
    ['a passage without verses', { program: [{ ...bible('a'), passages: [{ reference: 'John 3' }] }] }],
  ])('fails with %s and keeps the one at hand', (_name, fields) => {
    const { loadProgram } = openProgram({ program: [notice('a')], isDirty: true })
    // Kept for a comparison by identity below: loading has to check the whole document before it
    // sets anything, since even an equal new state would fail.
    const before = held()
    expect(() => loadProgram(document(fields))).toThrow(/没有流程单|不完整/)
    expect(held()).toBe(before)
  })

  test('fills in what is missing and leaves what the operator has in hand', () => {
    const store = openProgram({ program: [notice('a')], globalWidgets: [], activeProfileId: 'p' })
    store.startEditing('a')
    store.setWidgetState('w', { isRunning: true, remainingTime: 3 })
    // Has nothing but items; the cast lets it pass as a full document. The output, the widgets and
    // their running states set up above must not shine through the gaps.
    store.loadProgram({ program: [notice('b')] as Slide[] } as unknown as ProgramDocument)
    expect(held()).toMatchObject({
      defaultStyle: DEFAULT_STYLE,
      profiles: [],
      activeProfileId: null,
      widgetStates: {},
      currentIndex: 0,
      isDirty: false,
      editingSlideId: 'a',
    })
    // The widgets of the programme before must not slip into the next save of this one.
    expect(held().getProgram()).not.toHaveProperty('globalWidgets')
  })
})

test('playing from the start keeps unsaved work unsaved', () => {
  const silent = output('p', { styleOverrides: { background: null } })
  const store = openProgram({
    program: [song('a', ['1', '2'], 1), bible('b', { x: screens(3, 2) }), bible('c'), deck('d', 2, 1)],
    currentIndex: 2,
    profiles: [silent],
    overviewMode: true,
    isDirty: true,
  })
  // Puts the cursors in all items back to their first place, also in those behind and before the
  // current one. The null background of the output stays, though loading would drop it.
  store.resetToStart()
  expect(held()).toMatchObject({ currentIndex: 0, overviewMode: false, isDirty: true, profiles: [silent] })
  expect(held().program).toEqual([
    song('a', ['1', '2']),
    bible('b', { x: screens(3) }),
    bible('c'),
    deck('d', 2),
  ])
  expect(history().pastStates).toHaveLength(0)
})

test('a cleared programme is as new', () => {
  openProgram({
    program: [notice('a')],
    profiles: [output('p')],
    currentFilePath: 'sunday.qz',
    isDirty: true,
    overviewMode: true,
  }).clearProgram()
  // The mark is taken from the store itself, so this comparison says nothing about it.
  expect(held()).toEqual({ ...useProgramStore.getInitialState(), mark: held().mark })
})
