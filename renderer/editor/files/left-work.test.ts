// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import type { WorkingCopy } from '../../../bridge/records'
import { notice, openProgram } from '../../program/samples.fixture'
import { useFileState } from './file-state'
import { takeBack } from './left-work'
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
