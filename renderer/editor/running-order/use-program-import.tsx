import { App } from 'antd'
import { useState } from 'react'
import type { ProgramDocument, Slide } from '../../../bridge/records/program'
import { describe, say } from '../../../bridge/say'
import { readItems } from '../../program/load'
import { useProgramStore } from '../../program/store'
import { programAPI } from '../../system/program'
import { putIntoWords } from '../../texts/from-main'
import { Later } from '../startup/Later'

/** Takes items out of another programme file, beside the programme that stays open. */
export function useProgramImport() {
  const { message } = App.useApp()
  const [isReading, setReading] = useState(false)
  const [loaded, setLoaded] = useState<ProgramDocument | null>(null)
  const forget = () => setLoaded(null)

  const startImport = async () => {
    if (isReading) return
    setReading(true)
    try {
      // Without an answer the dialog was cancelled, or the reader has already said what is wrong with the file.
      const opened = await programAPI.load()
      if (opened) setLoaded({ ...opened.program, program: readItems(opened.program) })
    } catch (error) {
      console.error('[import]', error)
      message.error(putIntoWords(say('open-failed', { reason: describe(error) })))
    } finally {
      setReading(false)
    }
  }

  const append = (slides: readonly Slide[]) => {
    useProgramStore.getState().addSlides(slides.map(({ id: _, ...slide }) => slide))
    forget()
  }

  const importDialog = (
    <Later
      part="ImportPreviewModal"
      open={loaded !== null}
      program={loaded}
      onImport={append}
      onCancel={forget}
    />
  )
  return { startImport, isReading, importDialog }
}
