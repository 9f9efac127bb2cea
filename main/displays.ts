import type { DisplayInfo } from '../bridge/records'
import { type Display, screen } from '../shell'
import { pushToEditor } from './windows/current-editor'
import { closeOutputsOnDisplay } from './windows/output-windows'
import { leaveDisplay, takeDisplay } from './windows/projector-window'

export function getDisplayInfoList(): DisplayInfo[] {
  return screen.getAllDisplays().map(describeDisplay)
}

/** Pages get the place in logical pixels and the size in physical ones. */
export function describeDisplay(
  { id, label, bounds, scaleFactor, internal }: Display,
  index: number,
): DisplayInfo {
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
    takeDisplay(display)
    notifyDisplayChange()
  })
  screen.on('display-metrics-changed', notifyDisplayChange)
  screen.on('display-removed', (_event, display) => {
    console.log(`显示器断开: ${display.id}`)
    closeOutputsOnDisplay(display.id)
    leaveDisplay(display.id)
    notifyDisplayChange()
  })
}

function notifyDisplayChange(): void {
  pushToEditor('onDisplayChanged', getDisplayInfoList())
}
