import { useCallback } from 'react'
import { create } from 'zustand'
import { without } from '../../program/plain-data'
import { expectAtForm } from './form-drafts'

interface Task {
  /** how far it is, as its form shows it */
  readonly state: unknown
  isAwaited(): boolean
}

const useTasks = create<Readonly<Record<string, Task>>>(() => ({}))

export interface RunningTask<State> {
  /** false once the form was finished or given up: what arrives then belongs to nobody */
  isAwaited(): boolean
  tell(state: State): void
  end(): void
}

/**
 * Files on their way into a form, one task at a time. It goes on while the form is out of sight, and is seen again by
 * whoever comes back.
 */
export function useFormTask<State>(key: string) {
  const running = useTasks((tasks) => tasks[key])
  const begin = useCallback(
    (state: State): RunningTask<State> | null => {
      if (useTasks.getState()[key]?.isAwaited()) return null
      const isAwaited = expectAtForm(key)
      const isOwn = () => useTasks.getState()[key]?.isAwaited === isAwaited
      const tell = (now: State) => useTasks.setState({ [key]: { state: now, isAwaited } })
      tell(state)
      return {
        isAwaited,
        tell: (now) => isOwn() && tell(now),
        end: () => isOwn() && useTasks.setState((tasks) => without(tasks, key), true),
      }
    },
    [key],
  )
  return { state: running?.isAwaited() ? (running.state as State) : null, begin }
}
