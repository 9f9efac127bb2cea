/*
 * Draws the title bar's button for the sync panel and keeps whether that panel is open. A click
 * opens it, the shortcut event from the system turns it over, and the panel's own wish to close
 * shuts it.
 */
import { WifiOutlined } from '@ant-design/icons'
import { Badge } from 'antd'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { modKey } from '../../system/modifier-key'
import { systemAPI } from '../../system/system'
import { IconButton } from '../../ui/IconButton'
import { useProjectorStore } from '../outputs/projector-store'
import { Later } from '../startup/Later'
import styles from './TitleBar.module.css'

/** The way to the phones, with a green dot while they can connect. */
export function SyncButton() {
  const { t } = useTranslation('common')
  const isRunning = useProjectorStore((state) => state.syncRunning)
  const [isOpen, setOpen] = useState(false)
  // Subscribed once on mount. The updater form takes the state as it is when the event comes, so
  // the listener never works with a stale value. What the subscription returns becomes the
  // effect's clean-up.
  useEffect(() => systemAPI.onShortcutSyncPanel(() => setOpen((open) => !open)), [])
  const hint = t(isRunning ? 'titleBar.syncRunning' : 'titleBar.syncHint')
  return (
    <>
      <Badge dot={isRunning} className={styles.sync}>
        <IconButton
          label={`${hint} (${modKey}+Shift+Q)`}
          icon={<WifiOutlined aria-hidden />}
          onClick={() => setOpen(true)}
        />
      </Badge>
      <Later part="SyncPanel" open={isOpen} onClose={() => setOpen(false)} />
    </>
  )
}
