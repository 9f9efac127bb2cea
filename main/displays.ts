import type { DisplayInfo } from '../bridge/records'
import { type Display, screen } from '../shell'
import { pushToEditor } from './windows/current-editor'
import { getOperatorDisplayId } from './windows/operator-display'
import { followOutputDisplay, leaveOutputDisplay, takeOutputDisplay } from './windows/output-windows'
import { followDisplay, leaveDisplay, takeDisplay } from './windows/projector-window'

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
    label: label || (internal ? '主显示器' : `显示器 ${index + 1}`),
    bounds: { x: bounds.x, y: bounds.y, width: toPhysical(bounds.width), height: toPhysical(bounds.height) },
    logicalWidth: bounds.width,
    logicalHeight: bounds.height,
    scaleFactor: scale,
    isPrimary: internal,
  }
}

/** Keeps the editor and the projector windows in step with displays that come and go. */
export function watchDisplays(): void {
  screen.on('display-added', (_event, display) => {
    // What a window shows there depends on the display, which the editor has to know first.
    notifyDisplayChange()
    takeDisplay(display)
    takeOutputDisplay(display.id)
  })
  screen.on('display-metrics-changed', (_event, display) => {
    followDisplay(display)
    followOutputDisplay(display)
    notifyDisplayChange()
  })
  screen.on('display-removed', (_event, display) => {
    console.log(`显示器断开: ${display.id}`)
    leaveOutputDisplay(display.id)
    leaveDisplay(display.id)
    notifyDisplayChange()
  })
}

function notifyDisplayChange(): void {
  pushToEditor('onDisplayChanged', getDisplayInfoList())
}
