/*
 * Shows the keyboard shortcuts in a modal, section by section from one constant table, and listens
 * on the window for the combination that opens it. Whether it is open belongs to the parent: the
 * key listener, Escape and the modal's own cancel all call onShortcutsOpenChange, and nothing
 * moves until a new shortcutsOpen comes back. The table is text to show and binds no key, so a
 * shortcut changed where it is handled has to be changed here as well.
 */
import { ThunderboltOutlined } from '@ant-design/icons'
import { Modal } from 'antd'
import { useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import { modKey } from '../../system/modifier-key'
import type { resources } from '../../texts/resources'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../../ui/escape-chain'
import styles from './HelpCenter.module.css'

interface ShortcutSection {
  /**
   * Also the React key of the section, so no two sections may share one.
   */
  readonly categoryKey: 'projection' | 'editing' | 'general'
  readonly items: readonly {
    readonly key: string
    /**
     * Typed from the zh texts, so a label without an entry there fails the type check.
     */
    readonly labelKey: keyof (typeof resources.zh.onboarding)['helpCenter']['shortcutKeys']
    /** the tab at the left edge that has to be chosen */
    readonly tabKey?: 'bible'
  }[]
}

/**
 * Order here is order on the screen. Within one section each key text must be different, because
 * it serves as the row's React key.
 */
const SHORTCUT_SECTIONS: readonly ShortcutSection[] = [
  {
    categoryKey: 'projection',
    items: [
      { key: 'F5', labelKey: 'startProjection' },
      { key: 'Esc', labelKey: 'closeProjection' },
      { key: '↑', labelKey: 'prevSlide' },
      { key: '↓', labelKey: 'nextSlide' },
      { key: 'Home', labelKey: 'firstSlide' },
      { key: 'End', labelKey: 'lastSlide' },
    ],
  },
  {
    categoryKey: 'editing',
    items: [
      { key: `${modKey}+B`, labelKey: 'openBible', tabKey: 'bible' },
      { key: `${modKey}+Z`, labelKey: 'undo' },
      { key: `${modKey}+Shift+Z`, labelKey: 'redo' },
      { key: `${modKey}+S`, labelKey: 'save' },
    ],
  },
  {
    categoryKey: 'general',
    items: [
      { key: `${modKey}+/`, labelKey: 'openHelp' },
      { key: `${modKey}+N`, labelKey: 'newProgram' },
      { key: `${modKey}+O`, labelKey: 'openProgram' },
    ],
  },
]

interface HelpCenterProps {
  readonly shortcutsOpen: boolean
  onShortcutsOpenChange(open: boolean): void
}

/** The list of keys. Ctrl+/ opens it, on every system the command key too. */
export function HelpCenter({ shortcutsOpen, onShortcutsOpenChange }: HelpCenterProps) {
  const { t } = useTranslation('onboarding', { keyPrefix: 'helpCenter' })
  // A second translator, because the tab's name comes from the side panel's own texts.
  const { t: tTab } = useTranslation('editor', { keyPrefix: 'sidePanel' })
  const close = () => onShortcutsOpenChange(false)
  useEscapeToClose(shortcutsOpen, close, ESCAPE_PRIORITY.MODAL)

  // Bound while the component is mounted, not just while the list is open, or the keys could never
  // open it. A parent that passes a new callback on each render makes the listener come off and go
  // on again each time.
  useEffect(() => {
    const open = (event: KeyboardEvent) => {
      // Compares the character, not the place of the key, so a layout that needs Shift for the
      // slash works too. A slash without Ctrl or the command key is ordinary typing and passes
      // through.
      if (event.key !== '/' || !(event.ctrlKey || event.metaKey)) return
      event.preventDefault()
      // Sets open instead of toggling, so a held or repeated key leaves the list open.
      onShortcutsOpenChange(true)
    }
    window.addEventListener('keydown', open)
    return () => window.removeEventListener('keydown', open)
  }, [onShortcutsOpenChange])

  return (
    <Modal
      centered
      width={420}
      footer={null}
      open={shortcutsOpen}
      title={
        <>
          <ThunderboltOutlined aria-hidden /> {t('shortcuts')}
        </>
      }
      onCancel={close}
    >
      {SHORTCUT_SECTIONS.map(({ categoryKey, items }) => (
        <section key={categoryKey} className={styles.section}>
          <h3>{t(`shortcutCategories.${categoryKey}`)}</h3>
          <dl>
            {items.map(({ key, labelKey, tabKey }) => (
              <div key={key}>
                <dt>
                  {tabKey && <small>{tTab(tabKey)} › </small>}
                  <span>{t(`shortcutKeys.${labelKey}`)}</span>
                </dt>
                <dd>
                  <kbd>{key}</kbd>
                </dd>
              </div>
            ))}
          </dl>
        </section>
      ))}
    </Modal>
  )
}
