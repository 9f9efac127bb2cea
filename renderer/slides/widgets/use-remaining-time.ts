import { useEffect, useReducer, useRef } from 'react'
import type { RunningCountdown, WidgetRuntimeState, WidgetStates } from '../../../bridge/records/widgets'

/**
 * When each state began to count here. Kept beside the record instead of in a component, so that a countdown is still
 * right when its page comes back.
 */
const startTimes = new WeakMap<WidgetRuntimeState, number>()

/** Lets a countdown run that nobody sees yet. `startedAt`: milliseconds since 1970. */
export function countUnseen(state: WidgetRuntimeState, startedAt = Date.now()): void {
  if (!startTimes.has(state)) startTimes.set(state, performance.now() - (Date.now() - startedAt))
}

/** The seconds left of a countdown that was started here, or that this page has joined. */
export function readRemainingTime(state: WidgetRuntimeState): number {
  const startedAt = state.isRunning ? startTimes.get(state) : undefined
  return startedAt === undefined ? state.remainingTime : remainingTime(state, startedAt)
}

/** For a page that starts while countdowns run. */
export function joinCountdowns(countdowns: readonly RunningCountdown[]): WidgetStates {
  for (const { state, startedAt } of countdowns) countUnseen(state, startedAt)
  return Object.fromEntries(countdowns.map(({ widgetId, state }) => [widgetId, state]))
}

/**
 * The seconds left of a countdown, from the moment its state was first seen. Taken from the clock, not from a count
 * of ticks: browsers slow the timers of covered windows down.
 */
export function useRemainingTime(state: WidgetRuntimeState): number {
  const [, redraw] = useReducer((count: number) => count + 1, 0)
  const ticking = useRef<number | undefined>(undefined)
  const startedAt = state.isRunning ? startTime(state, ticking.current) : undefined
  const remaining = startedAt === undefined ? state.remainingTime : remainingTime(state, startedAt)
  const tickingSince = remaining > 0 ? startedAt : undefined

  useEffect(() => {
    ticking.current = tickingSince
    if (tickingSince === undefined) return
    // Drawn again after every tick, which sets the next one. Reckoned from the second on show: timers also fire a
    // fraction early, and the time up to the second after it would then be a second too long.
    const secondsShown = state.remainingTime - remaining
    const nextSecond = tickingSince + 1000 * (secondsShown + 1)
    const timer = setTimeout(redraw, nextSecond - performance.now())
    return () => clearTimeout(timer)
  })

  return remaining
}

/** A state that arrives while the countdown runs keeps its rhythm. */
function startTime(state: WidgetRuntimeState, tickingSince: number | undefined): number {
  const known = startTimes.get(state)
  if (known !== undefined) return known
  const now = performance.now()
  const start = tickingSince === undefined ? now : now - ((now - tickingSince) % 1000)
  startTimes.set(state, start)
  return start
}

function remainingTime(state: WidgetRuntimeState, startedAt: number): number {
  const passed = Math.floor((performance.now() - startedAt) / 1000)
  return Math.max(0, state.remainingTime - passed)
}
