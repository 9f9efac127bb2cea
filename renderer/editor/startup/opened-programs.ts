import { App } from 'antd'
import { useCallback, useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import type { HandedOverProgram } from '../../../bridge/records'
import { programAPI } from '../../system/program'
import { putIntoWords } from '../../texts/from-main'
import { FAILURE_SECONDS } from '../../ui/failure-seconds'
import { openAskedFor } from '../files/left-work'
import { takeOver } from '../files/take-over'
import { hasWindows } from '../outputs/on-air'
import { useReceivedProgram } from '../phones/use-received-program'

let endFirst = () => {}
/** The file with which the app was started is open, if there was one that can be read. */
export const whenFirstFileIsOpen = new Promise<void>((resolve) => {
  endFirst = resolve
})

/** Programme files that come from outside: with the start, from a second launch, from the system. */
export function OpenedPrograms(): null {
  const { t } = useTranslation('common')
  const { message } = App.useApp()
  const open = useCallback(
    (opened: HandedOverProgram): Promise<void> | undefined => {
      try {
        // What a phone sends, nobody here has asked for.
        const opening = opened.sentAs === undefined ? openAskedFor(opened) : takeOver(opened)
        if (opened.filePath) programAPI.addRecentFile(opened.filePath)
        if (opened.sentAs === undefined) return opening
        for (const damage of opened.damage ?? []) message.error(putIntoWords(damage), FAILURE_SECONDS)
        workingCopy.tellMissingMedia(opened.program)
      } catch (error) {
        console.error('[editor] the opened programme could not be shown:', error)
        message.error(t('titleBar.openFailed'))
      }
    },
    [message, t],
  )
  const holdBack = useReceivedProgram(open)
  useEffect(() => {
    programAPI
      .getPendingFile()
      .then((pending) => pending && open(pending))
      .finally(endFirst)
  }, [open])
  useEffect(
    () =>
      programAPI.onFileOpened((opened) => {
        if (opened.sentAs !== undefined && hasWindows()) holdBack(opened, opened.sentAs)
        else open(opened)
      }),
    [open, holdBack],
  )
  return null
}
