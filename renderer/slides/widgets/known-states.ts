import type { WidgetRuntimeState, WidgetStates } from '../../../bridge/records/widgets'

/**
 * A payload repeats what the operator last did to each countdown, also long after. States that say nothing new keep
 * their old record, and with it the countdown its time; a state that was pushed is a new record and counts anew.
 */
export function keepKnownStates(known: WidgetStates, incoming: WidgetStates | undefined): WidgetStates {
  const entries = Object.entries(incoming ?? {}).map(([id, state]): [string, WidgetRuntimeState] => {
    const last = Object.hasOwn(known, id) ? known[id] : undefined
    return [id, isSame(last, state) ? last! : state]
  })
  return Object.fromEntries(entries)
}

function isSame(one: WidgetRuntimeState | undefined, other: WidgetRuntimeState): boolean {
  return one?.isRunning === other.isRunning && one.remainingTime === other.remainingTime
}
