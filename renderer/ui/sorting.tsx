import { closestCenter, type DndContextProps, DragOverlay, useDndContext } from '@dnd-kit/core'
import { createPortal } from 'react-dom'
import { zoomOf } from './zoom-of'

/** A click is no drag, however unsteady the hand. Defined once: new options would draw every sorted thing again. */
export const grip = { activationConstraint: { distance: 5 } }

/** Where an element stands on the screen without the way it is being moved, also in an area that is zoomed. */
function measure(element: HTMLElement) {
  const { left, top, width, height } = element.getBoundingClientRect()
  const { transform } = getComputedStyle(element)
  const { m41, m42 } = new DOMMatrixReadOnly(transform === 'none' ? '' : transform)
  const zoom = zoomOf(element)
  const [x, y] = [left - m41 * zoom, top - m42 * zoom]
  return { left: x, top: y, width, height, right: x + width, bottom: y + height }
}

/** Only the list itself scrolls under what is dragged, not all that it stands in. */
const isSortedList = (element: Element) =>
  element.querySelector(':scope > [data-dragging]:not([data-dragging="false"])') !== null

/** What all sorted lists have in common. The one being dragged carries `data-dragging`. */
export const sorting = {
  collisionDetection: closestCenter,
  autoScroll: { canScroll: isSortedList },
  // Measured again and again: the kit's own reckoning of a scrolled list is wrong where that is zoomed.
  measuring: { draggable: { measure }, droppable: { measure, frequency: 100 } },
  // What is dragged shows by itself where it is going.
  accessibility: {
    announcements: {
      onDragStart: () => undefined,
      onDragOver: () => undefined,
      onDragEnd: () => undefined,
      onDragCancel: () => undefined,
    },
    screenReaderInstructions: { draggable: '' },
  },
} satisfies DndContextProps

/**
 * A copy of what is dragged, under the pointer and above everything. If the thing itself left its list, the list would
 * grow after it and scroll without end.
 */
export function DraggedCopy() {
  const { activeNode } = useDndContext()
  const list = activeNode?.parentElement
  const fill = (box: HTMLElement | null) => {
    if (!box || !activeNode) return
    const copy = activeNode.cloneNode(true) as HTMLElement
    copy.style.transform = ''
    delete copy.dataset.dragging
    box.replaceChildren(copy)
    // Lists hand their looks and sizes down to what they hold.
    for (const name of list?.style ?? []) {
      if (name.startsWith('--')) box.style.setProperty(name, list?.style.getPropertyValue(name) ?? '')
    }
  }
  return createPortal(
    <DragOverlay dropAnimation={null}>
      {activeNode && (
        <div
          ref={fill}
          inert
          className={list?.className}
          style={{ zoom: zoomOf(activeNode), overflow: 'visible' }}
        />
      )}
    </DragOverlay>,
    document.body,
  )
}
