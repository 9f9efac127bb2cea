import { browser } from './browser/browser'
import type { BrowserWindowOptions, Rectangle } from './types'

export type WindowState = 'normal' | 'minimized' | 'maximized' | 'fullscreen'

const DEFAULT_SIZE = { width: 800, height: 600 }
/** Where a window can't be covered while its page loads, it is only this large until it is shown. */
const WAITING_SIZE = { width: 160, height: 90 }

/** As the browser sees the window now. */
export async function readPlace(windowId: number): Promise<{ state: WindowState; bounds: Rectangle }> {
  const { bounds } = await browser.call<{
    bounds: { left: number; top: number; width: number; height: number; windowState: WindowState }
  }>('Browser.getWindowBounds', { windowId })
  const { left: x, top: y, width, height, windowState } = bounds
  return { state: windowState, bounds: { x, y, width, height } }
}

export const setPlace = (windowId: number, bounds: object) =>
  browser.call('Browser.setWindowBounds', { windowId, bounds })

export const isSame = (one: Rectangle, other: Rectangle) =>
  one.x === other.x && one.y === other.y && one.width === other.width && one.height === other.height

/** Whether a full-screen window is on the display where it is wanted. */
export const contains = (outer: Rectangle, { x, y }: Rectangle) =>
  x >= outer.x && y >= outer.y && x < outer.x + outer.width && y < outer.y + outer.height

/** How much of two rectangles is common to both, in square pixels. */
export function sharedArea(one: Rectangle, other: Rectangle): number {
  const width = Math.min(one.x + one.width, other.x + other.width) - Math.max(one.x, other.x)
  const height = Math.min(one.y + one.height, other.y + other.height) - Math.max(one.y, other.y)
  return Math.max(0, width) * Math.max(0, height)
}

/** Windows without a place of their own go to the middle, and never reach beyond the display. */
export function placeWindow(options: BrowserWindowOptions, workArea: Rectangle): Rectangle {
  const { x, y } = options
  const isPlaced = x !== undefined && y !== undefined
  const { width, height } = { ...DEFAULT_SIZE, ...pickSize(options) }
  if (isPlaced) return { x, y, width, height }
  const fitted = { width: Math.min(width, workArea.width), height: Math.min(height, workArea.height) }
  return {
    x: workArea.x + Math.floor((workArea.width - fitted.width) / 2),
    y: workArea.y + Math.floor((workArea.height - fitted.height) / 2),
    ...fitted,
  }
}

/** Where a window comes to lie whose display has become smaller. */
export function fitInto({ x, y, width, height }: Rectangle, workArea: Rectangle): Rectangle {
  const size = { width: Math.min(width, workArea.width), height: Math.min(height, workArea.height) }
  return {
    x: Math.min(Math.max(x, workArea.x), workArea.x + workArea.width - size.width),
    y: Math.min(Math.max(y, workArea.y), workArea.y + workArea.height - size.height),
    ...size,
  }
}

/** Enlarged letters make a display smaller than many a window would like to be. */
export function minimumSize({ minWidth = 0, minHeight = 0 }: BrowserWindowOptions, workArea: Rectangle) {
  return { width: Math.min(minWidth, workArea.width), height: Math.min(minHeight, workArea.height) }
}

function pickSize({ width, height }: BrowserWindowOptions) {
  return { ...(width !== undefined && { width }), ...(height !== undefined && { height }) }
}

export function waitingBounds({ x, y, width, height }: Rectangle): Rectangle {
  const size = { width: Math.min(width, WAITING_SIZE.width), height: Math.min(height, WAITING_SIZE.height) }
  return {
    x: x + Math.floor((width - size.width) / 2),
    y: y + Math.floor((height - size.height) / 2),
    ...size,
  }
}
