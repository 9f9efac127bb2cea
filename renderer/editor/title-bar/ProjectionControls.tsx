/*
 * Starts, stops and steers the projection from the title bar. A programme with outputs of its own
 * gets a button that opens the projector panel; without them the button itself opens or closes. In
 * that case the displays are looked up at the click, and the operator is asked only when more than
 * one is free. The first page follows on a timer after the opening call has finished. Whether
 * anything is on comes from the shared projection state, not from what was clicked.
 */
import { ClearOutlined, DesktopOutlined, ReloadOutlined, SyncOutlined } from '@ant-design/icons'
import { App, Button, type ButtonProps, Popover, Switch, Tooltip } from 'antd'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { DisplayInfo } from '../../../bridge/records'
import { namePlainWindow } from '../../../bridge/seats'
import { useProgramStore } from '../../program/store'
import { projectorAPI } from '../../system/projector'
import { ESCAPE_PRIORITY } from '../../ui/escape-chain'
import { IconButton } from '../../ui/IconButton'
import { usePopup } from '../../ui/use-popup'
import { beginRun } from '../outputs/films-on-air'
import { clearAll, logFailure, projectCurrent } from '../outputs/on-air'
import { ProjectorPanel } from '../outputs/ProjectorPanel'
import { useProjectorStore } from '../outputs/projector-store'
import { useOutputNotices } from '../outputs/use-output-notices'
import { closeAll, FIRST_PAGE_DELAY, openProjector, useProjectionState } from '../outputs/use-projector'
import { DisplayChoice } from './DisplayChoice'
import styles from './ProjectionControls.module.css'

/** The way to the screens: one window per output when the programme has outputs, else simply the projector. */
export function ProjectionControls() {
  // Called above the choice between the two variants, so the notices go on when the programme
  // gains or loses its outputs.
  useOutputNotices()
  const hasProfiles = useProgramStore((state) => state.profiles.length > 0)
  return hasProfiles ? <OutputControls /> : <ProjectorControls />
}

function FollowSwitch() {
  const { t } = useTranslation('common')
  const isFollowing = useProjectorStore((state) => state.syncEnabled)
  const setFollowing = useProjectorStore((state) => state.setSyncEnabled)
  // The label names what a click will do, not the present state.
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
  hint?: string
}

/**
 * One caption for each projection state. "away" has its own, but still counts as on, since only
 * "closed" leaves the button unpressed.
 */
const CAPTIONS = {
  closed: 'titleBar.project',
  live: 'titleBar.projecting',
  away: 'titleBar.displayAway',
} as const

/**
 * The remaining props are spread last, so what a caller passes wins over the defaults set here.
 */
function ProjectButton({ hint, ...button }: ProjectButtonProps) {
  const { t } = useTranslation('common')
  const state = useProjectionState()
  return (
    <Tooltip title={hint}>
      <Button
        size="small"
        className={state === 'closed' ? undefined : styles[state]}
        icon={<DesktopOutlined aria-hidden />}
        aria-pressed={state !== 'closed'}
        {...button}
      >
        {t(CAPTIONS[state])}
      </Button>
    </Tooltip>
  )
}

function OutputControls() {
  const isOn = useProjectionState() !== 'closed'
  // After the lists inside it: Escape closes an open list first.
  const panel = usePopup(ESCAPE_PRIORITY.DROPDOWN + 1)
  return (
    <>
      {isOn && <FollowSwitch />}
      <Popover
        {...panel}
        trigger="click"
        placement="bottomRight"
        arrow={false}
        content={<ProjectorPanel onClose={() => panel.onOpenChange(false)} />}
      >
        <span>
          <ProjectButton aria-expanded={panel.open} />
        </span>
      </Popover>
    </>
  )
}

/** A window takes longer on the screen that it shares with us. */
const FIRST_PAGE_DELAY_ON_PRIMARY = 500

/**
 * For a programme without outputs. While projecting, the button closes everything; otherwise the
 * number of free displays decides what a click does.
 */
function ProjectorControls() {
  const { t } = useTranslation('common')
  const { message } = App.useApp()
  const isOn = useProjectionState() !== 'closed'
  // The displays to choose from, or null while no dialog is open.
  const [choice, setChoice] = useState<readonly DisplayInfo[] | null>(null)

  // The timer isn't awaited by anyone, so a failure has to be caught here; the handlers around the
  // callers would not see it.
  const projectAfter = (delay: number) => setTimeout(() => projectCurrent().catch(logFailure), delay)

  const toggle = async () => {
    if (isOn) return closeAll()
    // Asked at each click, so a display that was plugged in a moment ago counts.
    const displays = await projectorAPI.getDisplays()
    const free = displays.filter((display) => !display.isOperators)
    // With displays 1, 2 and 3, of which 1 is the operator's, two are free and the dialog opens.
    // It receives all three, so the operator's own can be ticked too.
    if (free.length > 1) {
      setChoice(displays)
    } else if (free.length === 1) {
      await openProjector({ fullscreenOnPrimary: true })
      projectAfter(FIRST_PAGE_DELAY)
    } else {
      // Read after the wait for the displays, so the programme is checked as it is now and not as
      // it was at the last render.
      const { program, currentIndex, setCurrentIndex } = useProgramStore.getState()
      if (program.length === 0) {
        message.warning(t('titleBar.emptyProgram'))
        return
      }
      // Without a chosen item there would be no current page to project, so the first one is
      // taken.
      if (currentIndex < 0) setCurrentIndex(0)
      await openProjector({ fullscreenOnPrimary: true })
      projectAfter(FIRST_PAGE_DELAY_ON_PRIMARY)
    }
  }

  const openOn = async (displayIds: readonly number[]) => {
    // The dialog closes before the windows open, so it is gone even if an opening fails.
    setChoice(null)
    // A single one is the hall's, also for the next F5.
    if (displayIds.length === 1) {
      await openProjector({ displayId: displayIds[0] })
    } else {
      beginRun()
      // One after another, so the windows are requested in the order of the ticks. If one fails,
      // the later ones are not tried and the first page is not sent; the error goes to the
      // caller's handler.
      for (const id of displayIds) await projectorAPI.openOnDisplay(namePlainWindow(id), id)
    }
    projectAfter(FIRST_PAGE_DELAY)
  }

  return (
    <>
      {isOn && (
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
        hint={t(isOn ? 'titleBar.closeProjector' : 'titleBar.openProjector')}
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
