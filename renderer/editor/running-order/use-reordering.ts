import { type DragEvent, useState } from 'react'
import { useProgramStore } from '../../program/store'

type DropPlace = number | 'end'

/** The row or the end zone that an event belongs to. */
function placeOf(event: DragEvent): DropPlace | null {
  if (!(event.target instanceof Element)) return null
  const place = event.target.closest<HTMLElement>('[data-drop-place]')?.dataset.dropPlace
  if (place === undefined) return null
  return place === 'end' ? 'end' : Number(place)
}

const isEditing = () => useProgramStore.getState().editingSlideId !== null

/** Moves rows by drag and drop. Whatever is dragged in from outside is taken and ignored. */
export function useReordering() {
  const [draggedIndex, setDraggedIndex] = useState<number | null>(null)
  const [dropPlace, setDropPlace] = useState<DropPlace | null>(null)
  const forget = () => {
    setDraggedIndex(null)
    setDropPlace(null)
  }

  const aim = (event: DragEvent) => {
    event.preventDefault()
    if (draggedIndex !== null) setDropPlace(placeOf(event))
  }

  const dragHandlers = {
    onDragStart: (event: DragEvent) => {
      // Text dragged out of a field starts here too.
      if (!(event.target instanceof Element) || !event.target.matches('[draggable="true"]')) return
      if (isEditing()) {
        event.preventDefault()
        return
      }
      event.dataTransfer.effectAllowed = 'move'
      setDraggedIndex(placeOf(event) as number)
    },
    // Who lets go right after reaching a row has only entered it: that has to be accepted too.
    onDragEnter: aim,
    onDragOver: aim,
    onDragLeave: (event: DragEvent) => {
      const isStillInside =
        event.relatedTarget instanceof Node && event.currentTarget.contains(event.relatedTarget)
      if (!isStillInside) setDropPlace(null)
    },
    onDrop: (event: DragEvent) => {
      event.preventDefault()
      const place = placeOf(event)
      if (draggedIndex !== null && place !== null && !isEditing()) {
        const { program, moveSlide } = useProgramStore.getState()
        const target = place === 'end' ? program.length - 1 : place
        if (target !== draggedIndex) moveSlide(draggedIndex, target)
      }
      forget()
    },
    onDragEnd: forget,
  }
  return { draggedIndex, dropPlace, dragHandlers }
}
