// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import type { WorkingCopy } from '../../../bridge/records'
import { useAuthStore } from '../../cloud/auth'
import { notice, openProgram } from '../../program/samples.fixture'
import { useFileState } from './file-state'
import { askAboutLeftWork, takeBack } from './left-work'
import { readWorkingCopy, type UnsavedWork } from './unsaved-work'

test.each([true, false])(
  'what couldn’t be drawn, and what was opened behind the question, is kept when another programme is taken back (left in the open one: %s)',
  async (isOpenOne) => {
    const aside: string[] = []
    const calls: string[] = []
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
    const undrawn: UnsavedWork = { copy: readWorkingCopy(), savedAt: 1 }
    openProgram({ program: [notice('opened')], isDirty: true, mark: 'opened' })
    useFileState.setState({ unsavedWork: [undrawn, left] })
    await takeBack(left)
    expect(useFileState.getState().unsavedWork).toEqual([])
    expect(aside).toEqual(['opened', 'undrawn'])
    if (isOpenOne) expect(calls).toEqual(['aside', 'aside', 'settle'])
  },
)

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
    useFileState.setState({ unsavedWork: [], leftWork: null })
    useAuthStore.setState({ isAuthenticated: true })
    const keepLeft = vi.fn(async () => {})
    vi.stubGlobal('workingCopy', { listLeft: async () => [left], keepLeft })
    await askAboutLeftWork()
    const { unsavedWork, leftWork } = useFileState.getState()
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
