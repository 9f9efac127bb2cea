/*
 * Draws a titled section whose title is both its visible heading and its name for screen readers.
 * The tone is only passed on as a data attribute. It keeps no state of its own: the close button
 * just calls the caller, who has to stop rendering the notice.
 */
import { CloseOutlined } from '@ant-design/icons'
import { Button } from 'antd'
import type { ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import styles from './Notice.module.css'

interface NoticeProps {
  readonly tone: 'info' | 'success' | 'warning'
  readonly title: string
  /** Offers to close the notice. */
  onClose?(): void
  readonly children: ReactNode
}

/** A few lines that the operator should know, standing where they matter. */
export function Notice({ tone, title, onClose, children }: NoticeProps) {
  const { t } = useTranslation('common')
  return (
    <section className={styles.notice} data-tone={tone} aria-label={title}>
      <div className={styles.heading}>
        <strong>{title}</strong>
        {onClose && (
          <Button
            type="text"
            size="small"
            icon={<CloseOutlined aria-hidden />}
            aria-label={t('close')}
            className={styles.close}
            onClick={onClose}
          />
        )}
      </div>
      {children}
    </section>
  )
}
