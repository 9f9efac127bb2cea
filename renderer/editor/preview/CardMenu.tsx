import { MoreOutlined } from '@ant-design/icons'
import { Dropdown, type MenuProps } from 'antd'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../../shared/escape-chain'
import styles from './CardMenu.module.css'

interface CardMenuProps {
  readonly items: MenuProps['items']
  readonly onOpenChange?: (isOpen: boolean) => void
}

/** The small button on a card with what can be done to it. */
export function CardMenu({ items, onOpenChange }: CardMenuProps) {
  const { t } = useTranslation('common')
  const [isOpen, setOpen] = useState(false)
  const open = (next: boolean) => {
    setOpen(next)
    onOpenChange?.(next)
  }
  return (
    <Dropdown
      autoFocus
      menu={{ items }}
      trigger={['click']}
      placement="bottomRight"
      open={isOpen}
      destroyOnHidden
      onOpenChange={open}
    >
      <button
        type="button"
        className={styles.button}
        aria-label={t('action')}
        title={t('action')}
        aria-haspopup="menu"
        aria-expanded={isOpen}
      >
        <MoreOutlined />
        {isOpen && <CloseOnEscape onClose={() => open(false)} />}
      </button>
    </Dropdown>
  )
}

function CloseOnEscape({ onClose }: { readonly onClose: () => void }) {
  useEscapeToClose(true, onClose, ESCAPE_PRIORITY.DROPDOWN)
  return null
}
