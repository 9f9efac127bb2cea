import { type RefObject, useLayoutEffect } from 'react'
import type { Widget } from '../../bridge/records/widgets'

/** Of the layer's height: text keeps this far from the edges, unless the layout lets it come nearer. */
const MARGIN = 0.04
const SMALLEST = 0.25
/** Rather than in letters smaller than this, a table with many columns breaks its words. */
const SMALLEST_IN_TABLE = 0.4
/** Of the layer's height: a widget that leaves the text less than this lies where somebody wanted it to lie. */
const LEAST_ROOM = 0.25
/** Rather than in letters smaller than this share of their size, text stays where it is, under a widget at its side. */
const SMALLEST_BESIDE_WIDGET = 0.75
/** One in the middle would cover words in many lines. But nobody in the last row reads letters smaller than this. */
const SMALLEST_ABOVE_WIDGET = 0.5
/** Above a widget in the middle there is as much room as below it: neither rounding nor another screen may decide. */
const CLEARLY_MORE = 1.05

/**
 * Text that would run off the picture is drawn just small enough to be read whole: a long announcement, or verses
 * that were divided for a larger screen. It also goes out of the way of a countdown that lies on it. Text that fits is
 * left alone. `text` is anything that changes with it.
 */
export function useFittedText(
  layerRef: RefObject<HTMLElement | null>,
  text: unknown,
  widgets: readonly Widget[] = [],
): void {
  const hasWidgets = widgets.length > 0
  // biome-ignore lint/correctness/useExhaustiveDependencies: what they hold is measured on the page, not read here
  useLayoutEffect(() => {
    const layer = layerRef.current
    if (!layer) return
    const obstacles = hasWidgets ? findObstacles(layer) : []
    const refit = () => {
      fitText(layer, obstacles)
      centreLists(layer)
    }
    // Reports once at the start too, after layout and before the picture is painted. A countdown has another size when it
    // has ended: no text moves for that, unless it is covered.
    const observer = new ResizeObserver((changes) => {
      if (changes.some(({ target }) => target === layer) || findCovering(layer, obstacles)) refit()
    })
    const countdowns = obstacles.filter(({ dataset }) => dataset.widget === 'countdown')
    for (const element of [layer, ...countdowns]) observer.observe(element)
    document.fonts?.addEventListener('loadingdone', refit)
    return () => {
      observer.disconnect()
      document.fonts?.removeEventListener('loadingdone', refit)
    }
  }, [layerRef, text, widgets])
}

function fitText(layer: HTMLElement, obstacles: readonly HTMLElement[]): void {
  const blocks = findBlocks(layer)
  for (const { style } of blocks) style.translate = ''
  delete layer.dataset.narrowColumns
  for (const list of layer.querySelectorAll<HTMLElement>('.slide-list[data-centred]'))
    list.style.transform = ''
  if (blocks.length === 0) return
  let size = fitInside(layer, blocks)
  if (size < SMALLEST_IN_TABLE && layer.querySelector('table')) {
    layer.dataset.narrowColumns = ''
    size = fitInside(layer, blocks)
  }
  centreLists(layer)
  keepClear(layer, blocks, obstacles, size)
  keepLastWords(layer)
}

/**
 * The last line of a verse is never a single word. The browser sees to that, but in English it lets some of them pass.
 * Only those are touched: a page without one stays as the browser has laid it out.
 */
function keepLastWords(layer: HTMLElement): void {
  for (const verse of layer.querySelectorAll('[data-type="bible"] .slide-text > p, .sermon-verse-text')) {
    const lineLength = verse.getBoundingClientRect().width
    // Where verses run on, only the last one ends with its line.
    const ends = layer.dataset.crowded === undefined ? verse.childNodes : [verse.lastChild]
    for (const text of ends) if (text instanceof Text) keepLastWord(text, lineLength)
  }
}

function keepLastWord(text: Text, lineLength: number): void {
  const range = document.createRange()
  let start = 0
  for (const line of text.data.split('\n')) {
    const blank = line.trimEnd().lastIndexOf(' ')
    if (blank > 0 && /\p{sc=Latin}/u.test(line.slice(blank))) {
      range.setStart(text, start + line.lastIndexOf(' ', blank - 1) + 1)
      range.setEnd(text, start + line.length)
      const parts = Array.from(range.getClientRects(), ({ width }) => width)
      const hasRoom = parts.reduce((sum, width) => sum + width, 0) < lineLength
      if (parts.length === 2 && hasRoom) text.replaceData(start + blank, 1, '\u00a0')
    }
    start += line.length + 1
  }
}

/** What stands in the corners isn't part of the text. */
const findBlocks = (layer: HTMLElement) =>
  [...layer.children].filter(
    (child): child is HTMLElement => child instanceof HTMLElement && !child.matches('.slide-corner'),
  )

function draw(blocks: readonly HTMLElement[], size: number): void {
  for (const { style } of blocks) style.zoom = size === 1 ? '' : String(size)
}

/** Answers with the size at which the text is drawn, 1 being its own. */
function fitInside(layer: HTMLElement, blocks: readonly HTMLElement[]): number {
  draw(blocks, 1)
  delete layer.dataset.crowded
  layer.style.height = ''
  const strip = layer.parentElement?.querySelector<HTMLElement>(':scope > .slide-teleprompter')
  const { top, height } = layer.getBoundingClientRect()
  const depth = ((bottomOf(blocks) - top) / height) * layer.offsetHeight
  if (strip && depth > strip.offsetTop) {
    // What comes next may not cover what is being sung: the text stands in the middle of the room above it.
    layer.style.height = `${strip.offsetTop}px`
  }
  if (isInside(layer, blocks)) return 1
  // Quoted verses rather follow each other in one line than in smaller letters.
  layer.dataset.crowded = ''
  if (isInside(layer, blocks)) return 1
  if (depth * SMALLEST ** 2 > layer.offsetHeight) {
    // Half as large, letters take a quarter of the room: no size in between would do, and each costs a layout.
    draw(blocks, SMALLEST)
    return SMALLEST
  }
  return drawAsLarge(blocks, 1, () => isInside(layer, blocks))
}

