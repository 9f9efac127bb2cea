/*
 * Shifts the clock eight hours either way and checks the start time against both readings.
 */
import { expect, test, vi } from 'vitest'

test.each([
  ['forward', 8],
  ['back', -8],
])('a clock set %s after the start makes no file of this run look old', async (_way, hours) => {
  // Loaded before the clock is faked, so its first reading is real.
  const { getStartTime } = await import('./start-time')
  const before = Date.now()
  vi.useFakeTimers({ toFake: ['Date'], now: before + hours * 3_600_000 })
  const after = Date.now()
  expect(getStartTime()).toBeLessThanOrEqual(Math.min(before, after))
  vi.useRealTimers()
})
