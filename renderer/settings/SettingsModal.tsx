import {
  BgColorsOutlined,
  CloudSyncOutlined,
  GlobalOutlined,
  InfoCircleOutlined,
  LogoutOutlined,
  PictureOutlined,
  RobotOutlined,
  UserOutlined,
} from '@ant-design/icons'
import { Button, Modal, Tabs } from 'antd'
import { useTranslation } from 'react-i18next'
import { useAuthStore } from '../cloud/auth'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../ui/escape-chain'
import { AppearanceSection } from './AppearanceSection'
import { AboutSection } from './about/AboutSection'
import { AccountInfoSection } from './account/AccountInfoSection'
import { AISection } from './ai/AISection'
import { BackgroundResourceSection } from './backgrounds/BackgroundResourceSection'
import { LanguageSection } from './LanguageSection'
import styles from './settings.module.css'
import { DataSyncSection } from './songs/DataSyncSection'
import { type SettingsTab, useSettingsStore } from './store/settings'

/** Above the dialogs from which it can be opened. What opens inside it lies above it again. */
const EDITOR_LEVEL = 1200

interface SettingsModalProps {
  /** for windows whose own layers lie higher than the editor's */
  readonly level?: number
}

const tabs = [
  { key: 'account', icon: <UserOutlined aria-hidden />, children: <AccountInfoSection /> },
  { key: 'appearance', icon: <BgColorsOutlined aria-hidden />, children: <AppearanceSection /> },
  { key: 'language', icon: <GlobalOutlined aria-hidden />, children: <LanguageSection /> },
  { key: 'ai', icon: <RobotOutlined aria-hidden />, children: <AISection /> },
  { key: 'sync', icon: <CloudSyncOutlined aria-hidden />, children: <DataSyncSection /> },
  { key: 'backgrounds', icon: <PictureOutlined aria-hidden />, children: <BackgroundResourceSection /> },
  { key: 'about', icon: <InfoCircleOutlined aria-hidden />, children: <AboutSection /> },
] as const

/**
 * The one dialog for the user's preferences. Whether it is open, and on which tab, stands in the settings store, so any
 * screen can open it. Tabs that have been shown stay as they were left, also while it is closed.
 */
export function SettingsModal({ level = EDITOR_LEVEL }: SettingsModalProps) {
  const { t } = useTranslation('settings')
  const isOpen = useSettingsStore((state) => state.settingsOpen)
  const activeTab = useSettingsStore((state) => state.activeTab)
  const { setSettingsOpen, setActiveTab } = useSettingsStore.getState()
  const close = () => setSettingsOpen(false)

  useEscapeToClose(isOpen, close, ESCAPE_PRIORITY.MODAL)

  return (
    <Modal
      centered
      open={isOpen}
      width={860}
      zIndex={level}
      className={styles.dialog}
      title={t('title')}
      footer={<Footer onClose={close} />}
      onCancel={close}
    >
      <Tabs
        tabPlacement="start"
        className={styles.tabs}
        activeKey={activeTab}
        items={tabs.map((tab) => ({ ...tab, label: t(`tabs.${tab.key}`) }))}
        onChange={(key) => setActiveTab(key as SettingsTab)}
      />
    </Modal>
  )
}

function Footer({ onClose }: { onClose(): void }) {
  const { t } = useTranslation(['settings', 'common'])
  const isSignedIn = useAuthStore((state) => state.user !== null)
  const logOut = () => {
    const { logout } = useAuthStore.getState()
    logout().catch((error) => console.warn('[auth]', error))
  }
  return (
    <div className={styles.footer}>
      {isSignedIn && (
        <Button danger icon={<LogoutOutlined aria-hidden />} onClick={logOut}>
          {t('logout')}
        </Button>
      )}
      <Button className={styles.close} onClick={onClose}>
        {t('common:close')}
      </Button>
    </div>
  )
}
