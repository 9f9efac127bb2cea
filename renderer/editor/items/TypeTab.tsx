/*
 * Draws a vertical list of tabs from a fixed table, one for each kind of item and one for the
 * widgets. It holds no selection: the caller says which tab is selected and hears of each click.
 * Key presses on any tab bubble up to the column, where a single handler takes them.
 */
import { AppstoreOutlined } from '@ant-design/icons'
import type { TFunction } from 'i18next'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import type { SlideType } from '../../../bridge/records/program'
import { typeIcons } from '../../program/item-kinds'
import { walkTabs } from '../../ui/input/walk-tabs'
import styles from './TypeTab.module.css'

/**
 * The widgets have a tab, but they aren't a kind of slide, so whoever receives this type must
 * handle them apart.
 */
export type EditorTab = SlideType | 'widgets'

/**
 * The order here is the order on the screen. Labels are functions because the translation is only
 * at hand inside the component; this way they also follow a change of language.
 */
const tabs: readonly { key: EditorTab; icon: ReactNode; label(t: TFunction<'editor'>): string }[] = [
  { key: 'bible', icon: typeIcons.bible, label: (t) => t('sidePanel.bible') },
  { key: 'lyrics', icon: <span className={styles.note}>♪</span>, label: (t) => t('sidePanel.lyrics') },
  {
    key: 'announcement',
    icon: typeIcons.announcement,
    label: (t) => t('sidePanel.announcement'),
  },
  { key: 'ppt', icon: typeIcons.ppt, label: () => 'PPT' },
  { key: 'pdf', icon: typeIcons.pdf, label: () => 'PDF' },
  { key: 'video', icon: typeIcons.video, label: (t) => t('sidePanel.video') },
  { key: 'image', icon: typeIcons.image, label: (t) => t('sidePanel.image') },
  { key: 'sermon', icon: typeIcons.sermon, label: (t) => t('sidePanel.sermon') },
  { key: 'widgets', icon: <AppstoreOutlined aria-hidden />, label: (t) => t('sidePanel.widgets') },
]

interface TypeTabProps {
  selectedType: EditorTab
  /**
   * Also called for the tab that is already selected.
   */
  onTypeChange(type: EditorTab): void
  /**
   * Blocks each button as well as changing the column's look, so neither mouse nor keyboard can
   * switch the tab.
   */
  disabled: boolean
}

/** The column at the left edge: what kind of item the editor beside it makes. */
export function TypeTab({ selectedType, onTypeChange, disabled }: TypeTabProps) {
  const { t } = useTranslation('editor')
  return (
    <div
      className={disabled ? `${styles.column} ${styles.disabled}` : styles.column}
      role="tablist"
      aria-orientation="vertical"
      onKeyDown={walkTabs}
    >
      {tabs.map(({ key, icon, label }) => (
        <button
          key={key}
          type="button"
          role="tab"
          aria-selected={key === selectedType}
          disabled={disabled}
          className={key === selectedType ? `${styles.tab} ${styles.selected}` : styles.tab}
          onClick={() => onTypeChange(key)}
        >
          <span className={styles.icon} aria-hidden="true">
            {icon}
          </span>
          {label(t)}
        </button>
      ))}
    </div>
  )
}
