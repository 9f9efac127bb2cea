/*
 * Subscribes to the shortcut events of systemAPI while the calling component is mounted, and turns
 * each one into a file, panel, cloud or projection action. The file handlers are handed over as
 * they are, whereas the panel and cloud keys look up the present state when they arrive. Keys for
 * the panels do nothing while the cloud is open, and the two projection keys check first whether
 * there is something to act on.
 */
import { useEffect } from 'react'
import { useProgramStore } from '../../program/store'
import { systemAPI } from '../../system/system'
import { useNewest } from '../../ui/use-newest'
import { startNewProgram } from '../files/new-program'
import { useFileOperations } from '../files/use-file-operations'
import { clearAll, hasWindows, isProjecting, logFailure, projectCurrent } from '../outputs/on-air'

/** The keys that the main process takes for the editor, wherever the focus is. */
export function useShortcuts(isInCloud: boolean, toggleCloud: () => void): void {
  // Neither value is among the effect's dependencies, so the listeners must read them from
  // newest.current at the time of the key.
  const newest = useNewest({ isInCloud, toggleCloud })
  const { handleLoad, handleSaveClick, handleSaveAsClick } = useFileOperations()

  useEffect(() => {
    // The getter, not its result: a toggle has to negate the state that holds when the key
    // arrives.
    const programme = useProgramStore.getState
    const doNow = (act: () => Promise<void>) => act().catch(logFailure)
    /** Panels that nobody sees stay as they are. */
    const foldIfSeen = (fold: () => void) => () => {
      if (!newest.current.isInCloud) fold()
    }
    const subscriptions = [
      systemAPI.onShortcutNew(startNewProgram),
      systemAPI.onShortcutSave(handleSaveClick),
      systemAPI.onShortcutSaveAs(handleSaveAsClick),
      systemAPI.onShortcutOpen(handleLoad),
      systemAPI.onShortcutToggleEditor(
        foldIfSeen(() => programme().setEditorCollapsed(!programme().editorCollapsed)),
      ),
      systemAPI.onShortcutToggleStyle(
        foldIfSeen(() => programme().setStylePanelCollapsed(!programme().stylePanelCollapsed)),
      ),
      systemAPI.onShortcutToggleBoth(foldIfSeen(() => programme().toggleBothCollapsed())),
      systemAPI.onShortcutToggleCloud(() => newest.current.toggleCloud()),
      // Also for a small group that follows on phones alone.
      systemAPI.onShortcutProjectCurrent(() => isProjecting() && doNow(projectCurrent)),
      systemAPI.onShortcutClearProjector(() => hasWindows() && doNow(clearAll)),
    ]
    // Also runs before the effect subscribes anew with changed handlers; otherwise one key press
    // would save or open twice.
    return () => {
      for (const unsubscribe of subscriptions) unsubscribe()
    }
  }, [handleLoad, handleSaveClick, handleSaveAsClick, newest])
}
