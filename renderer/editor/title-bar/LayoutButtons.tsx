/*
 * Draws three toggle buttons for the panels around the preview: the left one, the bottom one and
 * both together. The collapsed flags live in the program store, so a button shows a panel's state
 * whoever changed it. While the panels are out of sight the buttons stay visible but disabled.
 */
import { useTranslation } from 'react-i18next'
import { useProgramStore } from '../../program/store'
import { IconButton } from '../../ui/IconButton'
import styles from './TitleBar.module.css'

/**
 * "corner" stands for both panels at once.
 */
type Corner = 'left' | 'bottom' | 'corner'

/** A window with the panel filled that the button folds away. */
function PanelIcon({ panel }: { panel: Corner }) {
  // The frame's line is centred on its edge, which leaves x from 2 to 14 and y from 3 to 13
  // inside, and the filled parts keep to that. Each condition excludes only the opposite panel, so
  // "corner" gets both parts.
  return (
    <svg viewBox="0 0 16 16" width="16" height="16" fill="none" stroke="currentColor" aria-hidden="true">
      <rect x="1.5" y="2.5" width="13" height="11" />
      {panel !== 'bottom' && <rect x="2" y="3" width="4" height="10" fill="currentColor" stroke="none" />}
      {panel !== 'left' && <rect x="2" y="9" width="12" height="4" fill="currentColor" stroke="none" />}
    </svg>
  )
}

/** Folds the panels around the preview away and back, while they are in sight. */
export function LayoutButtons({ isInSight }: { readonly isInSight: boolean }) {
  const { t } = useTranslation('common')
  const editorCollapsed = useProgramStore((state) => state.editorCollapsed)
  const stylePanelCollapsed = useProgramStore((state) => state.stylePanelCollapsed)
  // Only the actions are taken here, without a subscription; the flags above are what causes a new
  // render.
  const { setEditorCollapsed, setStylePanelCollapsed, toggleBothCollapsed } = useProgramStore.getState()
  // With just one panel folded this is false, so the third button then offers to collapse all.
  const bothCollapsed = editorCollapsed && stylePanelCollapsed

  // "as const" keeps each panel name a literal, as PanelIcon demands; a plain string would not fit
  // Corner.
  const buttons = [
    {
      panel: 'left',
      isCollapsed: editorCollapsed,
      label: `${t(editorCollapsed ? 'titleBar.expandEditor' : 'titleBar.collapseEditor')} (Alt+1)`,
      toggle: () => setEditorCollapsed(!editorCollapsed),
    },
    {
      panel: 'bottom',
      isCollapsed: stylePanelCollapsed,
      label: `${t(stylePanelCollapsed ? 'titleBar.expandStylePanel' : 'titleBar.collapseStylePanel')} (Alt+2)`,
      toggle: () => setStylePanelCollapsed(!stylePanelCollapsed),
    },
    {
      panel: 'corner',
      isCollapsed: bothCollapsed,
      label: `${t(bothCollapsed ? 'titleBar.expandAll' : 'titleBar.collapseAll')} (Alt+Enter)`,
      toggle: toggleBothCollapsed,
    },
  ] as const

  return (
    <div className={styles.layoutButtons}>
      {buttons.map(({ panel, isCollapsed, label, toggle }) => (
        <IconButton
          key={panel}
          label={label}
          className={isCollapsed ? styles.folded : undefined}
          aria-pressed={isCollapsed}
          disabled={!isInSight}
          icon={<PanelIcon panel={panel} />}
          onClick={toggle}
        />
      ))}
    </div>
  )
}
