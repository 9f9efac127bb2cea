import type { ProjectorOptions } from '../../bridge/records/windows'
import type { Display, Rectangle } from '../../shell'

export interface Placement {
  readonly bounds: Rectangle
  readonly windowed: boolean
  /** Off where the operator has only this display and must be able to bring the editor to the front. */
  readonly alwaysOnTop: boolean
}

/** Without a display of its own, the projection shares the operator's screen. */
export function hasExternalDisplay(displays: readonly Display[]): boolean {
  return displays.some((display) => !display.internal)
}

function hasOnlyOperatorDisplay(displays: readonly Display[]): boolean {
  return displays.length === 1 || !hasExternalDisplay(displays)
}

/** Where the single projector window goes: the wished display, else the first external one, else the last. */
export function placeProjector(
  displays: readonly Display[],
  { displayId, windowed, fullscreenOnPrimary }: ProjectorOptions,
): Placement {
  const target =
    displays.find((display) => display.id === displayId) ??
    displays.find((display) => !display.internal) ??
    displays[displays.length - 1]
  const sharesScreen = hasOnlyOperatorDisplay(displays)

  if (windowed || (sharesScreen && !fullscreenOnPrimary)) {
    return { bounds: centredIn(target.workArea), windowed: true, alwaysOnTop: false }
  }
  return { bounds: target.bounds, windowed: false, alwaysOnTop: !sharesScreen }
}

/** Where the window of one output goes: its display, or the last one when that has gone. */
export function placeOutput(displays: readonly Display[], displayId: number): Placement {
  const target = displays.find((display) => display.id === displayId) ?? displays[displays.length - 1]
  return { bounds: target.bounds, windowed: false, alwaysOnTop: !hasOnlyOperatorDisplay(displays) }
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
