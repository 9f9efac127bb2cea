import { App } from 'antd'
import { useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import type { HandedOverProgram } from '../../../bridge/records'
import { programAPI } from '../../system/program'
import { takeOver } from '../files/take-over'

/** Programme files that come from outside: with the start, from a second launch, from the system. */
export function OpenedPrograms(): null {
  const { t } = useTranslation('common')
  const { message } = App.useApp()
  useEffect(() => {
    const open = (opened: HandedOverProgram) => {
      try {
        void takeOver(opened)
        if (opened.filePath) programAPI.addRecentFile(opened.filePath)
      } catch (error) {
        console.error('[editor] the opened programme could not be shown:', error)
        message.error(t('titleBar.openFailed'))
      }
    }
    programAPI.getPendingFile().then((pending) => pending && open(pending))
    return programAPI.onFileOpened(open)
  }, [message, t])
  return null
}
