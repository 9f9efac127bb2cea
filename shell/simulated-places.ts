import { browser } from './browser/browser'
import { readPlace as readRealPlace, setPlace as setRealPlace, type WindowState } from './placement'
import { screen } from './screen'
import type { Rectangle } from './types'

// Among simulated displays of different scale, the headless browser counts a window's place in the pixels of the
// display where the window was before, and looks for the display of a full screen in yet other pixels: a neighbour gets
// it. Here such windows stay normal ones that are as large as their display, and keep the place that was meant.

interface Place {
  readonly state: WindowState
  readonly bounds: Rectangle
}

/** By window: the place that was meant, and how the browser tells it. */
const places = new Map<number, { readonly meant: Place; readonly told: Rectangle }>()

const scales = () => [...new Set(screen.getAllDisplays().map(({ scaleFactor }) => scaleFactor))]
const isMixed = () => browser.isHeadless && scales().length > 1

/** As the browser sees the window now. */
export async function readPlace(windowId: number): Promise<Place> {
  const place = await readRealPlace(windowId)
  const known = places.get(windowId)
  return known && isNear(known.told, place.bounds) ? known.meant : place
}

interface Change {
  readonly windowState?: WindowState
  readonly left?: number
  readonly top?: number
  readonly width?: number
  readonly height?: number
}

export async function setPlace(windowId: number, change: Change): Promise<void> {
  const { windowState: state = 'normal', left: x = 0, top: y = 0, width = 0, height = 0 } = change
  if (!isMixed() || state === 'minimized' || state === 'maximized') {
    places.delete(windowId)
    await setRealPlace(windowId, change)
    return
  }
  const wanted = width > 0 ? { x, y, width, height } : (await readPlace(windowId)).bounds
  const display = screen.getDisplayMatching(wanted)
  const bounds = state === 'fullscreen' ? display.bounds : wanted
  const told = await moveTo(windowId, bounds, display.scaleFactor)
  places.set(windowId, { meant: { state, bounds }, told })
}

/** Answers how the browser tells the new place. */
async function moveTo(windowId: number, { x, y, width, height }: Rectangle, scale: number) {
  const wanted = { x: wholeAt(scale, x), y: wholeAt(scale, y), width, height }
  // It counts by the scale of the display where the window is, and doesn't say which one that is.
  for (const before of [scale, ...scales()]) {
    const count = (length: number) => Math.round((length * scale) / before)
    await setRealPlace(windowId, {
      left: count(wanted.x),
      top: count(wanted.y),
      width: count(width),
      height: count(height),
    })
    const { bounds } = await readRealPlace(windowId)
    if (isNear(bounds, wanted)) return bounds
  }
  return (await readRealPlace(windowId)).bounds
}

/** The next place that is whole in both countings, or the window would get a pixel more than its display has. */
function wholeAt(scale: number, place: number): number {
  let whole = Math.ceil(place / scale)
  for (let tries = 0; tries < 20 && !Number.isInteger(whole * scale); tries++) whole++
  return whole
}

const isNear = (one: Rectangle, other: Rectangle) =>
  (['x', 'y', 'width', 'height'] as const).every((side) => Math.abs(one[side] - other[side]) <= 1)
