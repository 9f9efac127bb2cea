/*
 * Gives each output a row with its display, its state and its switch, and puts switches for all of
 * them around the rows. Names and sizes come from the program store; statuses, displays and
 * warnings come from the projector store, looked up by output id. The buttons start requests, and
 * rows and buttons follow what the store then holds, so a request that fails leaves no false state
 * behind in the panel. Rejected requests from the buttons end in logFailure.
 */
import { ClearOutlined, CloseOutlined, DesktopOutlined, ReloadOutlined } from '@ant-design/icons'
import { Button, Select, Tag, Tooltip } from 'antd'
import { useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import type { ProjectorInstanceStatus } from '../../../bridge/records'
import { DEFAULT_OUTPUT } from '../../../bridge/records/program'
import { isPlainWindow } from '../../../bridge/seats'
import { useProgramStore } from '../../program/store'
import { projectorAPI } from '../../system/projector'
import { IconButton } from '../../ui/IconButton'
import { usePopup } from '../../ui/use-popup'
import { clearAll, logFailure, projectCurrent } from './on-air'
import styles from './ProjectorPanel.module.css'
import { type InstanceWarning, lookForDisplays, useProjectorStore, willReturn } from './projector-store'
import { useDisplayList } from './use-display-list'
import { chooseDisplay, closeAll, openAllAssigned, openProfileProjector } from './use-projector'

/**
 * The braces matter. An effect may return nothing but a cleanup function, so the promise must not
 * be handed back when this is passed to useEffect.
 */
function refreshDisplays() {
  void lookForDisplays()
}

/** All outputs at a glance: where each one goes, whether it runs, and the switches for one and for all. */
export function ProjectorPanel({ onClose }: { onClose(): void }) {
  const { t } = useTranslation(['editor', 'common'])
  const profiles = useProgramStore((state) => state.profiles)
  const isAnyOpen = useProjectorStore((state) => state.isAnyOpen())
  // Object.values stands outside the selector because it builds a new array at each call, and the
  // store compares a selector's results by identity.
  const statuses = Object.values(useProjectorStore((state) => state.statuses))
  // A window that is expected back counts like an open one for the switches, so that it can still
  // be closed while it is away.
  const isWaiting = statuses.some(willReturn)
  // True when nothing is left to open, which is wider than the name says. An output without a
  // display, or with one that is taken, does not count against it. With Hall open on display 2 and
  // the default output set to the same, taken display, the result is true; it is also true with no
  // statuses at all.
  const areAllOpen = statuses.every(
    ({ displayId, displayTaken, ...status }) =>
      displayId === undefined || displayTaken || status.isOpen || willReturn(status),
  )
  // These have no entry in the programme, so a status is all there is to show them by. They leave
  // the list once they are closed and not expected back, whereas an output keeps its row.
  const plainWindows = statuses.filter(
    (status) => isPlainWindow(status.profileId) && (status.isOpen || willReturn(status)),
  )

  // The empty list makes this run once, when the panel appears; after that the button in the
  // header asks again.
  useEffect(refreshDisplays, [])

  return (
    <section className={styles.panel} aria-label={t('projector.title')}>
      <header className={styles.header}>
        <h2>
          <DesktopOutlined aria-hidden />
          {t('projector.title')}
        </h2>
        <IconButton
          label={t('projector.refreshDisplays')}
          icon={<ReloadOutlined aria-hidden />}
          onClick={refreshDisplays}
        />
        {(isAnyOpen || isWaiting) && (
          <>
            <Tooltip title={t('projector.projectToAll')}>
              <Button type="primary" size="small" onClick={() => projectCurrent().catch(logFailure)}>
                {t('projector.project')}
              </Button>
            </Tooltip>
            <IconButton
              label={t('projector.clearAll')}
              icon={<ClearOutlined aria-hidden />}
              onClick={() => clearAll().catch(logFailure)}
            />
          </>
        )}
        <IconButton label={t('common:close')} icon={<CloseOutlined aria-hidden />} onClick={onClose} />
      </header>
      {!areAllOpen && (
        <Button
          block
          className={styles.openAll}
          icon={<DesktopOutlined aria-hidden />}
          onClick={() => openAllAssigned().catch(logFailure)}
        >
          {t('projector.openAll')}
        </Button>
      )}
      <div className={styles.outputs}>
        <OutputRow id={DEFAULT_OUTPUT} name={t('projector.defaultProfile')} />
        {profiles.map(({ id, name, canvasWidth, canvasHeight }) => (
          <OutputRow key={id} id={id} name={name} size={`${canvasWidth}×${canvasHeight}`} />
        ))}
        {plainWindows.map((status) => (
          <PlainWindowRow key={status.profileId} {...status} />
        ))}
      </div>
      {/* Far from the button that opens them: the second half of a double click there must not close them. */}
      {(isAnyOpen || isWaiting) && (
        <Button block className={styles.closeAll} onClick={() => closeAll().catch(logFailure)}>
          {t('projector.closeAll')}
        </Button>
      )}
    </section>
  )
}

/**
 * One output, the built-in one included, which comes without a size. The switch appears only if
 * there is a display to open on or a window to close. Emptying the select yields undefined, which
 * is passed on as null to take the display away.
 */
function OutputRow({ id, name, size }: { id: string; name: string; size?: string }) {
  const { t } = useTranslation('editor')
  const displays = useDisplayList(useProjectorStore((state) => state.availableDisplays))
  // Each selector picks one value of this output, so a status that changes nothing here does not
  // render the row again. An output that has no status yet counts as closed.
  const isOpen = useProjectorStore((state) => state.statuses[id]?.isOpen ?? false)
  const displayId = useProjectorStore((state) => state.statuses[id]?.displayId)
  // A warning takes the place of the live tag, so a window that is open but in trouble is not
  // shown as plainly projecting.
  const warning = useProjectorStore((state) => state.instanceWarnings[id])
  const { clearInstanceWarning: clearWarning } = useProjectorStore.getState()
  const list = usePopup()

  const toggle = () => {
    if (isOpen) return projectorAPI.closeInstance(id)
    // Cleared on opening only. A crash thus stays visible after its window is closed, until
    // somebody starts the output again.
    clearWarning(id)
    // The promise is returned in both cases, so that the button can catch a failure of either.
    return openProfileProjector(id)
  }

  return (
    <div className={styles.output}>
      <div className={styles.name}>
        <strong title={name}>{name}</strong>
        {size && <span className={styles.size}>{size}</span>}
        {warning ? <WarningTag type={warning} /> : isOpen && <LiveTag />}
      </div>
      <div className={styles.controls}>
        <Select
          {...list}
          size="small"
          className={styles.display}
          allowClear
          aria-label={`${name}: ${t('projector.selectDisplay')}`}
          placeholder={t('projector.selectDisplay')}
          value={displayId}
          options={displays.map(({ display, name }) => ({ value: display.id, label: name }))}
          // A display that is unplugged is no longer in the list, and its number says nothing to anybody.
          labelRender={({ label, value }) =>
            displays.some(({ display }) => display.id === value) ? label : t('projector.displayDisconnected')
          }
          onChange={(chosen?: number) => chooseDisplay(id, chosen ?? null)}
        />
        {(isOpen || displayId !== undefined) && (
          <Button
            size="small"
            type={isOpen ? 'default' : 'primary'}
            aria-label={`${name}: ${t(isOpen ? 'projector.close' : 'projector.project')}`}
            onClick={() => toggle().catch(logFailure)}
          >
            {t(isOpen ? 'projector.close' : 'projector.project')}
          </Button>
        )}
      </div>
    </div>
  )
}

/** A window that belongs to no output, as those opened before the programme had any. */
function PlainWindowRow({ profileId, displayId, isOpen }: ProjectorInstanceStatus) {
  // The row is named after the display, since the window has no name of its own. It is listed even
  // while closed if it is expected to return, and then shows the warning for a missing display
  // instead of the live tag.
  const { t } = useTranslation('editor')
  const displays = useDisplayList(useProjectorStore((state) => state.availableDisplays))
  // Falls back to the panel's title when the display is not in the list, for instance after it was
  // unplugged.
  const name = displays.find(({ display }) => display.id === displayId)?.name ?? t('projector.title')
  return (
    <div className={styles.output}>
      <div className={styles.name}>
        <strong title={name}>{name}</strong>
        <span className={styles.size}>
          {isOpen ? <LiveTag /> : <WarningTag type="displayDisconnected" />}
        </span>
        <Button
          size="small"
          aria-label={`${name}: ${t('projector.close')}`}
          onClick={() => projectorAPI.closeInstance(profileId).catch(logFailure)}
        >
          {t('projector.close')}
        </Button>
      </div>
    </div>
  )
}

function LiveTag() {
  const { t } = useTranslation('editor')
  return (
    <Tag color="success" style={{ color: 'var(--qz-green-text)' }}>
      {t('projector.projecting')}
    </Tag>
  )
}

/**
 * The type is also the translation key: displayDisconnected reads projector.displayDisconnected
 * for the tag and projector.displayDisconnectedHint for the tooltip. A new type needs both texts.
 */
function WarningTag({ type }: { type: InstanceWarning }) {
  const { t } = useTranslation('editor')
  // Only an unresponsive window gets the milder amber; every other type is shown in red.
  const [tone, color] =
    type === 'unresponsive' ? ['warning', 'var(--qz-amber-text)'] : ['error', 'var(--qz-red-text)']
  return (
    <Tooltip title={t(`projector.${type}Hint`)}>
      <Tag color={tone} style={{ color }}>
        {t(`projector.${type}`)}
      </Tag>
    </Tooltip>
  )
}
