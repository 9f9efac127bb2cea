// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import type { WorkingCopy } from '../../../bridge/records'
import type { Slide } from '../../../bridge/records/program'
import { useAuthStore } from '../../cloud/auth'
import { getPlace } from '../../program/cursors'
import { hallAt } from '../../program/hall'
import { notice, openProgram, song } from '../../program/samples.fixture'
import { useProgramStore } from '../../program/store'
import { useFileState } from './file-state'
import { askAboutLeftWork, dropUnsavedWork, takeBack, takeUnsavedWork } from './left-work'
import { readWorkingCopy, type UnsavedWork } from './unsaved-work'

// The two cases take different ways through `takeBack`: work of the open one goes through
// `takeUnsavedWork`, work that was set aside through `bringBack`.
test.each([true, false])(
  'what couldn’t be drawn, and what was opened behind the question, is kept when another programme is taken back (left in the open one: %s)',
  async (isOpenOne) => {
    const aside: string[] = []
    const calls: string[] = []
    // The copies are read right after each programme is opened, while it is still the one at hand.
    // The last one, 'opened', stays there and is what the restore has to make room for.
    openProgram({ program: [notice('left')], isDirty: true, mark: 'left' })
    const left: UnsavedWork = {
      copy: readWorkingCopy(),
      savedAt: 0,
      isLeft: true,
      ...(!isOpenOne && { isSetAside: true }),
    }
    vi.stubGlobal('workingCopy', {
      settleLeft: async () => void calls.push('settle'),
      keepLeft: async () => {},
      keep: () => {},
      forgetSetAside: async () => {},
      findSetAside: async () => ({ ...left.copy, countdowns: [] }),
      setAside: (copy: WorkingCopy) => {
        aside.push(copy.mark)
        calls.push('aside')
      },
    })
    openProgram({ program: [notice('undrawn')], isDirty: true, mark: 'undrawn' })
    // Without `isLeft` this counts as undrawn, and `keepUndrawn` puts it aside. Left work is
    // skipped there.
    const undrawn: UnsavedWork = { copy: readWorkingCopy(), savedAt: 1 }
    openProgram({ program: [notice('opened')], isDirty: true, mark: 'opened' })
    useFileState.setState({ unsavedWork: [undrawn, left] })
    await takeBack(left)
    expect(useFileState.getState().unsavedWork).toEqual([])
    // The programme at hand goes first, then the undrawn one. In the open case `keepUndrawn` runs
    // twice, but by the second time `unsavedWork` is empty, so nothing is kept double.
    expect(aside).toEqual(['opened', 'undrawn'])
    // Both have to be put away before the left copy is settled. The other case doesn't pass
    // through `takeUnsavedWork`, where this order is laid down.
    if (isOpenOne) expect(calls).toEqual(['aside', 'aside', 'settle'])
  },
)

// Each row gives what is open today, what more is known of the left work, and the signs expected.
// In the last row `hasScreens` counts as broken off, so `keepLeft` isn't called and 'in the menu'
// is missing.
test.each([
  ['nothing was opened', [], {}, 'question'],
  ['a file was opened', [notice('today')], {}, 'notice, in the menu'],
  [
    'a file was opened after the app had died in the service',
    [notice('today')],
    { hasScreens: true },
    'notice',
  ],
])(
  'last Sunday’s changes never lie over what somebody has opened: %s',
  async (_name, program, more, told) => {
    openProgram({ program: [notice('last week')], isDirty: true, mark: 'last week' })
    const left = { copy: readWorkingCopy(), savedAt: 0, ...more }
    openProgram({ program, mark: 'today' })
    // The store outlives a case. A `leftWork` from the row before would bear the same mark, and
    // `tellOfLeftWork` would return without telling anything.
    useFileState.setState({ unsavedWork: [], leftWork: null })
    // The notice is only given to somebody who is signed in.
    useAuthStore.setState({ isAuthenticated: true })
    const keepLeft = vi.fn(async () => {})
    vi.stubGlobal('workingCopy', { listLeft: async () => [left], keepLeft })
    await askAboutLeftWork()
    const { unsavedWork, leftWork } = useFileState.getState()
    // A sign counts when its value is truthy. In the first row these are 1, null and 0, which
    // leaves 'question'.
    const signs = {
      question: unsavedWork.length,
      notice: leftWork,
      'in the menu': keepLeft.mock.calls.length,
    }
    expect(
      Object.entries(signs)
        .flatMap(([sign, isThere]) => (isThere ? sign : []))
        .join(', '),
    ).toBe(told)
  },
)

