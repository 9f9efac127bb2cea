/*
 * Checks that what a late window gets to see is up to date, by running LastPage and the shared
 * list of running countdowns on fake timers. Each test makes its own LastPage, but the countdowns
 * live in their module and pass from one test to the next, so the order of the tests matters.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ProjectionData, VideoPlaybackState } from '../../bridge/records'
import { LastPage } from './last-page'
import { getRunningCountdowns, notePageOfCountdowns, noteWidgetState } from './running-countdowns'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const film: VideoPlaybackState = {
  isPlaying: true,
  currentTime: 10,
  duration: 60,
  volume: 1,
  playbackRate: 2,
  muted: false,
}
const page = (more: Partial<ProjectionData>) => ({ type: 'video', title: '见证', ...more }) as ProjectionData

test('a window that returns finds the film where the others have it', () => {
  const last = new LastPage()
  last.show(page({ videoState: { ...film, isPlaying: false, currentTime: 0 } }))
  vi.advanceTimersByTime(5000)
  expect(last.read()?.videoState?.currentTime).toBe(0)
  last.takeVideoState(film)
  vi.advanceTimersByTime(5000)
  // Only the 5 s since takeVideoState count, at double speed: 10 + 2 × 5 = 20.
  expect(last.read()?.videoState).toEqual({ ...film, currentTime: 20 })
  vi.advanceTimersByTime(60_000)
  // 65 s at double speed would lead from 10 to 140, so the position stops at the duration.
  expect(last.read()?.videoState?.currentTime).toBe(60)
})

test('a countdown started after its page was projected runs in a window that returns, too', () => {
  const last = new LastPage()
  const [waiting, running] = [false, true].map((isRunning) => ({ isRunning, remainingTime: 600 }))
  last.show(page({ type: 'announcement', widgetStates: { start: waiting, break: waiting } }))
  last.takeWidgetState('start', running)
  expect(last.read()?.widgetStates).toEqual({ start: running, break: waiting })
})

test('a countdown runs on while others come, and no longer when a page shows it waiting', () => {
  const widgets = [{ type: 'countdown', id: 'start' }] as unknown as ProjectionData['widgets']
  const runs = () => getRunningCountdowns().some(({ widgetId }) => widgetId === 'start')
  noteWidgetState('start', { isRunning: true, remainingTime: 600 })
  // A page without the widget leaves its countdown alone. Only one that has the widget, but no
  // running state for it, ends it.
  notePageOfCountdowns(page({ widgets: [], widgetStates: {} }))
  notePageOfCountdowns(page({ widgets, widgetStates: { start: { isRunning: true, remainingTime: 600 } } }))
  expect(runs()).toBe(true)
  notePageOfCountdowns(page({ widgets, widgetStates: {} }))
  expect(runs()).toBe(false)
})

test('a clock that is set in the middle of a service moves no film and no countdown', () => {
  const last = new LastPage()
  last.show(page({ videoState: film }))
  noteWidgetState('w', { isRunning: true, remainingTime: 600 })
  vi.setSystemTime(Date.now() + 3_600_000)
  vi.advanceTimersByTime(5000)
  expect(last.read()?.videoState?.currentTime).toBe(20)
  // The start time has to move with the clock, or this would be 3,605,000. The first entry is 'w'
  // because the test before has ended 'start'.
  expect(Date.now() - getRunningCountdowns()[0].startedAt).toBe(5000)
})
