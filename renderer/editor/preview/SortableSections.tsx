/*
 * Wraps the cards of one song in a drag area and turns a finished drag into a move in the
 * programme store. Ids are built from places alone, handed to the sorting context, and read back
 * into places when a card is dropped.
 */
import { DndContext, type DragEndEvent, PointerSensor, useSensor, useSensors } from '@dnd-kit/core'
import { rectSortingStrategy, SortableContext } from '@dnd-kit/sortable'
import { type ReactNode, useMemo } from 'react'
import { useProgramStore } from '../../program/store'
import { DraggedCopy, grip, sorting } from '../../ui/sorting'

/** Sections have no identity of their own: the place is all that names one. */
export const sortableId = (index: number) => `section-${index}`
/**
 * Undoes sortableId: "section-3" splits at the hyphen and gives 3.
 */
const indexOf = (id: string | number) => Number(String(id).split('-').at(-1))

interface SortableSectionsProps {
  readonly slideId: string
  readonly count: number
  readonly children: ReactNode
}

/** Lets the cards of a song change places. */
export function SortableSections({ slideId, count, children }: SortableSectionsProps) {
  const sensors = useSensors(useSensor(PointerSensor, grip))
  const ids = useMemo(() => Array.from({ length: count }, (_, index) => sortableId(index)), [count])

  const onDragEnd = ({ active, over }: DragEndEvent) => {
    // There is no target when a card is let go outside the others, and its own place means no
    // move.
    if (!over || over.id === active.id) return
    useProgramStore.getState().moveSection(slideId, indexOf(active.id), indexOf(over.id))
  }
  return (
    <DndContext {...sorting} sensors={sensors} onDragEnd={onDragEnd}>
      <SortableContext items={ids} strategy={rectSortingStrategy}>
        {children}
      </SortableContext>
      <DraggedCopy />
    </DndContext>
  )
}
