/*
 * Wraps the thumbnails in a drag-and-drop context and reports a finished move as two positions. It
 * moves no page itself: the caller changes the order and passes the new pages down. The same
 * position-based keys serve as React keys and as drag ids, which is how a drop finds its way back
 * to positions.
 */
import { DndContext, type DragEndEvent, PointerSensor, useSensor, useSensors } from '@dnd-kit/core'
import { horizontalListSortingStrategy, SortableContext, useSortable } from '@dnd-kit/sortable'
import { type RefObject, useState } from 'react'
import { DraggedCopy, sorting } from '../../ui/sorting'
import { zoomOf } from '../../ui/zoom-of'
import { Thumb, type ThumbPage, type ThumbStripProps } from './Thumb'
import styles from './ThumbStrip.module.css'

/** Shorter movements stay clicks. */
const DRAG_DISTANCE = 6

type SortableProps<Page extends ThumbPage> = ThumbStripProps<Page> & {
  /**
   * Comes from the strip, which scrolls this element. The thumbnails must be its direct children
   * in page order, since both the scrolling and the arrow keys find them by their position there.
   */
  readonly row: RefObject<HTMLDivElement | null>
  onReorder(fromPosition: number, toPosition: number): void
}

/** The strip's thumbnails where the operator may put the pages in another order. */
export function SortableThumbs<Page extends ThumbPage>({ row, onReorder, ...props }: SortableProps<Page>) {
  const [isDragging, setDragging] = useState(false)
  const sensors = useSensors(useSensor(PointerSensor, { activationConstraint: { distance: DRAG_DISTANCE } }))
  // Two pages may carry the same number.
  const keys = props.pages.map((page, position) => `${page.index}-${position}`)

  // Reports a move only if it changes something. With keys 0-0, 1-1 and 2-2, dropping the first on
  // the third calls onReorder(0, 2). A release over no thumbnail gives -1 and a release on its own
  // place gives equal positions; both do nothing.
  const drop = ({ active, over }: DragEndEvent) => {
    setDragging(false)
    const from = keys.indexOf(String(active.id))
    const to = over ? keys.indexOf(String(over.id)) : -1
    if (from >= 0 && to >= 0 && from !== to) onReorder(from, to)
  }

  return (
    <DndContext
      {...sorting}
      sensors={sensors}
      onDragStart={() => setDragging(true)}
      onDragCancel={() => setDragging(false)}
      onDragEnd={drop}
    >
      <SortableContext items={keys} strategy={horizontalListSortingStrategy}>
        <div ref={row} className={styles.row} data-dragging={isDragging}>
          {props.pages.map((page, position) => (
            <SortableThumb
              key={keys[position]}
              id={keys[position]}
              {...props}
              page={page}
              position={position}
            />
          ))}
        </div>
      </SortableContext>
      <DraggedCopy />
    </DndContext>
  )
}

type SortableThumbProps<Page extends ThumbPage> = ThumbStripProps<Page> & {
  /**
   * Must be the entry in the list of keys at this position, or a drop can't be traced to a page.
   */
  readonly id: string
  readonly page: Page
  readonly position: number
}

/** After a drop the places stay and only their pictures change: gliding, they would seem to move back. */
const animateLayoutChanges = () => false

function SortableThumb<Page extends ThumbPage>({ id, ...props }: SortableThumbProps<Page>) {
  const { setNodeRef, node, listeners, transform, transition, isDragging } = useSortable({
    id,
    animateLayoutChanges,
  })
  // The shift is divided by this factor before it is applied: at 1.5, a shift of 30 px is written
  // as 20 px. At rest there is no shift, and nothing is measured.
  const zoom = transform ? zoomOf(node.current) : 1
  return (
    <div
      ref={setNodeRef}
      className={styles.thumb}
      data-dragging={isDragging}
      style={{
        transform: transform ? `translate(${transform.x / zoom}px, ${transform.y / zoom}px)` : undefined,
        transition,
      }}
      {...listeners}
    >
      <Thumb {...props} />
    </div>
  )
}
