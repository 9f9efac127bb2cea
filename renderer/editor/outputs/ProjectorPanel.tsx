import { ClearOutlined, CloseOutlined, DesktopOutlined, ReloadOutlined } from '@ant-design/icons'
import { Button, Select, Tag, Tooltip } from 'antd'
import { useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import { useShallow } from 'zustand/react/shallow'
import { DEFAULT_OUTPUT } from '../../../bridge/records/program'
import { useProgramStore } from '../../program/store'
import { IconButton } from '../../ui/IconButton'
import { usePopup } from '../../ui/use-popup'
import { logFailure } from './on-air'
import styles from './ProjectorPanel.module.css'
import { recallDisplay } from './placement'
import { type InstanceWarning, lookForDisplays, useProjectorStore } from './projector-store'
import { isPlainWindow } from './succession'
import { useDisplayList } from './use-display-list'
import { getAssignedOutputs, moveOutput, useProjector } from './use-projector'

function refreshDisplays() {
  void lookForDisplays()
}

/** All outputs at a glance: where each one goes, whether it runs, and the switches for one and for all. */
export function ProjectorPanel({ onClose }: { onClose(): void }) {
  const { t } = useTranslation(['editor', 'common'])
  const profiles = useProgramStore((state) => state.profiles)
  const { isOpen, isAnyOpen, instances, closeProjector, ...all } = useProjector()
  const recovering = useProjectorStore((state) => state.recovering)
  const isAway = useProjectorStore((state) => state.isAway)
  const isWaiting = Object.values(recovering).some(Boolean)
  const areAllOpen = useProjectorStore(() => getAssignedOutputs().every((id) => instances[id]))
  const plainWindows = Object.keys(instances).filter(
    (id) => isPlainWindow(id) && (instances[id] || recovering[id]),
  )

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
              <Button type="primary" size="small" onClick={() => all.projectToAll().catch(logFailure)}>
                {t('projector.project')}
              </Button>
            </Tooltip>
            <IconButton
              label={t('projector.clearAll')}
              icon={<ClearOutlined aria-hidden />}
              onClick={() => all.clearAll().catch(logFailure)}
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
          onClick={() => all.openAllAssigned().catch(logFailure)}
        >
          {t('projector.openAll')}
        </Button>
      )}
      <div className={styles.outputs}>
        <OutputRow id={DEFAULT_OUTPUT} name={t('projector.defaultProfile')} />
        {profiles.map(({ id, name, canvasWidth, canvasHeight }) => (
          <OutputRow key={id} id={id} name={name} size={`${canvasWidth}×${canvasHeight}`} />
        ))}
        {plainWindows.map((id) => (
          <PlainWindowRow key={id} id={id} />
        ))}
        {isOpen && <WindowRow name={t('projector.singleWindow')} isAway={isAway} onClose={closeProjector} />}
      </div>
      {/* Far from the button that opens them: the second half of a double click there must not close them. */}
      {(isAnyOpen || isWaiting) && (
        <Button block className={styles.closeAll} onClick={() => all.closeAll().catch(logFailure)}>
          {t('projector.closeAll')}
        </Button>
      )}
    </section>
  )
}

function OutputRow({ id, name, size }: { id: string; name: string; size?: string }) {
  const { t } = useTranslation('editor')
  const plan = useProgramStore(
    useShallow(({ profiles, displayAssignments }) => ({ profiles, displayAssignments })),
  )
  const ownId = useProjectorStore((state) => recallDisplay(id, plan, state))
  const updateDisplayAssignment = useProgramStore((state) => state.updateDisplayAssignment)
  const displays = useDisplayList(useProjectorStore((state) => state.availableDisplays))
  const isOpen = useProjectorStore((state) => state.instances[id] ?? false)
  const place = useProjectorStore((state) => state.places[id])
  const warning = useProjectorStore((state) => state.instanceWarnings[id])
  const { clearInstanceWarning: clearWarning, forgetPlace } = useProjectorStore.getState()
  const { openProfileProjector, closeProfileProjector } = useProjector()
  const list = usePopup()
  // Another display may stand in for the one that the programme names.
  const displayId = isOpen ? (place ?? ownId) : ownId

  const toggle = () => {
    if (isOpen) return closeProfileProjector(id)
    clearWarning(id)
    return openProfileProjector(id)
  }
  const choose = (chosen: number | undefined) => {
    updateDisplayAssignment(id, chosen ?? null)
    if (chosen === undefined && !isOpen) forgetPlace(id)
    if (isOpen && chosen !== undefined && chosen !== place) moveOutput(id, chosen).catch(logFailure)
  }

  return (
    <div className={styles.output}>
      <div className={styles.name}>
        <strong title={name}>{name}</strong>
        {size && <span className={styles.size}>{size}</span>}
        {warning ? <WarningTag type={warning.type} /> : isOpen && <LiveTag />}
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
          onChange={choose}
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
function PlainWindowRow({ id }: { id: string }) {
  const place = useProjectorStore((state) => state.places[id])
  const displays = useDisplayList(useProjectorStore((state) => state.availableDisplays))
  const isOpen = useProjectorStore((state) => state.instances[id])
  const { closeProfileProjector } = useProjector()
  const { t } = useTranslation('editor')
  return (
    <WindowRow
      name={displays.find(({ display }) => display.id === place)?.name ?? t('projector.singleWindow')}
      isAway={!isOpen}
      onClose={() => closeProfileProjector(id)}
    />
  )
}

interface WindowRowProps {
  readonly name: string
  /** its display is unplugged */
  readonly isAway: boolean
  onClose(): Promise<void>
}

function WindowRow({ name, isAway, onClose }: WindowRowProps) {
  const { t } = useTranslation('editor')
  return (
    <div className={styles.output}>
      <div className={styles.name}>
        <strong title={name}>{name}</strong>
        <span className={styles.size}>
          {isAway ? <WarningTag type="displayDisconnected" /> : <LiveTag />}
        </span>
        <Button
          size="small"
          aria-label={`${name}: ${t('projector.close')}`}
          onClick={() => onClose().catch(logFailure)}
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

function WarningTag({ type }: { type: InstanceWarning['type'] }) {
  const { t } = useTranslation('editor')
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
