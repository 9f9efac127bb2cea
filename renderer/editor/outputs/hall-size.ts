import { useMemo } from 'react'
import type { DisplayInfo } from '../../../bridge/records'
import { DEFAULT_OUTPUT, type ProjectionProfile } from '../../../bridge/records/program'
import { NO_FACTS, openOutput, seatAll } from '../../../bridge/seats'
import type { CanvasSize } from '../../program/canvas'
import { useProgramStore } from '../../program/store'
import { getOutputPlan } from './keep-in-place'
import { useProjectorStore } from './projector-store'

type Screens = Pick<ReturnType<typeof useProjectorStore.getState>, 'availableDisplays' | 'statuses'>

/**
 * The display that the hall's page is on, or would go to. Nothing where that is the operator's own: whoever prepares the
 * service at home doesn't want the shape of their laptop.
 */
export function findHallDisplay(
  profiles: readonly ProjectionProfile[],
  { availableDisplays: displays, statuses }: Screens,
): DisplayInfo | undefined {
  const { [DEFAULT_OUTPUT]: hall } = statuses
  const homes = Object.values(statuses).flatMap(({ profileId, displayId }) =>
    displayId === undefined ? [] : [[profileId, displayId]],
  )
  const plan = getOutputPlan({ profiles, displayAssignments: Object.fromEntries(homes) })
  const seats = seatAll(openOutput({ ...NO_FACTS, plan, displays }, DEFAULT_OUTPUT))
  const place = hall?.isOpen ? hall.displayId : seats.find(({ id }) => id === DEFAULT_OUTPUT)?.displayId
  return displays.find(({ id, isOperators }) => id === place && !isOperators)
}

/** In the pixels of a page that fills it. */
export function useHallSize(): CanvasSize | undefined {
  const profiles = useProgramStore((state) => state.profiles)
  const display = useProjectorStore((screens) => findHallDisplay(profiles, screens))
  return useMemo(() => display && { width: display.logicalWidth, height: display.logicalHeight }, [display])
}
