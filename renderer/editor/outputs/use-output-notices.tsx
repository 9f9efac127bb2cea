/*
 * Shows the operator short messages about outputs whose display is gone, outputs that stay closed
 * while the default one opens, placeholders left unfilled and lost drawings. One subscription to
 * the projector store compares the state before and after a change, and opens or removes messages
 * by key; a window event reports the lost drawings. The buttons in a message act through
 * `chooseDisplay` and `openAllAssigned`. The list of free displays reads the store itself, so it
 * stays current while its message is up.
 */
import { App, Button } from 'antd'
import { useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import { DEFAULT_OUTPUT } from '../../../bridge/records/program'
import { isPlainWindow } from '../../../bridge/seats'
import { useProgramStore } from '../../program/store'
import { FAILURE_SECONDS } from '../../ui/failure-seconds'
import { logFailure } from './on-air'
import { useProjectorStore } from './projector-store'
import { useDisplayList } from './use-display-list'
import { chooseDisplay, openAllAssigned } from './use-projector'

/**
 * A message opened again under its key replaces the one on screen, and `destroy` can take away
 * just that one.
 */
const OWN_OUTPUTS = 'own-outputs'
const LOST_DRAWINGS = 'lost-drawings'

/** Says why a wall is dark or shows less than it could; the list of outputs is closed most of the time. */
export function useOutputNotices(): void {
  const { t } = useTranslation(['editor', 'program', 'common'])
  const { message } = App.useApp()
  useEffect(() => {
    const warn = (text: string) => message.warning(text, FAILURE_SECONDS)

    const offerOwnOutputs = () => {
      const open = () => {
        message.destroy(OWN_OUTPUTS)
        openAllAssigned().catch(logFailure)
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

    /** The wall stays dark until somebody says where else it goes on. */
    const offerDisplays = (outputId: string) => {
      const choose = (displayId: number) => {
        message.destroy(outputId)
        chooseDisplay(outputId, displayId)
      }
      // The output's id is the key, so two lost outputs have a message apiece, and one whose
      // status changes again doesn't pile up a second.
      message.open({
        key: outputId,
        type: 'warning',
        duration: FAILURE_SECONDS,
        content: (
          <>
            {t('projector.notConnected', { name: nameOf(outputId) ?? t('projector.defaultProfile') })}
            {!isPlainWindow(outputId) && <FreeDisplays onChoose={choose} />}
          </>
        ),
      })
    }

    // The effect hands back the unsubscribe function, so a new `t` or `message` replaces the
    // listener and doesn't add one.
    return useProjectorStore.subscribe((now, before) => {
      const { emptyTries, statuses, availableDisplays } = now
      if (emptyTries !== before.emptyTries) warn(t('program:list.placeholderNotFilled'))
      const isKnown = (displayId?: number) => before.availableDisplays.some(({ id }) => id === displayId)
      // In another socket the same display has another number.
      const isAnyNew = availableDisplays.some(({ id }) => !isKnown(id))
      for (const [id, { displayDisconnected, displayId }] of Object.entries(statuses)) {
        const isBack = availableDisplays.some((display) => display.id === displayId)
        // An unchanged status matters again only when a display is new and the output's own is
        // still gone. From displays [1] to [1, 3], an output lost on 2 is offered again, now with
        // 3 in the list.
        if (statuses[id] === before.statuses[id] && (!isAnyNew || isBack)) continue
        // What was covered is missed by nobody.
        if (displayDisconnected && !before.statuses[id]?.displayTaken) offerDisplays(id)
        else message.destroy(id)
      }

      const [isOpen, wasOpen] = [now, before].map((state) => state.statuses[DEFAULT_OUTPUT]?.isOpen)
      const others = Object.values(statuses).filter(({ profileId }) => profileId !== DEFAULT_OUTPUT)
      const hasOwn = others.some(({ displayId }) => displayId !== undefined)
      // `every` is true of an empty list, but `hasOwn` is false then, so nothing is offered
      // without other outputs.
      const isAlone = others.every((status) => !status.isOpen)
      if (isOpen && !wasOpen && hasOwn && isAlone) offerOwnOutputs()
      if (!isOpen && wasOpen) message.destroy(OWN_OUTPUTS)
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

/** A display that has just been plugged in is lit a moment later, and then nobody else is sent there. */
function FreeDisplays({ onChoose }: { onChoose(displayId: number): void }) {
  const displays = useDisplayList(useProjectorStore((state) => state.availableDisplays))
  const statuses = useProjectorStore((state) => state.statuses)
  // `flatMap` drops the empty array of a closed output, so the display of that one counts as free.
  const lit = Object.values(statuses).flatMap(({ isOpen, displayId }) => (isOpen ? displayId : []))
  const free = displays.filter(({ display }) => !display.isOperators && !lit.includes(display.id))
  return free.map(({ display: { id }, name }) => (
    <Button key={id} type="link" size="small" onClick={() => onChoose(id)}>
      {name}
    </Button>
  ))
}

/**
 * Undefined for the default output, which the message then calls by its translated name.
 */
const nameOf = (outputId: string) =>
  outputId === DEFAULT_OUTPUT
    ? undefined
    : useProgramStore.getState().profiles.find(({ id }) => id === outputId)?.name
