// Where the words of a page stand, and where they may. Places are those on the screen, so a layer that is being moved or
// scaled gives the same answer.

/** Of the layer's height: text keeps this far from the edges, unless the layout lets it come nearer. */
const MARGIN = 0.04

export interface Room {
  readonly top: number
  readonly bottom: number
}

export const heightOf = ({ top, bottom }: Room) => bottom - top

/** What stands in the corners isn't part of the text. */
export const findBlocks = (layer: HTMLElement) =>
  [...layer.children].filter(
    (child): child is HTMLElement => child instanceof HTMLElement && !child.matches('.slide-corner'),
  )

/** Where the words of a page are. Those over a picture stay with it. */
export function findLines(layer: HTMLElement): DOMRect[] {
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

/** Between the margins that the text keeps. */
export function findRoom(layer: HTMLElement): Room {
  const { top, bottom, height } = layer.getBoundingClientRect()
  const { paddingTop, paddingBottom } = getComputedStyle(layer)
  const scale = height / layer.offsetHeight
  const margin = (padding: string) => Math.min(Number.parseFloat(padding) * scale, height * MARGIN)
  return { top: top + margin(paddingTop), bottom: bottom - margin(paddingBottom) }
}

/** Whether a line runs into what stands in the upper corners. */
export function touchesCorner(layer: HTMLElement, block: HTMLElement): boolean {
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

export const overlap = (one: DOMRect, other: DOMRect) =>
  one.left < other.right && one.right > other.left && one.top < other.bottom && one.bottom > other.top
