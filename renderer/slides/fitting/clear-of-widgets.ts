import { centreLists } from './centre-lists'
import { draw, drawAsLarge } from './draw-text'
import { findLines, findRoom, heightOf, overlap, type Room, touchesCorner } from './text-places'

/** Of the layer's height: a widget that leaves the text less than this lies where somebody wanted it to lie. */
const LEAST_ROOM = 0.25
/** Rather than in letters smaller than this share of their size, text stays where it is, under a widget at its side. */
const SMALLEST_BESIDE_WIDGET = 0.75
/** One in the middle would cover words in many lines. But nobody in the last row reads letters smaller than this. */
const SMALLEST_ABOVE_WIDGET = 0.5
/** Above a widget in the middle there is as much room as below it: neither rounding nor another screen may decide. */
const CLEARLY_MORE = 1.05

/** Ornaments are meant to lie over a page. */
export function findObstacles(layer: HTMLElement): HTMLElement[] {
  let canvas = layer.parentElement
  while (canvas && !canvas.querySelector('.widget-overlay')) canvas = canvas.parentElement
  return [...(canvas?.querySelectorAll<HTMLElement>('.widget-container') ?? [])].filter(
    ({ dataset }) => dataset.widget !== 'svg-animation',
  )
}

/**
 * The text moves off a widget only as far as it has to, so it doesn't jump while somebody moves one or makes it larger.
 * Where there is no room left, its letters become smaller.
 */
export function keepClear(
  layer: HTMLElement,
  blocks: readonly HTMLElement[],
  obstacles: readonly HTMLElement[],
  largest: number,
): void {
  const { left, width, height } = layer.getBoundingClientRect()
  const middle = left + width / 2
  let room = findRoom(layer)
  let size = largest
  for (const _ of obstacles) {
    const covering = findCovering(layer, obstacles)
    if (!covering) return
    const above = { ...room, bottom: Math.min(room.bottom, covering.top) }
    const below = { ...room, top: Math.max(room.top, covering.bottom) }
    const next = heightOf(below) > CLEARLY_MORE * heightOf(above) ? below : above
    if (heightOf(next) < LEAST_ROOM * height) return
    room = next
    const fits = () => moveInto(room, layer, blocks)
    if (!fits()) {
      size = drawAsLarge(blocks, size, fits)
      fits()
    }
    const isBeside = covering.right < middle || covering.left > middle
    if (size < SMALLEST_BESIDE_WIDGET * largest && (isBeside || size < SMALLEST_ABOVE_WIDGET)) {
      for (const { style } of blocks) style.translate = ''
      draw(blocks, largest)
      return
    }
  }
}

/** Answers whether the text has its place there. */
function moveInto(room: Room, layer: HTMLElement, blocks: readonly HTMLElement[]): boolean {
  for (const { style } of blocks) style.translate = ''
  centreLists(layer)
  const lines = findLines(layer)
  const top = Math.min(...lines.map((line) => line.top))
  const bottom = Math.max(...lines.map((line) => line.bottom))
  const distance = Math.max(room.top - top, 0) || Math.min(room.bottom - bottom, 0)
  const scale = layer.getBoundingClientRect().height / layer.offsetHeight
  for (const { style } of blocks) {
    style.translate = `0 ${distance / scale / (Number(style.zoom) || 1)}px`
  }
  return bottom - top <= heightOf(room) + 0.5 && !touchesCorner(layer, blocks[0])
}

/** The first widget that lies on a line. For a page that is leaving, some may have gone already. */
export function findCovering(layer: HTMLElement, obstacles: readonly HTMLElement[]): DOMRect | undefined {
  if (obstacles.length === 0) return undefined
  const lines = findLines(layer)
  return obstacles
    .filter(({ isConnected }) => isConnected)
    .map((widget) => findEdges(widget, layer))
    .find((widget) => lines.some((line) => overlap(line, widget)))
}

/** Where a widget will lie on a page that is still on its way to its place. */
function findEdges(widget: HTMLElement, layer: HTMLElement): DOMRect {
  const page = layer.getBoundingClientRect()
  const canvas = widget.parentElement!.getBoundingClientRect()
  const scale = page.width / canvas.width
  const { x, y, width, height } = widget.getBoundingClientRect()
  return new DOMRect(
    page.x + (x - canvas.x) * scale,
    page.y + (y - canvas.y) * scale,
    width * scale,
    height * scale,
  )
}
