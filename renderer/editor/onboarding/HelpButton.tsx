/*
 * Shows a help button with a menu whose entries either open a dialog or lead out of the program.
 * The first two entries only set a flag here, and the dialogs stand beside the menu and receive
 * that flag. The remaining entries come from the links table, where the key serves as menu key,
 * text key and index at once.
 */
import {
  BookOutlined,
  InfoCircleOutlined,
  MailOutlined,
  QuestionCircleOutlined,
  ReloadOutlined,
  ThunderboltOutlined,
} from '@ant-design/icons'
import { Dropdown, type MenuProps } from 'antd'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { openSite } from '../../settings/about/site'
import { modKey } from '../../system/modifier-key'
import { systemAPI } from '../../system/system'
import { IconButton } from '../../ui/IconButton'
import { usePopup } from '../../ui/use-popup'
import { Later } from '../startup/Later'

/** Which mailbox reads what users think is up to whoever builds the program. Without one nobody is asked to write. */
const FEEDBACK_ADDRESS: string | undefined = import.meta.env.VITE_FEEDBACK_ADDRESS

/**
 * A new entry here needs its key in the list inside items and a text under helpCenter.
 */
const links = {
  docs: { icon: <BookOutlined aria-hidden />, open: () => openSite('/quick-start') },
  feedback: {
    icon: <MailOutlined aria-hidden />,
    // Reached only with an address, since the menu leaves out this entry when none is set.
    open: () => systemAPI.openExternal(`mailto:${FEEDBACK_ADDRESS}`),
  },
  about: { icon: <InfoCircleOutlined aria-hidden />, open: () => openSite('/#about') },
} as const

interface HelpButtonProps {
  /**
   * Handed on to the restart dialog; choosing the menu entry alone doesn't call it.
   */
  onRestartTourNow(): void
}

/** The help menu: keys, the first steps once more, and where to read on. */
export function HelpButton({ onRestartTourNow }: HelpButtonProps) {
  const { t } = useTranslation('onboarding', { keyPrefix: 'helpCenter' })
  // Spread into the Dropdown to control it, and read once more so that aria-expanded agrees with
  // what is seen.
  const menu = usePopup()
  const [shortcutsOpen, setShortcutsOpen] = useState(false)
  const [restartOpen, setRestartOpen] = useState(false)

  // With a feedback address the links are docs, feedback, about; without one they are docs, about.
  // The order of the list is the order in the menu.
  const items: MenuProps['items'] = [
    {
      key: 'shortcuts',
      icon: <ThunderboltOutlined aria-hidden />,
      label: `${t('shortcuts')} (${modKey}+/)`,
      onClick: () => setShortcutsOpen(true),
    },
    {
      key: 'restart-tour',
      icon: <ReloadOutlined aria-hidden />,
      label: t('restartTour'),
      onClick: () => setRestartOpen(true),
    },
    { type: 'divider' },
    ...(['docs', ...(FEEDBACK_ADDRESS ? (['feedback'] as const) : []), 'about'] as const).map((key) => ({
      key,
      icon: links[key].icon,
      label: t(key),
      // void drops whatever open returns, so the menu doesn't wait for the page or the mail
      // program.
      onClick: () => void links[key].open(),
    })),
  ]
  return (
    <>
      <Dropdown {...menu} trigger={['click']} placement="bottomRight" menu={{ items }}>
        <IconButton
          label={t('title')}
          icon={<QuestionCircleOutlined aria-hidden />}
          aria-haspopup="menu"
          aria-expanded={menu.open}
        />
      </Dropdown>
      <Later part="HelpCenter" shortcutsOpen={shortcutsOpen} onShortcutsOpenChange={setShortcutsOpen} />
      <Later
        part="RestartDialog"
        open={restartOpen}
        onClose={() => setRestartOpen(false)}
        onRestartTourNow={onRestartTourNow}
      />
    </>
  )
}
