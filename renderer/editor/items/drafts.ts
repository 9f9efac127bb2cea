import { useCallback, useEffect, useRef, useState } from 'react'
import type { Slide } from '../../../bridge/records/program'
import { unlessEmpty } from '../../program/plain-data'
import { CREATION_DRAFT_ID, type NewSlide } from '../../program/records'
import { useProgramStore } from '../../program/store'
import { useDebouncedCallback } from '../../ui/use-debounced-callback'
import { useNewest } from '../../ui/use-newest'

/** Long enough that the preview isn't drawn at every key, short enough that nobody waits for it. */
const TYPING_DELAY = 50

const store = () => useProgramStore.getState()

/**
 * Keeps the form of one item apart from the next: each begins anew and takes nothing along. So does an empty item that
 * is filled from elsewhere while it is open, as by the tour.
 */
export const formKey = (editingSlide: Slide | null) =>
  editingSlide ? `${editingSlide.id}${editingSlide.placeholder ? ' empty' : ''}` : 'new'

/** Clears a form when the operator gives the new item up. What is typed into an edit stays. */
export function useEditorReset(isEditing: boolean, clear: () => void): void {
  const newest = useNewest(clear)
  useEffect(() => {
    if (isEditing) return
    return useProgramStore.subscribe((state, previous) => {
      if (state.editorResetTrigger > previous.editorResetTrigger) newest.current()
    })
  }, [isEditing, newest])
}

/** The preview lets go of an unfinished item when its form goes away. */
export function useDraftEnd(): void {
  useEffect(() => () => store().setCreationDraft(null), [])
}

/** Shows an unfinished item in the preview. It keeps the look that it has been given there. */
export function showCreationDraft(item: NewSlide | null, style = store().creationDraft?.style): void {
  store().setCreationDraft(item && ({ ...item, id: CREATION_DRAFT_ID, ...(style && { style }) } as Slide))
}

interface TextFormOptions<Fields> {
  readonly isEditing: boolean
  readonly initial: Fields
  readonly empty: Fields
  /** Shows the values in the preview; called a moment after the operator has stopped typing. */
  show(fields: Fields): void
}

/** A form of plain texts that the preview follows. */
export function useTextForm<Fields extends Readonly<Record<string, string>>>(
  options: TextFormOptions<Fields>,
) {
  const { isEditing, initial, empty, show } = options
  const [fields, setFields] = useState(initial)
  const showSoon = useDebouncedCallback(() => show(fields), TYPING_DELAY)

  const change = (changes: Partial<Fields>) => {
    setFields((current) => ({ ...current, ...changes }))
    showSoon()
  }
  const clear = () => change(empty)
  useEditorReset(isEditing, clear)
  useDraftEnd()
  return { fields, change, clear }
}

/**
 * Keeps an item made from a file in the preview; hand over the same object until its content changes. While an
 * item is edited the style panel works on this draft: `getStyle` answers the look to save with the item.
 */
export function useFileItemDraft(item: NewSlide | null, editingSlide: Slide | null) {
  const isEditing = editingSlide !== null
  // Survives the moments without a draft, such as an emptied title.
  const editedStyle = useRef(editingSlide?.style)

  const getStyle = useCallback(() => {
    const { creationDraft } = store()
    if (!creationDraft) return editedStyle.current
    if (isEditing) editedStyle.current = creationDraft.style
    return unlessEmpty(creationDraft.style)
  }, [isEditing])

  useEffect(() => showCreationDraft(item, getStyle()), [item, getStyle])
  useDraftEnd()
  return { getStyle }
}
