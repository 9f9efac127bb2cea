/*
 * Registers one handler per layer in the shared escape chain. Each looks up the present state when
 * Escape is pressed, answers false if its layer isn't open, so that another handler can have the
 * press, and otherwise leaves the layer and answers true. The edit, the new item, the batch and
 * the overview share one priority, so that number doesn't rank them among themselves.
 */
import { useProgramStore } from '../../program/store'
import { ESCAPE_PRIORITY, useEscapeHandler } from '../../ui/escape-chain'
import { layNewItemsAside } from '../items/form-drafts'
import { hasWindows, logFailure } from '../outputs/on-air'
import { closeAll } from '../outputs/use-projector'

/** Above every dialog, below the edit it belongs to. */
const SECTION_DESIGN = 45

/** What Escape leaves, one layer at a press: the section design, the edit, the new item, the batch, the overview, the projection. */
export function useEscapeLayers(): void {
  useEscapeHandler(
    'stop-designing-section',
    () => {
      const { designingSectionIndex, stopDesigningSection } = useProgramStore.getState()
      // Compared with null because 0 is an index too: a plain falsy check would pass over the
      // first section.
      if (designingSectionIndex === null) return false
      stopDesigningSection()
      return true
    },
    SECTION_DESIGN,
  )
  useEscapeHandler(
    'cancel-editing',
    () => {
      const { editingSlideId, cancelEditing } = useProgramStore.getState()
      if (!editingSlideId) return false
      cancelEditing()
      return true
    },
    ESCAPE_PRIORITY.EDITING,
  )
  useEscapeHandler(
    'leave-new-item',
    () => {
      if (!useProgramStore.getState().creationDraft) return false
      layNewItemsAside()
      return true
    },
    ESCAPE_PRIORITY.EDITING,
  )
  useEscapeHandler(
    'leave-batch-mode',
    () => {
      const { batchSelectMode, setBatchSelectMode } = useProgramStore.getState()
      if (!batchSelectMode) return false
      setBatchSelectMode(false)
      return true
    },
    ESCAPE_PRIORITY.EDITING,
  )
  useEscapeHandler(
    'leave-overview',
    () => {
      const { overviewMode, toggleOverviewMode } = useProgramStore.getState()
      // Without this check the toggle would open the overview when it is closed.
      if (!overviewMode) return false
      toggleOverviewMode()
      return true
    },
    ESCAPE_PRIORITY.EDITING,
  )
  useEscapeHandler(
    'close-projector',
    () => {
      if (!hasWindows()) return false
      // The handler answers without waiting for the windows to close; a failure ends up in the
      // log.
      closeAll().catch(logFailure)
      return true
    },
    ESCAPE_PRIORITY.PROJECTOR,
  )
}