/** Draws the text as large as it fits, and smaller than `tooLarge`. */
function drawAsLarge(blocks: readonly HTMLElement[], tooLarge: number, fits: () => boolean): number {
  let [fitting, unfitting] = [SMALLEST, tooLarge]
  for (let step = 0; step < 6; step++) {
    const size = (fitting + unfitting) / 2
    draw(blocks, size)
    if (fits()) fitting = size
    else unfitting = size
  }
  draw(blocks, fitting)
  return fitting
}

// ---- Widgets that lie on the text ----

interface Room {
  readonly top: number
  readonly bottom: number
}

/** Ornaments are meant to lie over a page. */
function findObstacles(layer: HTMLElement): HTMLElement[] {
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
function keepClear(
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

const heightOf = ({ top, bottom }: Room) => bottom - top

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
function findCovering(layer: HTMLElement, obstacles: readonly HTMLElement[]): DOMRect | undefined {
  if (obstacles.length === 0) return undefined
  const lines = findLines(layer)
  return obstacles
    .filter(({ isConnected }) => isConnected)
    .map((widget) => findPlace(widget, layer))
    .find((widget) => lines.some((line) => overlap(line, widget)))
}

/** Where a widget will lie on a page that is still on its way to its place. */
function findPlace(widget: HTMLElement, layer: HTMLElement): DOMRect {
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

/** Where the words of a page are. Those over a picture stay with it. */
function findLines(layer: HTMLElement): DOMRect[] {
  const range = document.createRange()
  const lines = Array.from(layer.querySelectorAll('table'), (table) => table.getBoundingClientRect())
  for (const block of findBlocks(layer)) {
    if (block.matches('.sermon-layout-image')) continue
    const texts = document.createTreeWalker(block, NodeFilter.SHOW_TEXT)
    while (texts.nextNode()) {
      range.selectNodeContents(texts.currentNode)
      lines.push(...range.getClientRects())
    }
  }
  return lines
}

/**
 * A list with a long line is as wide as the page, even if that line ends early: what stands in the middle is its words.
 * They are only moved, so no line can end elsewhere afterwards.
 */
function centreLists(layer: HTMLElement): void {
  const range = document.createRange()
  for (const list of layer.querySelectorAll<HTMLElement>('.slide-list[data-centred]')) {
    // Points still to come are drawn a little further left, each with its words.
    const free = Array.from(list.children, (line) => {
      range.selectNodeContents(line)
      const { left, width } = line.getBoundingClientRect()
      return 1 - (Math.max(...Array.from(range.getClientRects(), ({ right }) => right)) - left) / width
    })
    list.style.transform = `translateX(${50 * Math.max(0, Math.min(...free))}%)`
  }
}

/** Compares places on the screen, so a layer that is being moved or scaled gives the same answer. */
function isInside(layer: HTMLElement, blocks: readonly HTMLElement[]): boolean {
  const room = findRoom(layer)
  // Half a pixel is lost when places are rounded.
  const isBelowTop = blocks[0].getBoundingClientRect().top >= room.top - 0.5
  const isAboveBottom = bottomOf(blocks) <= room.bottom + 0.5
  return isBelowTop && isAboveBottom && !touchesCorner(layer, blocks[0]) && !hasWideTable(layer)
}

/** Between the margins that the text keeps. */
function findRoom(layer: HTMLElement): Room {
  const { top, bottom, height } = layer.getBoundingClientRect()
  const { paddingTop, paddingBottom } = getComputedStyle(layer)
  const scale = height / layer.offsetHeight
  const margin = (padding: string) => Math.min(Number.parseFloat(padding) * scale, height * MARGIN)
  return { top: top + margin(paddingTop), bottom: bottom - margin(paddingBottom) }
}

/** Its columns are as wide as their words, and together they may be wider than the page. */
function hasWideTable(layer: HTMLElement): boolean {
  const table = layer.querySelector('table')
  const room = table?.parentElement?.getBoundingClientRect()
  return room !== undefined && table!.getBoundingClientRect().width > room.width + 0.5
}

/** Whether a line runs into what stands in the upper corners. */
function touchesCorner(layer: HTMLElement, block: HTMLElement): boolean {
  const corners = [...layer.querySelectorAll('.slide-corner')].map((corner) => corner.getBoundingClientRect())
  const lowest = Math.max(...corners.map(({ bottom }) => bottom))
  const range = document.createRange()
  for (const paragraph of block.children) {
    if (paragraph.getBoundingClientRect().top >= lowest) return false
    range.selectNodeContents(paragraph)
    const lines = [...range.getClientRects()]
    if (lines.some((line) => corners.some((corner) => overlap(line, corner)))) return true
  }
  return false
}

const overlap = (one: DOMRect, other: DOMRect) =>
  one.left < other.right && one.right > other.left && one.top < other.bottom && one.bottom > other.top

/** The space below the last paragraph may be cut. */
function bottomOf(blocks: readonly HTMLElement[]): number {
  const last = blocks[blocks.length - 1]
  return (last.lastElementChild ?? last).getBoundingClientRect().bottom
}
