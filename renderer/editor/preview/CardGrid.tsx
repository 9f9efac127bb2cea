import { type CSSProperties, Fragment, type ReactNode, type RefObject } from 'react'
import type { CanvasSize } from '../../program/canvas'
import styles from './card.module.css'
import { useContentSize } from './use-content-size'
import { useDrawnInTurn } from './use-drawn-in-turn'

const SMALLEST_CARD = 160
const LARGEST_CARD = 640
const GAP = 12
/** around the cards, for the glow of the current one */
const EDGE = 8
const SCROLL_BAR = 8

/**
 * The largest width at which all cards are in sight. Where they would be too small to read they scroll, two rows of them
 * in sight if that can be: the part on air, and what comes next.
 */
export function fitCards(count: number, shape: number, room: CanvasSize): number {
  const width = room.width - 2 * EDGE
  const rowsFit = (rows: number) => ((room.height - 2 * EDGE + GAP) / rows - GAP) * shape
  const columnsFit = (columns: number, width: number) => (width + GAP) / columns - GAP
  const sizes = Array.from({ length: count }, (_, index) =>
    Math.min(columnsFit(index + 1, width), rowsFit(Math.ceil(count / (index + 1)))),
  )
  const largest = Math.max(...sizes)
  if (largest >= SMALLEST_CARD) {
    // Side by side reads better than one below the other, even a little smaller.
    const chosen = sizes.findLast((size) => size >= Math.max(0.85 * largest, SMALLEST_CARD)) ?? largest
    return Math.floor(Math.min(chosen, LARGEST_CARD))
  }

  const narrowed = width - SCROLL_BAR
  const most = Math.max(1, Math.floor((narrowed + GAP) / (SMALLEST_CARD + GAP)))
  return Math.floor(Math.min(columnsFit(most, narrowed), Math.max(rowsFit(2), SMALLEST_CARD)))
}

interface CardGridProps {
  readonly list: RefObject<HTMLDivElement | null>
  readonly slideId: string
  readonly count: number
  readonly currentIndex: number
  /** width by height of each card */
  readonly shape: number
  /** for cards with text: how large its letters are on a card of this size, 1 being their own size */
  readonly fitLetters?: (card: CanvasSize) => number
  /** Draws one card. */
  readonly children: (index: number) => ReactNode
}

/** The cards of a song or document. Few ones use the room that they have. */
export function CardGrid(props: CardGridProps) {
  const { list, slideId, count, currentIndex, shape, fitLetters, children } = props
  const size = useContentSize(list)
  // A rounded size may be half a pixel too large, and the last card of a row would go below the others.
  const room = { width: size.width - 1, height: size.height - 1 }
  const width = fitCards(count, shape, room)
  const columns = Math.max(1, Math.floor((room.width - 2 * EDGE + GAP) / (width + GAP)))
  const rows = Math.ceil(room.height / (width / shape + GAP))
  const look = {
    '--card-width': `${width}px`,
    '--card-shape': shape,
    '--letters': fitLetters?.({ width, height: width / shape }),
  }
  return (
    <div ref={list} className={styles.grid} style={look as CSSProperties}>
      <Cards key={slideId} count={count} first={columns * Math.max(rows, 1) + currentIndex + 1}>
        {children}
      </Cards>
    </div>
  )
}

interface CardsProps {
  readonly count: number
  /** those that must be there at once */
  readonly first: number
  readonly children: (index: number) => ReactNode
}

function Cards({ count, first, children }: CardsProps) {
  const drawn = useDrawnInTurn(count, first)
  return Array.from({ length: drawn }, (_, index) => <Fragment key={index}>{children(index)}</Fragment>)
}
