/*
 * Lays out the header in three groups: file and history at one end, the document's name and
 * notices in the centre, and panels, account, cloud and outputs at the other. The view mode
 * belongs to the parent; the bar reads it and asks for a change through a callback. The dialogs at
 * the end of the header get no props from here, so whatever opens them does so by another way. The
 * undo history is read in a component of its own, which keeps its changes out of the rest of the
 * bar.
 */
import { CloudOutlined, RedoOutlined, UndoOutlined } from '@ant-design/icons'
import { Tooltip } from 'antd'
import { useTranslation } from 'react-i18next'
import { useUndoSteps } from '../../program/store'
import { performRedo, performUndo } from '../../program/undo'
import { isMac, modKey } from '../../system/modifier-key'
import { appIcon } from '../../ui/app-icon'
import { IconButton } from '../../ui/IconButton'
import { useShortcuts } from '../keyboard/use-shortcuts'
import { Later } from '../startup/Later'
import { CloudBadge } from './CloudBadge'
import { DocumentName } from './DocumentName'
import { FileMenu } from './FileMenu'
import { LayoutButtons } from './LayoutButtons'
import { OfflineSign } from './OfflineSign'
import { ProjectionControls } from './ProjectionControls'
import { SyncButton } from './SyncButton'
import styles from './TitleBar.module.css'
import { UpdateNotice } from './UpdateNotice'
import { UserPanel } from './UserPanel'

/** What stands below the title bar: the editor's panels or the cloud's spaces. */
export type ViewMode = 'editor' | 'space'

/**
 * The bar keeps no copy of the mode: a click changes nothing here until the parent passes the new
 * value down.
 */
interface TitleBarProps {
  readonly viewMode: ViewMode
  readonly onViewModeChange: (mode: ViewMode) => void
}

/** The window's own title bar: the file, its history, the panels and the way to the outputs. */
export function TitleBar({ viewMode, onViewModeChange }: TitleBarProps) {
  const { t } = useTranslation('common')
  const isInCloud = viewMode === 'space'
  // One function for both the cloud button and the shortcuts, so that the two cannot disagree
  // about where a toggle leads.
  const toggleCloud = () => onViewModeChange(isInCloud ? 'editor' : 'space')
  useShortcuts(isInCloud, toggleCloud)

  return (
    <header className={isMac ? `${styles.bar} ${styles.mac}` : styles.bar}>
      <div className={styles.group}>
        {!isMac && <ProgramIcon />}
        <FileMenu />
        <span className={styles.divider} />
        <HistoryButtons />
      </div>

      <div className={styles.centre}>
        <DocumentName />
        <CloudBadge />
        <UpdateNotice />
        <span className={styles.product}>
          <span>Sel</span>
          <span>vane</span>
        </span>
      </div>

      <div className={styles.group}>
        <LayoutButtons isInSight={!isInCloud} />
        <span className={styles.divider} />
        <UserPanel />
        <IconButton
          label={t(isInCloud ? 'titleBar.backToEditor' : 'titleBar.cloudSpace')}
          icon={<CloudOutlined aria-hidden />}
          className={isInCloud ? styles.chosen : undefined}
          aria-pressed={isInCloud}
          onClick={toggleCloud}
        />
        <OfflineSign />
        <SyncButton />
        <ProjectionControls />
      </div>
      <Later part="SaveDialog" />
      <Later part="ResumePrompt" />
      <Later part="SettingsModal" />
    </header>
  )
}

/** By themselves, since the whole title bar would be drawn anew with them. */
function HistoryButtons() {
  // The subscription to the undo steps must stay in here. Read in TitleBar, each new step would
  // render the name, the badges and all the controls again.
  const { t } = useTranslation('common')
  // Both are counts: at 0 there is nothing to take back or to repeat, and the button is disabled.
  const { undoable, redoable } = useUndoSteps()
  return (
    <>
      <IconButton
        label={t('titleBar.undo', { modKey })}
        icon={<UndoOutlined aria-hidden />}
        disabled={undoable === 0}
        onClick={performUndo}
      />
      <IconButton
        label={t('titleBar.redo', { modKey })}
        icon={<RedoOutlined aria-hidden />}
        disabled={redoable === 0}
        onClick={performRedo}
      />
    </>
  )
}

/**
 * Drawn on other systems than the Mac, where the bar gets a class of its own instead.
 */
function ProgramIcon() {
  const { t } = useTranslation('common')
  // The first line comes wholly from the translations. The second keeps its English words in every
  // language, and only its reference is translated.
  const verse = (
    <>
      <div>{`Selvane — "${t('titleBar.bibleVerse')}"`}</div>
      <div>{`Your word is a lamp for my feet, a light on my path. — ${t('titleBar.psalmRef')}`}</div>
    </>
  )
  return (
    <Tooltip title={verse} placement="bottomRight">
      <img className={styles.icon} src={appIcon} alt="Selvane" />
    </Tooltip>
  )
}
