import { type DisplayInfo, nameDisplay } from '../bridge/records'
import { type Display, screen } from '../shell'
import { pushToEditor } from './windows/current-editor'
import { getOperatorDisplayId } from './windows/operator-display'
import { followCables, followDisplay } from './windows/screens'

export function getDisplayInfoList(): DisplayInfo[] {
  const operatorId = getOperatorDisplayId()
  return screen
    .getAllDisplays()
    .map((display, index) => ({ ...describeDisplay(display, index), isOperators: display.id === operatorId }))
}

/** Pages get the place in logical pixels and the size in physical ones. */
export function describeDisplay(
  { id, label, bounds, scaleFactor, internal }: Display,
  index: number,
): Omit<DisplayInfo, 'isOperators'> {
  const scale = scaleFactor || 1
  const toPhysical = (length: number) => Math.floor(length * scale + 0.49)
  return {
    id,
    label: label || nameDisplay(internal, index + 1),
    bounds: { x: bounds.x, y: bounds.y, width: toPhysical(bounds.width), height: toPhysical(bounds.height) },
    logicalWidth: bounds.width,
    logicalHeight: bounds.height,
    scaleFactor: scale,
    isPrimary: internal,
  }
}

/** Keeps the editor and the projector windows in step with displays that come and go. */
export function watchDisplays(): void {
  const follow = () => {
    // The editor names the displays of what it is told next.
    notifyDisplayChange()
    followCables()
  }
  screen.on('display-added', follow)
  screen.on('display-metrics-changed', (_event, display) => {
    followDisplay(display)
    notifyDisplayChange()
  })
  screen.on('display-removed', (_event, display) => {
    console.log(`显示器断开: ${display.id}`)
    follow()
  })
}

function notifyDisplayChange(): void {
  pushToEditor('onDisplayChanged', getDisplayInfoList())
}
