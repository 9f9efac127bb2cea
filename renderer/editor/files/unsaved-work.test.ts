// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { held, notice, openProgram } from '../../program/samples.fixture'
import { changeDraft } from '../items/form-drafts'
import { isWorthAsking, readWorkingCopy, restoreWorkingCopy } from './unsaved-work'

/**
 * A reference is enough to count as a passage, even with no verses loaded.
 */
const verse = { reference: '约翰福音 3:16', verses: [] }

// Each row gives the expected answer, the store state and, where a form matters, its key and
// fields. The key is 'new …' for a form that creates an item, or the id of the item being edited.
// Rows without `isDirty` can only be asked about because of words in a form. An output alone makes
// a changed programme worth asking about, since `isBlank` counts profiles as well as items.
test.each<[name: string, isAsked: boolean, state: object, form?: string, fields?: Record<string, unknown>]>([
  ['a programme of no items', false, { program: [], isDirty: true }],
  [
    'an output without a programme',
    true,
    { program: [], profiles: [{ id: 'stage', name: '返送' }], isDirty: true },
  ],
  ['a changed programme', true, { program: [notice('a')], isDirty: true }],
  [
    'the version of no passages',
    false,
    {},
    'new bible',
    { versionId: 'KJV', style: { text: { fontSize: 9 } } },
  ],
  ['a passage', true, {}, 'new bible', { versionId: 'KJV', passages: [verse] }],
  ['blanks', false, {}, 'new lyrics', { title: ' ', lyrics: '\n' }],
  ['one word', true, {}, 'new lyrics', { lyrics: '光' }],
  ['a film’s volume', false, {}, 'new video', { volume: 0.5, muted: true }],
  ['a picture', true, {}, 'new image', { list: { pages: [{ imagePath: '/a.png' }], currentPage: 0 } }],
  [
    'a song that was taken back',
    false,
    { program: [notice('a')], editingSlideId: 'a' },
    'a',
    { replaced: [{}] },
  ],
  ['a film whose form was looked at', false, { program: [notice('a')] }, 'a', { duration: 240 }],
  ['words that were left in an edit', true, { program: [notice('a')] }, 'a', { content: '' }],
  ['words taken out of an item', true, { program: [notice('a')], editingSlideId: 'a' }, 'a', { content: '' }],
])('of %s that a run has left, the next start asks: %s', (_name, isAsked, state, form?, fields = {}) => {
  // The row's state is spread last, so a row is clean unless it says otherwise.
  openProgram({ program: [], isDirty: false, ...state })
  if (form) changeDraft(form, () => ({ fields }))
  const copy = readWorkingCopy()
  // With neither screens nor phones given, the answer rests on the copy alone.
  expect(isWorthAsking({ copy, savedAt: 0 })).toBe(isAsked)
  // Versions before this one called everything in a form loose words.
  expect(isWorthAsking({ copy: { ...copy, hasLooseWords: true }, savedAt: 0 })).toBe(isAsked)
})

test('a program that ends with its overview open comes back at the item that was chosen', () => {
  openProgram({ program: [notice('a'), notice('b')], currentIndex: 1 })
  held().toggleOverviewMode()
  // A working copy has no countdowns of its own, but restoring joins them into the widget states,
  // so an empty list is added.
  restoreWorkingCopy({ ...readWorkingCopy(), countdowns: [] })
  expect(held().currentIndex).toBe(1)
})
