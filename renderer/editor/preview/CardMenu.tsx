/*
 * Opens a dropdown from a card's button and keeps the open state here, while the parent hears of
 * each change through onOpenChange.
 */
import { Dropdown, type MenuProps } from 'antd'
import { useState } from 'react'
import { ESCAPE_PRIORITY, useEscapeToClose } from '../../ui/escape-chain'
import { MoreButton } from '../../ui/MoreButton'
import styles from './CardMenu.module.css'

interface CardMenuProps {
  readonly items: MenuProps['items']
  readonly onOpenChange?: (isOpen: boolean) => void
}

/** The small button on a card with what can be done to it. */
export function CardMenu({ items, onOpenChange }: CardMenuProps) {
  const [isOpen, setOpen] = useState(false)
  // The dropdown and the Escape key both go through this, so the state and the parent's callback
  // stay in step.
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
      <MoreButton className={styles.button} isOpen={isOpen}>
        {isOpen && <CloseOnEscape onClose={() => open(false)} />}
      </MoreButton>
    </Dropdown>
  )
}

/**
 * Has no switch of its own: it is mounted just while the menu is open, so the hook can be given
 * true.
 */
function CloseOnEscape({ onClose }: { readonly onClose: () => void }) {
  useEscapeToClose(true, onClose, ESCAPE_PRIORITY.DROPDOWN)
  return null
}
