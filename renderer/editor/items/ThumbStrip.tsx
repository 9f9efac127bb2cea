/*
 * Shows pages as a row of thumbnails and scrolls it whenever the active page has left the visible
 * part. It owns the reference to the row and hands it to one of two bodies: sortable if the caller
 * accepts a new order, otherwise one that is scrolled by dragging.
 */
import { type RefObject, useCallback, useEffect, useRef } from 'react'
import { SortableThumbs } from './SortableThumbs'
import { Thumb, type ThumbPage, type ThumbStripProps } from './Thumb'
import styles from './ThumbStrip.module.css'
import { useDragScroll } from './use-drag-scroll'

/** The pages of a document in one row. It keeps the current one in view; everything else is the caller's. */
export function ThumbStrip<Page extends ThumbPage>(props: ThumbStripProps<Page>) {
  const { pages, activeIndex, onReorder } = props
  const row = useRef<HTMLDivElement>(null)
  useCurrentInView(row, activeIndex, pages.length)

  if (onReorder) return <SortableThumbs {...props} row={row} onReorder={onReorder} />
  return <ScrollingThumbs {...props} row={row} />
}

type RowRef = RefObject<HTMLDivElement | null>

/**
 * Depends on the page count as well, so that pages arriving after the index still bring their
 * thumbnail into view.
 */
function useCurrentInView(row: RowRef, activeIndex: number, pageCount: number) {
  useEffect(() => {
    const thumb = pageCount > 0 && row.current?.children[activeIndex]
    if (!row.current || !(thumb instanceof HTMLElement)) return
    const { scrollLeft, clientWidth } = row.current
    const { offsetLeft, offsetWidth } = thumb
    if (offsetLeft >= scrollLeft && offsetLeft + offsetWidth <= scrollLeft + clientWidth) return
    // Puts the thumbnail in the middle: at offset 900, 100 wide in a row of 500, it scrolls to 900
    // - 200 = 700. Near the start the result would be negative, hence the 0.
    const left = Math.max(0, offsetLeft - (clientWidth - offsetWidth) / 2)
    row.current.scrollTo({ left, behavior: 'smooth' })
  }, [row, activeIndex, pageCount])
}

function ScrollingThumbs<Page extends ThumbPage>({ row, ...props }: ThumbStripProps<Page> & { row: RowRef }) {
  const { isDragging, hasDragged, handlers } = useDragScroll(row)
  const { onSelect } = props
  const select: typeof onSelect = useCallback(
    (position, modifiers) => {
      // A drag ends in a click on the thumbnail under the pointer, which would otherwise choose
      // that page.
      if (!hasDragged()) onSelect(position, modifiers)
    },
    [hasDragged, onSelect],
  )
  return (
    <div ref={row} className={styles.row} data-dragging={isDragging} {...handlers}>
      {props.pages.map((page, position) => (
        <div key={`${page.index}-${position}`} className={styles.thumb}>
          <Thumb {...props} onSelect={select} page={page} position={position} />
        </div>
      ))}
    </div>
  )
}
