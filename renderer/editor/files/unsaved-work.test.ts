// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import type { WorkingCopy } from '../../../bridge/records'
import type { Slide } from '../../../bridge/records/program'
import { getPlace } from '../../program/cursors'
import { hallAt } from '../../program/hall'
import { notice, openProgram, song } from '../../program/samples.fixture'
import { useProgramStore } from '../../program/store'
import { changeDraft } from '../items/form-drafts'
import { dropUnsavedWork, isWorthAsking, readWorkingCopy, takeUnsavedWork } from './unsaved-work'

test('a cloud file whose changes are dropped after a power cut is free for others again', async () => {
  const send = vi.fn<typeof fetch>(async () => Response.json({ success: true }))
  vi.stubGlobal('fetch', send)
  vi.stubGlobal('environment', { platformApiUrl: 'https://cloud.test' })
  vi.stubGlobal('authAPI', { getToken: async () => 'abc' })
  vi.stubGlobal('workingCopy', { settleLeft: async () => {} })
  openProgram({ program: [notice('a')], isDirty: true })
  const cloudFile = { spaceId: 's1', fileId: 'f1', fileName: '主日.qz', version: 2, lock: null }

  await dropUnsavedWork({ copy: { ...readWorkingCopy(), cloudFile }, savedAt: 0, isLeft: true })
  await vi.waitFor(() =>
    expect(send.mock.lastCall).toMatchObject([
      'https://cloud.test/api/spaces/s1/files/f1/lock',
      { method: 'DELETE' },
    ]),
  )
})

test('the editor knows of the countdowns that go on with the screens after a crash', async () => {
  vi.stubGlobal('workingCopy', { settleLeft: async () => {} })
  openProgram({ program: [notice('a')], isDirty: true })
  const running = { isRunning: true, remainingTime: 600 }
  const countdowns = [{ widgetId: 'until-ten', state: running, startedAt: Date.now() - 60_000 }]
  const widgetStates = { 'until-ten': running, over: running }

  const hall = { ...hallAt(useProgramStore.getState()), widgetStates }
  const copy = { ...readWorkingCopy(), hall, widgetStates, countdowns }
  await takeUnsavedWork({ copy, savedAt: 0, isLeft: true, hasScreens: true })
  const now = useProgramStore.getState()
  expect([now.widgetStates, now.hall?.widgetStates]).toEqual([
    { 'until-ten': running },
    { 'until-ten': running },
  ])
})

test('at the next start songs that were over begin anew, and others go on where they were', async () => {
  const program = [song('over', ['1', '2'], 1), song('half-way', ['1', '2', '3'], 1), notice('now')]
  openProgram({ program, seenToEnd: ['over'], currentIndex: 2 })
  const copy = JSON.parse(JSON.stringify(readWorkingCopy()))
  openProgram({})
  await takeUnsavedWork({ copy, savedAt: 0, isLeft: true })
  const { setCurrentIndex } = useProgramStore.getState()
  for (const index of [0, 1]) setCurrentIndex(index)
  expect(useProgramStore.getState().program.map((slide) => getPlace(slide))).toEqual([0, 1, 0])
})

const verse = { reference: '约翰福音 3:16', verses: [] }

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
  openProgram({ program: [], isDirty: false, ...state })
  if (form) changeDraft(form, () => ({ fields }))
  const copy = readWorkingCopy()
  expect(isWorthAsking({ copy, savedAt: 0 })).toBe(isAsked)
  // Versions before this one called everything in a form loose words.
  expect(isWorthAsking({ copy: { ...copy, hasLooseWords: true }, savedAt: 0 })).toBe(isAsked)
})

test('what of a left copy can’t be read stays in the copy, which is offered back again', async () => {
  const aside: WorkingCopy[] = []
  const setAside = (copy: WorkingCopy) => aside.push(copy)
  vi.stubGlobal('workingCopy', { settleLeft: async () => {}, setAside })
  openProgram({ program: [notice('a')], isDirty: true })
  const copy = readWorkingCopy()
  const odd = { ...notice('b'), content: { zh: '平安' } } as unknown as Slide
  const left = { ...copy, document: { ...copy.document, program: [odd] } }
  await takeUnsavedWork({ copy: left, savedAt: 0, isLeft: true })
  expect(useProgramStore.getState().program).toMatchObject([{ id: 'b', content: '' }])
  expect(aside).toMatchObject([{ document: { program: [odd] } }])
  expect(aside[0].mark).not.toBe(copy.mark)
})
