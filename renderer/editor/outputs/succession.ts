import { DEFAULT_OUTPUT } from '../../../bridge/records/program'
import { getOutputIds, type OutputPlan } from './placement'

interface OpenWindow {
  readonly id: string
  readonly displayId: number
}

/** A window on a display without an output of its own; it shows the built-in one. */
const plainWindowId = (displayId: number) => `__display_${displayId}`
export const isPlainWindow = (id: string) => id.startsWith('__display_')

interface Circumstances {
  readonly isNewProgram: boolean
  readonly connected: ReadonlySet<number>
  /** by its name now: the output that a window was opened as, before another programme renamed it */
  readonly origins?: ReadonlyMap<string, string>
}

/**
 * As which outputs the open windows go on when the programme has changed, from their old names to new ones. What a
 * display shows is up to the programme's output for that display, else to the built-in one. An output of the same
 * programme stays as it is for as long as it exists.
 */
export function findSuccessors(
  windows: readonly OpenWindow[],
  plan: OutputPlan,
  { isNewProgram, connected, origins }: Circumstances,
): Readonly<Record<string, string>> {
  const { displayAssignments } = plan
  const ids = getOutputIds(plan)
  const successors = new Map<OpenWindow, string>()
  const isTaken = (id: string) => [...successors.values()].includes(id)
  const settle = (choose: (window: OpenWindow) => string | undefined) => {
    for (const window of windows) {
      const id = successors.has(window) ? undefined : choose(window)
      if (id !== undefined && !isTaken(id)) successors.set(window, id)
    }
  }

  const isOwn = (id: string) => id !== DEFAULT_OUTPUT && ids.includes(id)
  if (!isNewProgram) settle(({ id }) => (isOwn(id) ? id : undefined))
  const ownersOf = (displayId: number) => ids.filter((id) => displayAssignments[id] === displayId)
  settle(({ id, displayId }) => ownersOf(displayId).find((owner) => owner === id))
  settle(({ displayId }) => ownersOf(displayId).find((owner) => !isTaken(owner)))
  // It was here before: deleted by mistake perhaps, or in the same service from another file.
  const isLost = (id: string) => isOwn(id) && !isTaken(id) && !connected.has(displayAssignments[id])
  settle(({ id }) => [origins?.get(id) ?? id].find(isLost))
  // Its display is that of another computer, or it has none yet: it may as well be this one.
  settle(({ id }) => (isOwn(id) && !connected.has(displayAssignments[id]) ? id : undefined))
  settle(({ id }) => (isPlainWindow(id) && ids.length === 1 ? id : DEFAULT_OUTPUT))
  settle(({ displayId }) => plainWindowId(displayId))

  const renamed = [...successors].filter(([{ id }, successor]) => id !== successor)
  return Object.fromEntries(renamed.map(([{ id }, successor]) => [id, successor]))
}
