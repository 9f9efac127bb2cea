import { App, Button } from 'antd'
import { useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import type { DisplayInfo } from '../../../bridge/records'
import { DEFAULT_OUTPUT } from '../../../bridge/records/program'
import { useProgramStore } from '../../program/store'
import { FAILURE_SECONDS } from '../../ui/failure-seconds'
import { liveOutputs, logFailure } from './on-air'
import { useProjectorStore } from './projector-store'
import { getAssignedOutputs, openAllInstead } from './use-projector'

const OWN_OUTPUTS = 'own-outputs'
const LOST_DRAWINGS = 'lost-drawings'

/** Says why a wall is dark or shows less than it could; the list of outputs is closed most of the time. */
export function useOutputNotices(): void {
  const { t } = useTranslation(['editor', 'program'])
  const { message } = App.useApp()
  useEffect(() => {
    const warn = (text: string) => message.warning(text, FAILURE_SECONDS)

    const offerOwnOutputs = () => {
      const open = () => {
        message.destroy(OWN_OUTPUTS)
        openAllInstead().catch(logFailure)
      }
      message.open({
        key: OWN_OUTPUTS,
        type: 'info',
        duration: FAILURE_SECONDS,
        content: (
          <>
            {t('projector.outputsClosed')}
            <Button type="link" size="small" onClick={open}>
              {t('projector.openAll')}
            </Button>
          </>
        ),
      })
    }

    return useProjectorStore.subscribe((now, before) => {
      const { availableDisplays, isOpen, instanceWarnings, emptyTries } = now
      if (emptyTries !== before.emptyTries) warn(t('program:list.placeholderNotFilled'))
      const there = new Set(availableDisplays.map(({ id }) => id))
      const lost = before.availableDisplays.filter(({ id }) => !there.has(id))
      const wasInUse = ({ id }: DisplayInfo) =>
        isOpen || Object.values(instanceWarnings).some((warning) => warning?.displayId === id)
      if (lost.some(wasInUse)) warn(t('projector.displayDisconnectedHint'))

      for (const [id, warning] of Object.entries(instanceWarnings)) {
        if (warning?.type !== 'noDisplay' || warning === before.instanceWarnings[id]) continue
        warn(t('projector.notOpened', { name: nameOf(id) ?? t('projector.defaultProfile') }))
      }

      const hasOwn = useProgramStore.getState().profiles.length > 0 && getAssignedOutputs().length > 0
      if (isOpen && !before.isOpen && hasOwn && liveOutputs().length === 0) offerOwnOutputs()
      if (!isOpen && before.isOpen) message.destroy(OWN_OUTPUTS)
    })
  }, [t, message])

  useEffect(() => {
    // The preview loses them as the walls do. Each frame may be reported.
    const sayLost = () =>
      message.warning({ key: LOST_DRAWINGS, content: t('widget.drawingsLost'), duration: FAILURE_SECONDS })
    window.addEventListener('shell:frames-lost', sayLost)
    return () => window.removeEventListener('shell:frames-lost', sayLost)
  }, [t, message])
}

const nameOf = (outputId: string) =>
  outputId === DEFAULT_OUTPUT
    ? undefined
    : useProgramStore.getState().profiles.find(({ id }) => id === outputId)?.name
