import { ClearOutlined, DesktopOutlined, ReloadOutlined, SyncOutlined } from '@ant-design/icons'
import { App, Button, type ButtonProps, Popover, Switch, Tooltip } from 'antd'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { DisplayInfo } from '../../../bridge/records'
import { useProgramStore } from '../../program/store'
import { projectorAPI } from '../../system/projector'
import { ESCAPE_PRIORITY } from '../../ui/escape-chain'
import { IconButton } from '../../ui/IconButton'
import { usePopup } from '../../ui/use-popup'
import { ProjectorPanel } from '../outputs/ProjectorPanel'
import { useProjectorStore } from '../outputs/projector-store'
import { useDisplayNotice } from '../outputs/use-display-notice'
import { FIRST_PAGE_DELAY, logFailure, useProjector } from '../outputs/use-projector'
import { DisplayChoice } from './DisplayChoice'
import styles from './ProjectionControls.module.css'

/** The way to the screens: one window per output when the programme has outputs, else simply the projector. */
export function ProjectionControls() {
  useDisplayNotice()
  const hasProfiles = useProgramStore((state) => state.profiles.length > 0)
  return hasProfiles ? <OutputControls /> : <ProjectorControls />
}

function FollowSwitch() {
  const { t } = useTranslation('common')
  const isFollowing = useProjectorStore((state) => state.syncEnabled)
  const setFollowing = useProjectorStore((state) => state.setSyncEnabled)
  const label = t(isFollowing ? 'titleBar.syncDisable' : 'titleBar.syncEnable')
  return (
    <Tooltip title={label}>
      <span className={styles.follow} data-on={isFollowing}>
        <Switch size="small" aria-label={label} checked={isFollowing} onChange={setFollowing} />
        <SyncOutlined aria-hidden spin={isFollowing} />
      </span>
    </Tooltip>
  )
}

interface ProjectButtonProps extends Pick<ButtonProps, 'onClick' | 'aria-expanded'> {
  isProjecting: boolean
  hint?: string
}

function ProjectButton({ isProjecting, hint, ...button }: ProjectButtonProps) {
  const { t } = useTranslation('common')
  return (
    <Tooltip title={hint}>
      <Button
        size="small"
        className={isProjecting ? styles.live : undefined}
        icon={<DesktopOutlined aria-hidden />}
        aria-pressed={isProjecting}
        {...button}
      >
        {t(isProjecting ? 'titleBar.projecting' : 'titleBar.project')}
      </Button>
    </Tooltip>
  )
}

function OutputControls() {
  const { isAnyOpen } = useProjector()
  // After the lists inside it: Escape closes an open list first.
  const panel = usePopup(ESCAPE_PRIORITY.DROPDOWN + 1)
  return (
    <>
      {isAnyOpen && <FollowSwitch />}
      <Popover {...panel} trigger="click" placement="bottomRight" arrow={false} content={<ProjectorPanel />}>
        <span>
          <ProjectButton isProjecting={isAnyOpen} aria-expanded={panel.open} />
        </span>
      </Popover>
    </>
  )
}

/** A window takes longer on the screen that it shares with us. */
const FIRST_PAGE_DELAY_ON_PRIMARY = 500

function ProjectorControls() {
  const { t } = useTranslation('common')
  const { message } = App.useApp()
  const { isAnyOpen, openProjector, projectCurrent, closeAll, clearAll } = useProjector()
  const [choice, setChoice] = useState<readonly DisplayInfo[] | null>(null)

  const projectAfter = (delay: number) => setTimeout(() => projectCurrent().catch(logFailure), delay)

  const toggle = async () => {
    if (isAnyOpen) return closeAll()
    const displays = await projectorAPI.getDisplays()
    const external = displays.filter((display) => !display.isPrimary)
    if (external.length > 1) {
      setChoice(displays)
    } else if (external.length === 1) {
      await openProjector({ displayId: external[0].id })
      projectAfter(FIRST_PAGE_DELAY)
    } else {
      const { program, currentIndex, setCurrentIndex } = useProgramStore.getState()
      if (program.length === 0) {
        message.warning(t('titleBar.emptyProgram'))
        return
      }
      if (currentIndex < 0) setCurrentIndex(0)
      await openProjector({ fullscreenOnPrimary: true })
      projectAfter(FIRST_PAGE_DELAY_ON_PRIMARY)
    }
  }

  const openOn = async (displayIds: readonly number[]) => {
    setChoice(null)
    for (const id of displayIds) await projectorAPI.openOnDisplay(`__display_${id}`, id)
    projectAfter(FIRST_PAGE_DELAY)
  }

  return (
    <>
      {isAnyOpen && (
        <>
          <FollowSwitch />
          <IconButton
            label={t('titleBar.projectCurrent')}
            icon={<ReloadOutlined aria-hidden />}
            onClick={() => projectCurrent().catch(logFailure)}
          />
          <IconButton
            label={t('titleBar.clearProjector')}
            icon={<ClearOutlined aria-hidden />}
            onClick={() => clearAll().catch(logFailure)}
          />
        </>
      )}
      <ProjectButton
        isProjecting={isAnyOpen}
        hint={t(isAnyOpen ? 'titleBar.closeProjector' : 'titleBar.openProjector')}
        onClick={({ detail }) => {
          // The second half of a double click would close what the first has just opened.
          if (detail < 2) toggle().catch(logFailure)
        }}
      />
      {choice && (
        <DisplayChoice
          displays={choice}
          onConfirm={(ids) => openOn(ids).catch(logFailure)}
          onCancel={() => setChoice(null)}
        />
      )}
    </>
  )
}
