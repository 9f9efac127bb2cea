/*
 * Builds the file menu of the title bar: new, open, recent, save, save as, saving to the cloud and
 * settings. Opening it fetches the recent files and the programmes that were set aside, which
 * share one submenu. The work itself is done by the file operations and the stores; the component
 * keeps only the two lists and whether the cloud dialog is up. The saving and loading flags of the
 * file state lock the entries that would start a second such operation.
 */
import {
  ClearOutlined,
  CloudUploadOutlined,
  FileAddOutlined,
  FileTextOutlined,
  FolderOpenOutlined,
  HistoryOutlined,
  MenuOutlined,
  SaveOutlined,
  SettingOutlined,
  UndoOutlined,
} from '@ant-design/icons'
import { Dropdown, type MenuProps } from 'antd'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { RecentFile, SetAsideProgram } from '../../../bridge/records'
import { useAuthStore } from '../../cloud/auth'
import { useSettingsStore } from '../../settings/store/settings'
import { fileNameOf } from '../../system/file-name'
import { modKey } from '../../system/modifier-key'
import { programAPI } from '../../system/program'
import { IconButton } from '../../ui/IconButton'
import { usePopup } from '../../ui/use-popup'
import { useFileState } from '../files/file-state'
import { showLeftWork } from '../files/left-work'
import { startNewProgram } from '../files/new-program'
import { bringBack } from '../files/take-over'
import { useFileOperations } from '../files/use-file-operations'
import { nameOfSetAside } from '../files/use-set-aside-notice'
import { Later } from '../startup/Later'
import styles from './TitleBar.module.css'

/** The files that were opened last are in the same menu. */
const MAX_SET_ASIDE = 3

export function FileMenu() {
  const { t, i18n } = useTranslation('common')
  const menu = usePopup()
  const [recentFiles, setRecentFiles] = useState<readonly RecentFile[]>([])
  const [setAside, setSetAside] = useState<readonly SetAsideProgram[]>([])
  // Saving disables both save entries, and loading disables opening and the recent files. Either
  // one marks the button as busy.
  const saving = useFileState((state) => state.saving)
  const loading = useFileState((state) => state.loading)
  const isAuthenticated = useAuthStore((state) => state.isAuthenticated)
  const [isSavingToCloud, setSavingToCloud] = useState(false)
  const { handleLoad, handleLoadByPath, handleSaveClick, handleSaveAsClick } = useFileOperations()

  // Both lists are fetched anew at each opening, and until the answers arrive the submenu shows
  // those of the last time. The two requests are independent: one that fails empties its own list
  // and leaves the other as it is.
  const changeOpen = (open: boolean) => {
    menu.onOpenChange(open)
    if (!open) return
    programAPI.getRecentFiles().then(setRecentFiles, () => setRecentFiles([]))
    workingCopy.listSetAside().then(setSetAside, () => setSetAside([]))
  }
  const clearRecent = () => {
    // The answer is not awaited; the list on the screen is emptied at once.
    programAPI.clearRecentFiles()
    setRecentFiles([])
  }

  // The first three become entries of their own, in the order in which they were delivered. The
  // short date tells equal names apart at a glance, and the title adds the year and the time.
  const setAsideItems: MenuProps['items'] = setAside.slice(0, MAX_SET_ASIDE).map((program) => ({
    key: program.mark,
    icon: <UndoOutlined aria-hidden />,
    label: t('titleBar.setAsideItem', { name: nameOfSetAside(program) }),
    // Many services have the same name every week.
    extra: new Date(program.setAsideAt).toLocaleDateString(i18n.language, { month: 'short', day: 'numeric' }),
    title: new Date(program.setAsideAt).toLocaleString(i18n.language, {
      dateStyle: 'medium',
      timeStyle: 'short',
    }),
    onClick: () => bringBack(program.mark),
  }))
  // The count covers all of them, not just those above: with five set aside, three are listed and
  // this entry says five. The divider separates them from the recent files, so neither is added
  // when there are none.
  if (setAside.length > 0) {
    const label = t('titleBar.allSetAside', { count: setAside.length })
    setAsideItems.push({ key: 'all-set-aside', label, onClick: showLeftWork }, { type: 'divider' })
  }
  // With no recent files a single disabled entry says so, and there is nothing to clear. Otherwise
  // the path serves as key and title, since files in different folders may share the name that is
  // shown.
  const recentItems: NonNullable<MenuProps['items']> =
    recentFiles.length === 0
      ? [{ key: 'no-recent', label: t('titleBar.noRecent'), disabled: true }]
      : [
          ...recentFiles.map(({ filePath }) => ({
            key: filePath,
            icon: <FileTextOutlined aria-hidden />,
            label: fileNameOf(filePath),
            title: filePath,
            onClick: () => handleLoadByPath(filePath),
          })),
          { type: 'divider' },
          {
            key: 'clear-recent',
            icon: <ClearOutlined aria-hidden />,
            label: t('titleBar.clearRecent'),
            onClick: clearRecent,
          },
        ]

  // The shortcuts in "extra" are only text here; these entries react to a choice in the menu, not
  // to the keys.
  const items: MenuProps['items'] = [
    {
      key: 'new',
      icon: <FileAddOutlined aria-hidden />,
      label: t('titleBar.new'),
      extra: `${modKey}+N`,
      onClick: startNewProgram,
    },
    {
      key: 'open',
      icon: <FolderOpenOutlined aria-hidden />,
      label: t('titleBar.open'),
      extra: `${modKey}+O`,
      disabled: loading,
      onClick: handleLoad,
    },
    {
      key: 'recent',
      icon: <HistoryOutlined aria-hidden />,
      label: t('titleBar.recentFiles'),
      disabled: loading,
      children: [...setAsideItems, ...recentItems],
    },
    {
      key: 'save',
      icon: <SaveOutlined aria-hidden />,
      label: t('titleBar.save'),
      extra: `${modKey}+S`,
      disabled: saving,
      onClick: handleSaveClick,
    },
    {
      key: 'save-as',
      icon: <SaveOutlined aria-hidden />,
      label: t('titleBar.saveAs'),
      extra: `${modKey}+Shift+S`,
      disabled: saving,
      onClick: handleSaveAsClick,
    },
    ...(isAuthenticated
      ? [
          {
            key: 'save-to-cloud',
            icon: <CloudUploadOutlined aria-hidden />,
            label: t('titleBar.saveToCloud'),
            // Only the flag is set here. The dialog stands beside the dropdown and not in it, so
            // it stays when the menu closes.
            onClick: () => setSavingToCloud(true),
          },
        ]
      : []),
    { type: 'divider' },
    {
      key: 'settings',
      icon: <SettingOutlined aria-hidden />,
      label: t('titleBar.settings'),
      // The store is read at the click, so the menu doesn't subscribe to the settings.
      onClick: () => useSettingsStore.getState().setSettingsOpen(true),
    },
  ]

  return (
    <>
      <Dropdown
        autoFocus
        trigger={['click']}
        open={menu.open}
        onOpenChange={changeOpen}
        menu={{ items, onClick: () => menu.onOpenChange(false), className: styles.menu }}
      >
        <IconButton
          label={t('titleBar.file')}
          icon={<MenuOutlined aria-hidden />}
          aria-haspopup="menu"
          aria-expanded={menu.open}
          aria-busy={saving || loading}
        />
      </Dropdown>
      {isSavingToCloud && <Later part="SaveToCloudModal" onClose={() => setSavingToCloud(false)} />}
    </>
  )
}
