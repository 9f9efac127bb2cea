/*
 * Runs stored sermons through `dropNotes` and looks at which pages are left. The first test tells
 * notes from the sermon by headings and by what was hidden; the second follows the numbers that
 * point to pages, in the item as well as in the outputs.
 */
import { expect, test } from 'vitest'
import type { SermonSlide } from '../../bridge/records/program'
import { dropNotes } from './drop-notes'
import { sermon } from './samples.fixture'

/**
 * Sets `hidden` only when it is given, so a heading without the key differs from one that was
 * shown on purpose with false.
 */
const heading = (title: string, hidden?: boolean) =>
  ({ id: title, projectionType: 'heading', title, ...(hidden !== undefined && { hidden }) }) as const
const title = { id: 'title', projectionType: 'title', title: '光' } as const

// In the first case the sermon begins at index 3: page 1 goes, page 2 stays as a note, and page 4
// stays hidden because it lies behind the beginning. In the second no heading names the sermon, so
// it begins at the first page after the notes that isn't hidden.
test.each([
  [
    'go, and those that were shown on purpose stay',
    [title, heading('讲章预备', true), heading('步骤一', false), heading('讲章正文'), heading('一', true)],
    ['光', '步骤一 note', '讲章正文', '一 hidden'],
  ],
  [
    'go where the sermon has another heading by now',
    [title, heading('讲章预备', true), heading('步骤一', true), heading('在光中行走'), heading('一', true)],
    ['光', '在光中行走', '一 hidden'],
  ],
  [
    'stay that were always shown',
    [title, heading('讲章预备'), heading('步骤一'), heading('讲章正文')],
    ['光', '讲章预备', '步骤一', '讲章正文'],
  ],
  ['are none in a sermon without a template', [heading('一', true), heading('二')], ['一 hidden', '二']],
])('of an earlier programme notes %s', (_name, projectionSlides, expected) => {
  const { program } = dropNotes({
    program: [{ ...sermon('a', []), projectionSlides } as SermonSlide],
    profiles: [],
  })
  const pages = (program[0] as SermonSlide).projectionSlides
  expect(
    pages.map(({ title, hidden, isNote }) =>
      [title, hidden && 'hidden', isNote && 'note'].filter(Boolean).join(' '),
    ),
  ).toEqual(expected)
})

test('what belongs to the pages behind them goes with these', () => {
  const projectionSlides = [title, heading('讲章预备', true), heading('讲章正文'), heading('一')]
  const look = { text: { color: '#ff0000' } }
  const { program, profiles } = dropNotes({
    program: [
      {
        ...sermon('a', []),
        projectionSlides,
        currentProjectionIndex: 3,
        _revealedCountByProjection: { 1: 2, 3: 1 },
      } as SermonSlide,
    ],
    profiles: [
      {
        id: 'hall',
        name: '',
        canvasWidth: 1920,
        canvasHeight: 1080,
        styleOverrides: { slideOverrides: { a: { sectionOverrides: { 1: {}, 3: look } } } },
      },
    ],
  })
  // Page 1 goes, so pages 0, 2 and 3 become 0, 1 and 2. What pointed to 3 now points to 2, and
  // what belonged to page 1 goes with it.
  expect(program[0]).toMatchObject({ currentProjectionIndex: 2 })
  expect((program[0] as SermonSlide)._revealedCountByProjection).toEqual({ 2: 1 })
  expect(profiles[0].styleOverrides?.slideOverrides?.a.sectionOverrides).toEqual({ 2: look })
})
