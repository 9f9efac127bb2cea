import { App } from 'antd'
import { useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import type { DisplayInfo } from '../../../bridge/records'
import { FAILURE_SECONDS } from '../../ui/failure-seconds'
import { useProjectorStore } from './projector-store'

/** Says why a wall has gone dark; the list of outputs, which shows it too, is closed most of the time. */
export function useDisplayNotice(): void {
  const { t } = useTranslation('editor')
  const { message } = App.useApp()
  useEffect(
    () =>
      useProjectorStore.subscribe(({ availableDisplays, isOpen, instanceWarnings }, before) => {
        const there = new Set(availableDisplays.map(({ id }) => id))
        const lost = before.availableDisplays.filter(({ id }) => !there.has(id))
        const wasInUse = ({ id }: DisplayInfo) =>
          isOpen || Object.values(instanceWarnings).some((warning) => warning?.displayId === id)
        if (lost.some(wasInUse)) message.warning(t('projector.displayDisconnectedHint'), FAILURE_SECONDS)
      }),
    [t, message],
  )
}
