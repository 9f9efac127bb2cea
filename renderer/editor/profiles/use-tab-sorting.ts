import {
  closestCenter,
  type DndContextProps,
  type DragEndEvent,
  KeyboardSensor,
  PointerSensor,
  useSensor,
  useSensors,
} from '@dnd-kit/core'
import { sortableKeyboardCoordinates } from '@dnd-kit/sortable'
import { useState } from 'react'
import { ESCAPE_PRIORITY, useEscapeHandler } from '../../shared/escape-chain'
import { useProgramStore } from '../../shared/program/store'

/** A click is no drag, however unsteady the hand. Defined once, or each drawing would make new sensors. */
const grip = { activationConstraint: { distance: 5 } }
const arrowKeys = { coordinateGetter: sortableKeyboardCoordinates }

/** The tabs themselves show where the dragged one is going. */
const silent = {
  announcements: {
    onDragStart: () => undefined,
    onDragOver: () => undefined,
    onDragEnd: () => undefined,
    onDragCancel: () => undefined,
  },
  screenReaderInstructions: { draggable: '' },
}

/** Lets the tabs of the outputs change places, by mouse or with the arrow keys. */
export function useTabSorting(): DndContextProps {
  const sensors = useSensors(useSensor(PointerSensor, grip), useSensor(KeyboardSensor, arrowKeys))
  const [isDragging, setDragging] = useState(false)

  // Escape doesn't reach the page as a key, and the sorting kit knows no other way to give up.
  useEscapeHandler(
    'profile-drag',
    () => {
      if (isDragging) document.dispatchEvent(new KeyboardEvent('keydown', { code: 'Escape' }))
      return isDragging
    },
    ESCAPE_PRIORITY.DROPDOWN,
  )

  const drop = ({ active, over }: DragEndEvent) => {
    setDragging(false)
    const { profiles, reorderProfiles } = useProgramStore.getState()
    const placeOf = (id: unknown) => profiles.findIndex((profile) => profile.id === id)
    if (over && over.id !== active.id) reorderProfiles(placeOf(active.id), placeOf(over.id))
  }

  return {
    sensors,
    collisionDetection: closestCenter,
    accessibility: silent,
    onDragStart: () => setDragging(true),
    onDragCancel: () => setDragging(false),
    onDragEnd: drop,
  }
}
