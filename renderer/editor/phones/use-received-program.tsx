import { App, Button } from 'antd'
import { useCallback } from 'react'
import { useTranslation } from 'react-i18next'
import type { HandedOverProgram } from '../../../bridge/records'

/** One place for all: whoever sends ten leaves one notice. */
const NOTICE = 'received-program'
const LONGEST_NAME = 60

/** Holds a programme that a phone has sent while people look at another one, until the operator opens it. */
export function useReceivedProgram(open: (received: HandedOverProgram) => void) {
  const { notification } = App.useApp()
  const { t } = useTranslation('common')
  return useCallback(
    (received: HandedOverProgram, fileName: string) => {
      const openNow = () => {
        notification.destroy(NOTICE)
        open(received)
      }
      notification.info({
        key: NOTICE,
        title: t('titleBar.sentFromPhone', { name: fileName.slice(0, LONGEST_NAME) }),
        actions: (
          <Button type="primary" size="small" onClick={openNow}>
            {t('open')}
          </Button>
        ),
        duration: 0,
        // On the right it would lie over the running order.
        placement: 'bottomLeft',
      })
    },
    [notification, open, t],
  )
}
