// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { notice, openProgram } from '../../program/samples.fixture'
import { useProgramStore } from '../../program/store'
import { dropUnsavedWork, readWorkingCopy, takeUnsavedWork } from './unsaved-work'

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

  const copy = { ...readWorkingCopy(), widgetStates, countdowns }
  await takeUnsavedWork({ copy, savedAt: 0, isLeft: true, hasScreens: true })
  expect(useProgramStore.getState().widgetStates).toEqual({ 'until-ten': running })
})
