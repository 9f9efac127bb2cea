import { useEffect } from 'react'
import { flushSync } from 'react-dom'
import { lookAgainOnReturn } from '../system/new-addresses'
import { sermonAPI } from '../system/sermon'
import { followItem, loadSermon } from './opening'
import { ProgrammeFile } from './ProgrammeFile'
import { listenForItems } from './save-queue'
import { finishSermon, saveChanges } from './saving'
import { TemplateChooser } from './screens/TemplateChooser'
import { WritingScreen } from './screens/WritingScreen'
import { hasContent, useSermon } from './sermon-document'
import { useWindowKeys } from './use-window-keys'

/** Waits for a sermon, lets a new one begin from a template, and then is a place to write. */
export function SermonWriterApp() {
  useWindowKeys()
  useEffect(() => {
    const stops = [
      // At once: a key pressed in between would still go into the last sermon's text.
      sermonAPI.onWindowLoadData((data) => flushSync(() => loadSermon(data))),
      sermonAPI.onWindowBeforeClose(() => finishSermon().finally(sermonAPI.windowCloseReady)),
      workingCopy.onLastEditWanted(() => saveChanges().finally(workingCopy.confirmLastEdit)),
      listenForItems(),
      lookAgainOnReturn(),
      sermonDesk.onItemChanged(followItem),
    ]
    // Drawn anew after a fault, the window has its sermon already.
    if (!useSermon.getState().item) sermonDesk.startListening()
    return () => {
      for (const stop of stops) stop()
    }
  }, [])

  const isLoaded = useSermon((state) => state.item !== null)
  const wantsTemplate = useSermon((state) => state.wantsTemplate && !hasContent(state))
  if (!isLoaded) return <p className="waiting">正在加载...</p>
  return (
    <>
      {wantsTemplate ? <TemplateChooser /> : <WritingScreen />}
      <ProgrammeFile />
    </>
  )
}
