/*
 * Checks that what was set on pages survives when they are made anew from a changed text. The
 * first table goes through carryOver, which has to find each earlier page's heir before it hands
 * on the hidden state; the later tests call mergeSlideUserState directly, where equal ids alone
 * connect old and new pages.
 */
import { expect, test } from 'vitest'
import type { SermonProjectionSlide } from '../../bridge/records/program'
import { carryOver, mergeSlideUserState } from './merge-pages'
import { generateStableSlideId } from './projection-slides'

const style = { text: { color: '#fff' } }

const page = (
  text: string,
  pmPos: number,
  state: Partial<SermonProjectionSlide> = {},
): SermonProjectionSlide => ({
  id: generateStableSlideId('heading', pmPos, text),
  projectionType: 'heading',
  title: text,
  pmPos,
  ...state,
})
const part = (index: number, state: Partial<SermonProjectionSlide> = {}): SermonProjectionSlide => ({
  id: `sp_verse_9_${index}`,
  projectionType: 'verse',
  pmPos: 9,
  splitPageIndex: index,
  splitPageTotal: 3,
  ...state,
})
const pinned = (pmPos: number): SermonProjectionSlide => ({
  id: `sp_custom_${pmPos}_1`,
  projectionType: 'custom',
  pmPos,
})

// `hidden` names the pages that must be hidden afterwards, A with its position since several share
// that name. In the cut, matching from the end pairs D and then the hidden A at 13 with the one at
// 5. 神是光 is known by its letters: with the line break that ends the title, 4 of 5 are kept, or
// 0.8, where 0.5 is enough.
test.each<[name: string, before: SermonProjectionSlide[], after: SermonProjectionSlide[], hidden: string]>([
  [
    'a letter typed before them',
    [page('A', 1), page('B', 9, { hidden: true })],
    [page('A', 2), page('B', 10)],
    'B',
  ],
  ['their own words', [page('A', 1), page('B', 9, { hidden: true })], [page('A', 1), page('Bb', 9)], 'Bb'],
  [
    'another of the same name before them',
    [page('A', 1), page('A', 9, { hidden: true })],
    [page('A', 1), page('A', 5), page('A', 13)],
    'A13',
  ],
  [
    'a cut that leaves them in the very place of another',
    [page('C', 1), page('A', 5), page('B', 9), page('A', 13, { hidden: true }), page('D', 17)],
    [page('B', 1), page('A', 5), page('D', 9)],
    'A5',
  ],
  [
    'a word above them and one of their own',
    [page('A', 1), page('神就是光', 9, { hidden: true }), page('C', 20)],
    [page('A', 1), page('新的', 9), page('神是光', 14), page('C', 25)],
    '神是光',
  ],
  [
    'a word above them and another heading in their place',
    [page('A', 1), page('神就是光', 9, { hidden: true }), page('C', 20)],
    [page('A', 1), page('承认', 12), page('C', 21)],
    '承认',
  ],
  ['their end', [page('A', 1), page('B', 9, { hidden: true })], [page('A', 1)], ''],
])('pages stay hidden through %s', (_name, before, after, hidden) => {
  const merged = carryOver(after, before)
  // Ids and order are those of the new pages: an earlier page without an heir must not come back.
  expect(merged.map(({ id }) => id)).toEqual(after.map(({ id }) => id))
  expect(
    merged
      .filter((page) => page.hidden)
      .map(({ title, pmPos }) => (title === 'A' ? `A${pmPos}` : title))
      .join(),
  ).toBe(hidden)
})

test('the parts of a passage share a look, and keep hidden what was hidden of them', () => {
  // The look set on one part goes to all parts at position 9, while hidden stays with the one id
  // that had it.
  const before = [part(0), part(1, { style, hidden: true }), part(2)]
  expect(mergeSlideUserState([part(0), part(1), part(2)], before)).toEqual([
    part(0, { style }),
    part(1, { style, hidden: true }),
    part(2, { style }),
  ])
})

test('pinned pages come after what is made at the same place', () => {
  // Pinned pages are added behind the others and then sorted by position. The sort is stable, so
  // the heading at 9 stays before the pinned page at 9.
  const merged = mergeSlideUserState([page('A', 1), page('B', 9), page('C', 12)], [pinned(9)])
  expect(merged.map(({ pmPos, projectionType }) => `${projectionType} ${pmPos}`)).toEqual([
    'heading 1',
    'heading 9',
    'custom 9',
    'heading 12',
  ])
  expect(mergeSlideUserState([], [])).toEqual([])
})
