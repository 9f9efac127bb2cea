import type { RunningCountdown, WidgetRuntimeState } from '../../bridge/records'

const running = new Map<string, RunningCountdown>()

/** The operator has started, paused or reset a countdown. */
export function noteWidgetState(widgetId: string, state: WidgetRuntimeState): void {
  if (state.isRunning) running.set(widgetId, { widgetId, state, startedAt: Date.now() })
  else running.delete(widgetId)
}

/** For windows that open later: payloads only tell where a countdown started, not when. */
export function getRunningCountdowns(): RunningCountdown[] {
  return [...running.values()]
}
