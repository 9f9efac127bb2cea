import { App } from 'antd'
import { useEffect } from 'react'
import type { HandedOverProgram } from '../../../bridge/records'
import { programAPI } from '../../system/program'
import { takeOver } from '../files/take-over'
import { OPEN_FAILED } from '../files/use-file-operations'

/** Programme files that come from outside: with the start, from a second launch, from the system. */
export function OpenedPrograms(): null {
  const { message } = App.useApp()
  useEffect(() => {
    const open = (opened: HandedOverProgram) => {
      try {
        takeOver(opened)
        if (opened.filePath) programAPI.addRecentFile(opened.filePath)
      } catch (error) {
        console.error('[editor] the opened programme could not be shown:', error)
        message.error(OPEN_FAILED)
      }
    }
    programAPI.getPendingFile().then((pending) => pending && open(pending))
    return programAPI.onFileOpened(open)
  }, [message])
  return null
}
