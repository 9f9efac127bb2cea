import {
  type DndContextProps,
  type DragEndEvent,
  KeyboardSensor,
  PointerSensor,
  useSensor,
  useSensors,
} from '@dnd-kit/core'
import { sortableKeyboardCoordinates } from '@dnd-kit/sortable'
import { useState } from 'react'
import { useProgramStore } from '../../program/store'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../../ui/escape-chain'
import { grip, sorting } from '../../ui/sorting'

const arrowKeys = { coordinateGetter: sortableKeyboardCoordinates }

/** Lets the tabs of the outputs change places, by mouse or with the arrow keys. */
export function useTabSorting(): DndContextProps {
  const sensors = useSensors(useSensor(PointerSensor, grip), useSensor(KeyboardSensor, arrowKeys))
  const [isDragging, setDragging] = useState(false)

  // Escape doesn't reach the page as a key, and the sorting kit knows no other way to give up.
  useEscapeToClose(
    isDragging,
    () => document.dispatchEvent(new KeyboardEvent('keydown', { code: 'Escape' })),
    ESCAPE_PRIORITY.DROPDOWN,
  )

  const drop = ({ active, over }: DragEndEvent) => {
    setDragging(false)
    const { profiles, reorderProfiles } = useProgramStore.getState()
    const placeOf = (id: unknown) => profiles.findIndex((profile) => profile.id === id)
    if (over && over.id !== active.id) reorderProfiles(placeOf(active.id), placeOf(over.id))
  }

  return {
    ...sorting,
    sensors,
    onDragStart: () => setDragging(true),
    onDragCancel: () => setDragging(false),
    onDragEnd: drop,
  }
}
