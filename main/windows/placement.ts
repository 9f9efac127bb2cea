import type { ProjectorOptions } from '../../bridge/records/windows'
import type { Display, Rectangle } from '../../shell'

export interface Placement {
  readonly bounds: Rectangle
  readonly windowed: boolean
  /** Off on the operator's display, where they must be able to bring the editor to the front. */
  readonly alwaysOnTop: boolean
}

/** The displays that can be filled without covering the editor. */
export function getFreeDisplays(displays: readonly Display[], operatorId: number): Display[] {
  return displays.filter(({ id }) => id !== operatorId)
}

/**
 * Where the single projector window goes: to the wished display, else to one without the editor window. A laptop's own
 * screen is the last of those.
 */
export function placeProjector(
  displays: readonly Display[],
  operatorId: number,
  { displayId, windowed, fullscreenOnPrimary }: ProjectorOptions,
): Placement {
  const free = getFreeDisplays(displays, operatorId)
  const target =
    displays.find((display) => display.id === displayId) ??
    free.find((display) => !display.internal) ??
    free[0] ??
    displays[displays.length - 1]

  if (windowed || (free.length === 0 && !fullscreenOnPrimary)) {
    return { bounds: centredIn(target.workArea), windowed: true, alwaysOnTop: false }
  }
  return fill(target, operatorId)
}

/** For a window that covers a whole display. */
export function fill({ id, bounds }: Display, operatorId: number): Placement {
  return { bounds, windowed: false, alwaysOnTop: id !== operatorId }
}

/** Four fifths of the free area in each direction. */
function centredIn(area: Rectangle): Rectangle {
  const width = Math.floor(area.width * 0.8)
  const height = Math.floor(area.height * 0.8)
  return {
    x: area.x + Math.floor((area.width - width) / 2),
    y: area.y + Math.floor((area.height - height) / 2),
    width,
    height,
  }
}
