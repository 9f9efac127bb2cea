import type { ProjectionData, RunningCountdown, WidgetRuntimeState } from '../../bridge/records'

interface Running {
  readonly state: WidgetRuntimeState
  /** by a clock that nobody sets: a computer may learn the right time in the middle of a service */
  readonly since: number
}

const running = new Map<string, Running>()

/** The operator has started, paused or reset a countdown. */
export function noteWidgetState(widgetId: string, state: WidgetRuntimeState, startedAt = Date.now()): void {
  if (state.isRunning) running.set(widgetId, { state, since: performance.now() - (Date.now() - startedAt) })
  else running.delete(widgetId)
}

/** What a page shows waiting was taken back to its beginning since, with the whole service perhaps. */
export function notePageOfCountdowns({ widgets = [], widgetStates = {} }: ProjectionData): void {
  for (const { id } of widgets) if (!widgetStates[id]?.isRunning) running.delete(id)
}

/** For windows that open later: payloads only tell where a countdown started, not when. */
export function getRunningCountdowns(): RunningCountdown[] {
  return [...running].map(([widgetId, { state, since }]) => ({
    widgetId,
    state,
    startedAt: Date.now() - (performance.now() - since),
  }))
}
