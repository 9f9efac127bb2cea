import { useEffect } from 'react'
import { useProgramStore } from '../../program/store'
import { systemAPI } from '../../system/system'
import { useNewest } from '../../ui/use-newest'
import { startNewProgram } from '../files/new-program'
import { useFileOperations } from '../files/use-file-operations'
import { clearAll, hasScreens, logFailure, projectCurrent } from '../outputs/use-projector'

/** The keys that the main process takes for the editor, wherever the focus is. */
export function useShortcuts(toggleCloud: () => void): void {
  const newestToggleCloud = useNewest(toggleCloud)
  const { handleLoad, handleSaveClick, handleSaveAsClick } = useFileOperations()

  useEffect(() => {
    const programme = useProgramStore.getState
    const whileProjecting = (act: () => Promise<void>) => () => {
      if (hasScreens()) act().catch(logFailure)
    }
    const subscriptions = [
      systemAPI.onShortcutNew(startNewProgram),
      systemAPI.onShortcutSave(handleSaveClick),
      systemAPI.onShortcutSaveAs(handleSaveAsClick),
      systemAPI.onShortcutOpen(handleLoad),
      systemAPI.onShortcutToggleEditor(() => programme().setEditorCollapsed(!programme().editorCollapsed)),
      systemAPI.onShortcutToggleStyle(() =>
        programme().setStylePanelCollapsed(!programme().stylePanelCollapsed),
      ),
      systemAPI.onShortcutToggleBoth(() => programme().toggleBothCollapsed()),
      systemAPI.onShortcutToggleCloud(() => newestToggleCloud.current()),
      systemAPI.onShortcutProjectCurrent(whileProjecting(projectCurrent)),
      systemAPI.onShortcutClearProjector(whileProjecting(clearAll)),
    ]
    return () => {
      for (const unsubscribe of subscriptions) unsubscribe()
    }
  }, [handleLoad, handleSaveClick, handleSaveAsClick, newestToggleCloud])
}
