/*
 * Checks what outputs lay over the programme and how the store edits them. The first group calls
 * `resetOverrideByPanel` directly; the others edit through the store and read the state again with
 * `held()` after the edits. Besides the resulting records they check the saved flag and, for
 * widgets and displays, the undo history.
 */
import { describe, expect, test } from 'vitest'
import type { StyleOverrides } from '../../bridge/records/program'
import type { PartialSlideStyle } from '../../bridge/records/style'
import { resetOverrideByPanel } from './profiles'
import { held, notice, openProgram, output } from './samples.fixture'
import { useProgramStore } from './store'

/**
 * One number marks each style, so an expected record shows which layer it came from.
 */
const size = (fontSize: number): PartialSlideStyle => ({ text: { fontSize } })

describe('resetting a section of the style panel', () => {
  // The blur belongs to the glass panel, the other two fields to what lies behind it: resetting
  // the background keeps the first, resetting the layout keeps the rest.
  const picture = { type: 'image', path: 'sky.jpg', glassBlur: 12 } as const
  const aligned = { text: { fontSize: 60 }, layout: { horizontalAlign: 'left', paddingTop: 10 } } as const
  test.each<[string, PartialSlideStyle, PartialSlideStyle | undefined]>([
    ['background', { background: picture }, { background: { glassBlur: 12 } }],
    ['layout', { background: picture }, { background: { type: 'image', path: 'sky.jpg' } }],
    ['background', { background: null, ...size(9) }, size(9)],
    ['layout', { background: null }, { background: null }],
    ['layout', { background: { glass: true } }, undefined],
    ['text', aligned, { layout: { paddingTop: 10 } }],
    ['layout', aligned, { text: { fontSize: 60 }, layout: { horizontalAlign: 'left' } }],
    ['transition', { transition: { duration: 9 } }, undefined],
  ])('%s of %j', (part, style, expected) => {
    // The strict comparison also fails on a field left behind holding undefined, which `toEqual`
    // would pass.
    expect(resetOverrideByPanel(style, [part])).toStrictEqual(expected)
  })
})

describe('what an output lays over the programme', () => {
  // Size 1 applies to the whole output, 2 to item a and 3 to that item's section 0.
  const full: StyleOverrides = {
    ...size(1),
    slideOverrides: { a: { ...size(2), sectionOverrides: { 0: size(3) } } },
  }
  type Edit = (store: ReturnType<typeof held>) => void
  // Each row names a rule, runs its edit on an output that starts with `full` and gives what is
  // left; undefined stands for no overrides at all.
  test.each<[string, Edit, StyleOverrides | undefined]>([
    [
      'a new style for an item leaves its sections alone',
      (store) => store.setProfileSlideOverride('p', 'a', size(5)),
      { ...size(1), slideOverrides: { a: { ...size(5), sectionOverrides: { 0: size(3) } } } },
    ],
    [
      'so does an empty one',
      (store) => store.setProfileSlideOverride('p', 'a', {}),
      { ...size(1), slideOverrides: { a: { sectionOverrides: { 0: size(3) } } } },
    ],
    [
      'a record may bring its own sections',
      (store) => store.setProfileSlideOverride('p', 'a', { sectionOverrides: {} }),
      size(1),
    ],
    ['clearing an item clears all of it', (store) => store.clearProfileSlideOverride('p', 'a'), size(1)],
    [
      'a section style goes, the item record stays',
      (store) => store.setProfileSectionOverride('p', 'a', 0),
      { ...size(1), slideOverrides: { a: size(2) } },
    ],
    [
      'a section style for an item without any',
      (store) => store.setProfileSectionOverride('p', 'b', 4, {}),
      { ...full, slideOverrides: { ...full.slideOverrides, b: { sectionOverrides: { 4: {} } } } },
    ],
    [
      'the record stays also when that was all it had',
      (store) => {
        // Taking the only section style off again leaves an empty record for b, not none.
        store.setProfileSectionOverride('p', 'b', 4, size(5))
        store.setProfileSectionOverride('p', 'b', 4)
      },
      { ...full, slideOverrides: { ...full.slideOverrides, b: {} } },
    ],
    ['nothing to clear', (store) => store.setProfileSectionOverride('p', 'b', 4), full],
    [
      'the general style goes, the items stay',
      (store) => store.clearProfileStyleOverrides('p'),
      { slideOverrides: full.slideOverrides },
    ],
    ['everything goes', (store) => store.clearAllProfileOverrides('p'), undefined],
    [
      'an empty record is none',
      (store) => store.updateProfileStyleOverrides('p', { slideOverrides: {} }),
      undefined,
    ],
    [
      'resetting the general text',
      (store) => store.resetProfileStyleParts('p', ['text']),
      { slideOverrides: full.slideOverrides },
    ],
    [
      "resetting an item's text",
      (store) => store.resetProfileSlideStyleParts('p', 'a', ['text']),
      { ...size(1), slideOverrides: { a: { sectionOverrides: { 0: size(3) } } } },
    ],
  ])('%s', (_name, edit, expected) => {
    edit(openProgram({ program: [notice('a')], profiles: [output('p', { styleOverrides: full })] }))
    expect(held().profiles[0].styleOverrides).toStrictEqual(expected)
    // A missing field and one holding undefined read alike above, so the key itself is checked.
    expect('styleOverrides' in held().profiles[0]).toBe(expected !== undefined)
    // Holds for the row with nothing to clear too, although its overrides come out equal.
    expect(held().isDirty).toBe(true)
  })
})

test('outputs are copied, moved and removed', () => {
  const hall = output('hall', { name: 'Main', styleOverrides: size(9) })
  const store = openProgram({
    profiles: [hall, output('stage')],
    activeProfileId: 'hall',
    displayAssignments: { hall: 7 },
  })
  // An unknown id changes nothing. This has to run before the first real edit, or the flag would
  // prove nothing.
  store.duplicateProfile('gone')
  expect(held().isDirty).toBe(false)
  store.duplicateProfile('hall')
  expect(held().profiles[1]).toEqual({ ...hall, id: held().profiles[1].id, name: 'Main (副本)' })
  // There is no place 9 among three outputs, so nothing moves. Had Main gone to the end here, the
  // next call would leave it in the middle.
  store.reorderProfiles(0, 9)
  store.reorderProfiles(0, 2)
  expect(held().profiles.map((profile) => profile.name)).toEqual(['Main (副本)', 'stage', 'Main'])
  store.removeProfile('hall')
  // Removing the active output leaves none active, but its display stays assigned.
  expect([held().activeProfileId, held().displayAssignments]).toEqual([null, { hall: 7 }])
})

test('widgets and displays are saved but not undone', () => {
  const store = openProgram({ program: [notice('a')], displayAssignments: { stage: 1 } })
  store.addGlobalWidget({ type: 'date', position: 'center' })
  const [{ id }] = held().globalWidgets
  // The spread gets a foreign id past the type check; the widget must keep its own.
  store.updateGlobalWidget(id, { ...{ id: 'other' }, offsetX: 4 })
  store.updateDisplayAssignment('__default__', 5)
  store.updateDisplayAssignment('stage', null)
  expect(held().globalWidgets).toEqual([{ id, type: 'date', position: 'center', offsetX: 4 }])
  expect(held().displayAssignments).toEqual({ __default__: 5 })
  expect(held().isDirty).toBe(true)
  const { getState } = useProgramStore.temporal
  // None of the edits above left an undo step; a widget added to an item leaves one.
  expect(getState().pastStates).toHaveLength(0)
  store.addSlideWidget('a', { type: 'date', position: 'center' })
  expect(getState().pastStates).toHaveLength(1)
})
