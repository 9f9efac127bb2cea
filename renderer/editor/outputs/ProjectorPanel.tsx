import { ClearOutlined, CloseOutlined, DesktopOutlined, ReloadOutlined } from '@ant-design/icons'
import { Button, Select, Tag, Tooltip } from 'antd'
import { useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import { DEFAULT_OUTPUT } from '../../../bridge/records/program'
import { useProgramStore } from '../../program/store'
import { projectorAPI } from '../../system/projector'
import { IconButton } from '../../ui/IconButton'
import { usePopup } from '../../ui/use-popup'
import styles from './ProjectorPanel.module.css'
import { type InstanceWarning, useProjectorStore } from './projector-store'
import { logFailure, useProjector } from './use-projector'

function refreshDisplays() {
  projectorAPI.getDisplays().then(useProjectorStore.getState().setAvailableDisplays, logFailure)
}

/** The programme says which output belongs on which display; the projection controls read it from here. */
function useMirroredAssignments() {
  const assignments = useProgramStore((state) => state.displayAssignments)
  useEffect(() => {
    const { displayAssignments, assignDisplay, unassignDisplay } = useProjectorStore.getState()
    for (const id of Object.keys(displayAssignments)) if (!(id in assignments)) unassignDisplay(id)
    for (const [id, displayId] of Object.entries(assignments)) assignDisplay(id, displayId)
  }, [assignments])
  return assignments
}

/** All outputs at a glance: where each one goes, whether it runs, and the switches for one and for all. */
export function ProjectorPanel() {
  const { t } = useTranslation('editor')
  const profiles = useProgramStore((state) => state.profiles)
  const hasAssignments = Object.keys(useMirroredAssignments()).length > 0
  const { isAnyOpen, projectToAll, openAllAssigned, closeAll, clearAll } = useProjector()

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
        {hasAssignments && (
          <IconButton
            label={t('projector.openAll')}
            icon={<DesktopOutlined aria-hidden />}
            onClick={() => openAllAssigned().catch(logFailure)}
          />
        )}
        {hasAssignments && isAnyOpen && (
          <>
            <Tooltip title={t('projector.projectToAll')}>
              <Button type="primary" size="small" onClick={() => projectToAll().catch(logFailure)}>
                {t('projector.project')}
              </Button>
            </Tooltip>
            <IconButton
              label={t('projector.clearAll')}
              icon={<ClearOutlined aria-hidden />}
              onClick={() => clearAll().catch(logFailure)}
            />
            <IconButton
              label={t('projector.closeAll')}
              icon={<CloseOutlined aria-hidden />}
              onClick={() => closeAll().catch(logFailure)}
            />
          </>
        )}
      </header>
      <div className={styles.outputs}>
        <OutputRow id={DEFAULT_OUTPUT} name={t('projector.defaultProfile')} />
        {profiles.map(({ id, name, canvasWidth, canvasHeight }) => (
          <OutputRow key={id} id={id} name={name} size={`${canvasWidth}×${canvasHeight}`} />
        ))}
      </div>
    </section>
  )
}

function OutputRow({ id, name, size }: { id: string; name: string; size?: string }) {
  const { t } = useTranslation('editor')
  const displayId = useProgramStore((state) => state.displayAssignments[id])
  const updateDisplayAssignment = useProgramStore((state) => state.updateDisplayAssignment)
  const displays = useProjectorStore((state) => state.availableDisplays)
  const isOpen = useProjectorStore((state) => state.instances[id] ?? false)
  const warning = useProjectorStore((state) => state.instanceWarnings[id])
  const clearWarning = useProjectorStore((state) => state.clearInstanceWarning)
  const { openProfileProjector, closeProfileProjector } = useProjector()
  const list = usePopup()

  const toggle = () => {
    if (isOpen) return closeProfileProjector(id)
    clearWarning(id)
    return openProfileProjector(id)
  }

  return (
    <div className={styles.output}>
      <div className={styles.name}>
        <strong title={name}>{name}</strong>
        {size && <span className={styles.size}>{size}</span>}
        {warning ? (
          <WarningTag type={warning.type} />
        ) : (
          isOpen && (
            <Tag color="success" style={{ color: 'var(--qz-green-text)' }}>
              {t('projector.projecting')}
            </Tag>
          )
        )}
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
          options={displays.map((display) => ({
            value: display.id,
            label: `${display.label} (${display.bounds.width}×${display.bounds.height})`,
          }))}
          // A display that is unplugged is no longer in the list, and its number says nothing to anybody.
          labelRender={({ label }) => label ?? t('projector.displayDisconnected')}
          onChange={(chosen: number | undefined) => updateDisplayAssignment(id, chosen ?? null)}
        />
        {displayId !== undefined && (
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