test('a cloud file whose changes are dropped after a power cut is free for others again', async () => {
  const send = vi.fn<typeof fetch>(async () => Response.json({ success: true }))
  vi.stubGlobal('fetch', send)
  vi.stubGlobal('environment', { platformApiUrl: 'https://cloud.test' })
  vi.stubGlobal('authAPI', { getToken: async () => 'abc' })
  vi.stubGlobal('workingCopy', { settleLeft: async () => {} })
  openProgram({ program: [notice('a')], isDirty: true })
  const cloudFile = { spaceId: 's1', fileId: 'f1', fileName: '主日.qz', version: 2, lock: null }

  // Without `isSetAside` the early return is passed, and the lock of the cloud file is given back.
  await dropUnsavedWork({ copy: { ...readWorkingCopy(), cloudFile }, savedAt: 0, isLeft: true })
  // `dropUnsavedWork` doesn't wait for the lock, so the request may still be on its way when it
  // returns.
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
  const paused = { isRunning: false, remainingTime: 240 }
  // `over` claims to be running, but `countdowns` has no entry for it, so it is to be gone
  // afterwards. `paused` needs no entry and stays.
  const widgetStates = { 'until-ten': running, over: running, paused }

  // The same states lie in the copy and in its hall, and both have to be cleared of what has run
  // out.
  const hall = { ...hallAt(useProgramStore.getState()), widgetStates }
  const copy = { ...readWorkingCopy(), hall, widgetStates, countdowns }
  await takeUnsavedWork({ copy, savedAt: 0, isLeft: true, hasScreens: true })
  const now = useProgramStore.getState()
  expect([now.widgetStates, now.hall?.widgetStates]).toEqual([
    { 'until-ten': running, paused },
    { 'until-ten': running, paused },
  ])
})

test.each([true, false])(
  'after a crash phones see the page again, also beside a screen (%s)',
  async (hasScreens) => {
    const updateProjectorState = vi.fn(async () => {})
    vi.stubGlobal('sync', { updateProjectorState, updateProjectorStateForProfile: async () => {} })
    vi.stubGlobal('workingCopy', { settleLeft: async () => {}, keepLeft: async () => {} })
    openProgram({ program: [notice('a')] })
    const copy = { ...readWorkingCopy(), hall: hallAt(useProgramStore.getState()) }
    // `hasPhones` alone has to lead to `showToPhones`, whatever `hasScreens` says. Without
    // `isLeft` nothing is put aside first.
    await takeBack({ copy, savedAt: 0, hasScreens, hasPhones: true })
    expect(updateProjectorState).toHaveBeenCalledWith(expect.objectContaining({ title: 'Notice a' }))
  },
)

test('at the next start songs that were over begin anew, and others go on where they were', async () => {
  // Places count from 0: 'over' stands on the last of its two sections, 'half-way' on the second
  // of three. So the first goes back to 0 and the other keeps 1.
  const program = [song('over', ['1', '2'], 1), song('half-way', ['1', '2', '3'], 1), notice('now')]
  openProgram({ program }).setCurrentIndex(2)
  // Leaves plain data that shares no object with the store.
  const copy = JSON.parse(JSON.stringify(readWorkingCopy()))
  // Empties the editor, so the places checked below can only come from the copy.
  openProgram({})
  await takeUnsavedWork({ copy, savedAt: 0, isLeft: true })
  expect(useProgramStore.getState().program.map((slide) => getPlace(slide))).toEqual([0, 1, 0])
})

test('what of a left copy can’t be read stays in the copy, which is offered back again', async () => {
  const aside: WorkingCopy[] = []
  const setAside = (copy: WorkingCopy) => aside.push(copy)
  vi.stubGlobal('workingCopy', { settleLeft: async () => {}, setAside })
  openProgram({ program: [notice('a')], isDirty: true })
  const copy = readWorkingCopy()
  // An object stands where the content should be text, which the type forbids; hence the cast.
  const odd = { ...notice('b'), content: { zh: '平安' } } as unknown as Slide
  const left = { ...copy, document: { ...copy.document, program: [odd] } }
  await takeUnsavedWork({ copy: left, savedAt: 0, isLeft: true })
  expect(useProgramStore.getState().program).toMatchObject([{ id: 'b', content: '' }])
  // The programme at hand gets an empty text for it, while the copy put aside still holds the item
  // as it was found.
  expect(aside).toMatchObject([{ document: { program: [odd] } }])
  // A mark of its own tells this copy apart from the one it was made from.
  expect(aside[0].mark).not.toBe(copy.mark)
})
