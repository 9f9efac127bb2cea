import type { DisplayInfo } from '../../../bridge/records'
import { DEFAULT_OUTPUT, type ProjectionProfile } from '../../../bridge/records/program'
import { getCanvasSize } from '../../program/canvas'

/** The outputs of a programme and the displays they belong on. */
export interface OutputPlan {
  readonly profiles: readonly ProjectionProfile[]
  /** A deleted output keeps its display here, in case it is brought back. */
  readonly displayAssignments: Readonly<Record<string, number>>
}

export const getOutputIds = ({ profiles }: Pick<OutputPlan, 'profiles'>) => [
  DEFAULT_OUTPUT,
  ...profiles.map(({ id }) => id),
]

/** The displays that can be filled before the operator's own. */
export const withOperatorsLast = (displays: readonly DisplayInfo[]) =>
  displays.toSorted((one, other) => Number(one.isOperators) - Number(other.isOperators))

/** Where the projector windows are, or were when they closed. */
interface Places {
  readonly availableDisplays: readonly DisplayInfo[]
  readonly places: Readonly<Record<string, number>>
  readonly instances: Readonly<Record<string, boolean>>
}

/**
 * The display that an output is offered for: that of the programme. Where it names none, or that of another computer, the
 * output remembers the one that it was closed on, unless that serves another by now.
 */
export function recallDisplay(
  outputId: string,
  plan: OutputPlan,
  { availableDisplays, places, instances }: Places,
): number | undefined {
  const { [outputId]: own } = plan.displayAssignments
  const { [outputId]: last } = places
  const isThere = (displayId: number) => availableDisplays.some(({ id }) => id === displayId)
  if (last === undefined || !isThere(last) || (own !== undefined && isThere(own))) return own
  const others = getOutputIds(plan).filter((id) => id !== outputId)
  const isPromised = others.some((id) => plan.displayAssignments[id] === last)
  const isInUse = Object.keys(places).some((id) => id !== outputId && instances[id] && places[id] === last)
  return isPromised || isInUse ? own : last
}

/** What singers and preachers read is for nobody else. */
export const isTeleprompter = (outputId: string, { profiles }: OutputPlan) =>
  profiles.some(({ id, teleprompterConfig }) => id === outputId && teleprompterConfig?.enabled)

/**
 * The output that belongs on a display: the one that the programme puts there, else one whose own display isn't there, as
 * with a new projector or on another computer.
 */
export function findOwner(displayId: number, plan: OutputPlan, screens: Places): string | undefined {
  const { availableDisplays, places } = screens
  const ids = getOutputIds(plan)
  const atHome = ids.filter((id) => plan.displayAssignments[id] === displayId)
  const own = atHome.find((id) => !isTeleprompter(id, plan)) ?? atHome[0]
  if (own !== undefined || availableDisplays.length === 0) return own
  const isThere = (home: number) => availableDisplays.some(({ id }) => id === home)
  // The display of one that has been seen here is only switched off, or has lost its cable.
  const isLost = (id: string) => {
    const { [id]: home } = plan.displayAssignments
    return home !== undefined && !isThere(home) && places[id] === undefined
  }
  return (
    ids.find((id) => recallDisplay(id, plan, screens) === displayId) ??
    ids.find((id) => isLost(id) && !isTeleprompter(id, plan))
  )
}

/**
 * The display that an output opens on: its own, or in its absence a free one that fits best. Nothing when there is none
 * but the operator's: a screen that stays dark does less harm than one that shows what is meant for others.
 */
export function findPlace(
  outputId: string,
  plan: OutputPlan,
  displays: readonly DisplayInfo[],
  displaysInUse: ReadonlySet<number | undefined>,
): number | undefined {
  const { profiles, displayAssignments } = plan
  const own = displayAssignments[outputId]
  if (displays.some(({ id }) => id === own)) return own
  const promised = new Set(getOutputIds(plan).map((id) => displayAssignments[id]))
  const isFree = ({ id, isOperators }: DisplayInfo) =>
    !isOperators && !displaysInUse.has(id) && !promised.has(id)
  const canvas = getCanvasSize(profiles.find(({ id }) => id === outputId) ?? null)
  const misfits = new Map(displays.filter(isFree).map(({ id, bounds }) => [id, misfit(bounds, canvas)]))
  return [...misfits.keys()].sort((one, other) => misfits.get(one)! - misfits.get(other)!)[0]
}

interface Size {
  readonly width: number
  readonly height: number
}

/** Grows with the difference in shape, and between displays of about the same shape with that in size. */
function misfit(display: Size, canvas: Size): number {
  const shape = Math.log((display.width * canvas.height) / (display.height * canvas.width))
  const size = Math.log((display.width * display.height) / (canvas.width * canvas.height))
  return Math.round(Math.abs(shape) * 20) * 100 + Math.abs(size)
}
