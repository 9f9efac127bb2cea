import { MoreOutlined } from '@ant-design/icons'
import type { ComponentProps } from 'react'
import { useTranslation } from 'react-i18next'

interface MoreButtonProps extends ComponentProps<'button'> {
  readonly isOpen: boolean
}

/** The three dots that open the menu of a small thing. The menu around it hands it what it listens to. */
export function MoreButton({ isOpen, children, ...button }: MoreButtonProps) {
  const { t } = useTranslation('common')
  return (
    <button
      type="button"
      aria-label={t('action')}
      title={t('action')}
      aria-haspopup="menu"
      aria-expanded={isOpen}
      {...button}
    >
      <MoreOutlined aria-hidden />
      {children}
    </button>
  )
}
