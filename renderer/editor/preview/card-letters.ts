import type { CanvasSize } from '../../program/canvas'

/** the width of a card on which letters have their own size; on wider ones they grow */
const USUAL_CARD = 240
/** px, as the style sheet has them */
const LETTER = 11
const LINE = 1.35 * LETTER
const PADDING = { sides: 20, ends: 12 }
/** what the number and the badges take of the first line */
const CORNERS = 28
const SMALLEST = 10 / LETTER

/** The lengths of a text's lines, in letters of full width. */
export function measureLines(text: string): readonly number[] {
  return text.split('\n').map((line) => {
    const wide = line.match(/[\u2e80-\uffef]/g)?.length ?? 0
    return wide + 0.52 * (line.length - wide)
  })
}

/** How large letters are on cards of a size: small enough for each to show its whole text, as long as they can be read. */
export function fitLetters(texts: readonly (readonly number[])[], { width, height }: CanvasSize): number {
  const largest = Math.max(1, width / USUAL_CARD)
  const fits = (size: number) =>
    texts.every((lines) => {
      const room = width - PADDING.sides * size
      const rows = lines.map((line, index) =>
        Math.max(1, Math.ceil((line * LETTER * size) / (index === 0 ? room - CORNERS : room))),
      )
      return (PADDING.ends + LINE * rows.reduce((sum, count) => sum + count, 0)) * size <= height
    })
  for (let size = largest; size > SMALLEST; size -= 0.05) if (fits(size)) return size
  return SMALLEST
}
