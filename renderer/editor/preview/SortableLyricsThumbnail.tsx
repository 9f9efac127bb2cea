import { useSortable } from '@dnd-kit/sortable'
import type { CSSProperties, ReactNode } from 'react'
import { zoomOf } from '../../ui/zoom-of'

interface SortableState {
  readonly isDragging: boolean
  readonly setNodeRef: (element: HTMLElement | null) => void
  readonly style: CSSProperties
  /** for the part of the card that is gripped */
  readonly listeners: ReturnType<typeof useSortable>['listeners']
}

interface SortableLyricsThumbnailProps {
  readonly id: string
  readonly disabled: boolean
  readonly children: (state: SortableState) => ReactNode
}

/** Gives a card its part in being dragged to another place. */
export function SortableLyricsThumbnail({ id, disabled, children }: SortableLyricsThumbnailProps) {
  const { isDragging, setNodeRef, node, transform, transition, listeners } = useSortable({ id, disabled })
  // The way is measured on the screen, but the card moves inside an area that may be zoomed.
  const zoom = transform ? zoomOf(node.current) : 1
  return children({
    isDragging,
    setNodeRef,
    listeners,
    style: {
      transform: transform ? `translate(${transform.x / zoom}px, ${transform.y / zoom}px)` : undefined,
      transition,
    },
  })
}
