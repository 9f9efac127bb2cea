import { useEffect } from 'react'
import { useProgramStore } from '../../program/store'

const panels = useProgramStore.getState

/**
 * A panel that was folded away is there while it is needed. Without its form an edit would only lock the running order,
 * in the middle of a service perhaps.
 */
export function useUnfolding(): void {
  const isEditing = useProgramStore((state) => state.editingSlideId !== null)
  const isStyling = useProgramStore((state) => state.designingSectionIndex !== null || state.batchSelectMode)

  useEffect(() => {
    if (!isEditing || !panels().editorCollapsed) return
    panels().setEditorCollapsed(false)
    return () => panels().setEditorCollapsed(true)
  }, [isEditing])

  useEffect(() => {
    if (!isStyling || !panels().stylePanelCollapsed) return
    panels().setStylePanelCollapsed(false)
    return () => panels().setStylePanelCollapsed(true)
  }, [isStyling])
}
