/*
 * Shows a vertical list of tab buttons beside one panel. The caller owns the choice: a click just
 * reports its key through onTabChange, and the caller then passes back the new tab together with
 * the children that belong to it.
 */
import { type ReactNode, useId } from 'react'
import { useTranslation } from 'react-i18next'
import type { StylePart } from '../../../bridge/records/style'
import styles from './PanelTabs.module.css'

interface PanelTabsProps {
  readonly tab: StylePart
  onTabChange(tab: StylePart): void
  /** what the chosen tab shows */
  readonly children: ReactNode
}

/** The four parts of a style, one in sight. */
export function PanelTabs({ tab, onTabChange, children }: PanelTabsProps) {
  const { t } = useTranslation('editor')
  // Ties buttons and panel together for assistive technology: the panel carries this id bare and a
  // button adds its key, so aria-labelledby finds the chosen button. useId keeps two mounted sets
  // of tabs apart, even while one of them is hidden.
  const panel = useId()
  const labels: Readonly<Record<StylePart, string>> = {
    background: t('stylePanel.tabBackground'),
    text: t('stylePanel.tabText'),
    layout: t('stylePanel.tabLayout'),
    transition: t('stylePanel.tabTransition'),
  }
  return (
    <div className={styles.tabs}>
      <div className={styles.list} role="tablist" aria-orientation="vertical">
        {(Object.keys(labels) as StylePart[]).map((key) => (
          <button
            key={key}
            type="button"
            role="tab"
            id={`${panel}-${key}`}
            aria-controls={panel}
            aria-selected={key === tab}
            className={styles.tab}
            onClick={() => onTabChange(key)}
          >
            {labels[key]}
          </button>
        ))}
      </div>
      <div className={styles.panel} role="tabpanel" id={panel} aria-labelledby={`${panel}-${tab}`}>
        {children}
      </div>
    </div>
  )
}
