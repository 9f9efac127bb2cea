import { type RefObject, useLayoutEffect } from 'react'
import type { Widget } from '../../../bridge/records/widgets'
import { centreLists } from './centre-lists'
import { findCovering, findObstacles, keepClear } from './clear-of-widgets'
import { draw, drawAsLarge, SMALLEST } from './draw-text'
import { keepLastWords } from './last-words'
import { findBlocks, findRoom, touchesCorner } from './text-places'

/** Rather than in letters smaller than this, a table with many columns breaks its words. */
const SMALLEST_IN_TABLE = 0.4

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

/** Compares places on the screen, so a layer that is being moved or scaled gives the same answer. */
function isInside(layer: HTMLElement, blocks: readonly HTMLElement[]): boolean {
  const room = findRoom(layer)
  // Half a pixel is lost when places are rounded.
  const isBelowTop = blocks[0].getBoundingClientRect().top >= room.top - 0.5
  const isAboveBottom = bottomOf(blocks) <= room.bottom + 0.5
  return isBelowTop && isAboveBottom && !touchesCorner(layer, blocks[0]) && !hasWideTable(layer)
}

/** Its columns are as wide as their words, and together they may be wider than the page. */
function hasWideTable(layer: HTMLElement): boolean {
  const table = layer.querySelector('table')
  const room = table?.parentElement?.getBoundingClientRect()
  return room !== undefined && table!.getBoundingClientRect().width > room.width + 0.5
}

/** The space below the last paragraph may be cut. */
function bottomOf(blocks: readonly HTMLElement[]): number {
  const last = blocks[blocks.length - 1]
  return (last.lastElementChild ?? last).getBoundingClientRect().bottom
}
