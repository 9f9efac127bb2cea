import { type RefObject, useLayoutEffect } from 'react'

/** Of the layer's height: text keeps this far from the edges, unless the layout lets it come nearer. */
const MARGIN = 0.04
const SMALLEST = 0.25

/**
 * Text that would run off the picture is drawn just small enough to be read whole: a long announcement, or verses
 * that were divided for a larger screen. Text that fits is left alone. `text` is anything that changes with it.
 */
export function useFittedText(layerRef: RefObject<HTMLElement | null>, text: unknown): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: the text is measured on the page, not read here
  useLayoutEffect(() => {
    const layer = layerRef.current
    if (!layer) return
    const fit = () => {
      fitText(layer)
      centreLists(layer)
    }
    // Reports once at the start too, after layout and before the picture is painted.
    const observer = new ResizeObserver(fit)
    observer.observe(layer)
    document.fonts?.addEventListener('loadingdone', fit)
    return () => {
      observer.disconnect()
      document.fonts?.removeEventListener('loadingdone', fit)
    }
  }, [layerRef, text])
}

function fitText(layer: HTMLElement): void {
  const blocks = [...layer.children].filter(
    (child): child is HTMLElement => child instanceof HTMLElement && !child.matches('.slide-corner'),
  )
  const draw = (size: number) => {
    for (const block of blocks) block.style.zoom = size === 1 ? '' : String(size)
  }
  draw(1)
  delete layer.dataset.crowded
  layer.style.height = ''
  if (blocks.length === 0) return
  const strip = layer.parentElement?.querySelector<HTMLElement>(':scope > .slide-teleprompter')
  const { top, height } = layer.getBoundingClientRect()
  const depth = ((bottomOf(blocks) - top) / height) * layer.offsetHeight
  if (strip && depth > strip.offsetTop) {
    // What comes next may not cover what is being sung: the text stands in the middle of the room above it.
    layer.style.height = `${strip.offsetTop}px`
  }
  if (isInside(layer, blocks)) return
  // Quoted verses rather follow each other in one line than in smaller letters.
  layer.dataset.crowded = ''
  if (isInside(layer, blocks)) return
  if (depth * SMALLEST ** 2 > layer.offsetHeight) {
    // Half as large, letters take a quarter of the room: no size in between would do, and each costs a layout.
    draw(SMALLEST)
    return
  }
  let [tooSmall, tooLarge] = [SMALLEST, 1]
  for (let step = 0; step < 6; step++) {
    const size = (tooSmall + tooLarge) / 2
    draw(size)
    if (isInside(layer, blocks)) tooSmall = size
    else tooLarge = size
  }
  draw(tooSmall)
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
  const { top, bottom, height } = layer.getBoundingClientRect()
  const { paddingTop, paddingBottom } = getComputedStyle(layer)
  const scale = height / layer.offsetHeight
  const room = (padding: string) => Math.min(Number.parseFloat(padding) * scale, height * MARGIN)
  // Half a pixel is lost when places are rounded.
  const isBelowTop = blocks[0].getBoundingClientRect().top >= top + room(paddingTop) - 0.5
  const isAboveBottom = bottomOf(blocks) <= bottom - room(paddingBottom) + 0.5
  return isBelowTop && isAboveBottom && !touchesCorner(layer, blocks[0])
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
