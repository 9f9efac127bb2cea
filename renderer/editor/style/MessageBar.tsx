import type { ReactNode } from 'react'
import styles from './MessageBar.module.css'

interface MessageBarProps {
  readonly tone: 'neutral' | 'info' | 'success' | 'warning'
  readonly text: string
  /** at the end of the line */
  readonly children?: ReactNode
  readonly below?: ReactNode
}

/** The line at the top of the panel that says what its fields apply to. */
export function MessageBar({ tone, text, children, below }: MessageBarProps) {
  return (
    <header className={styles.bar} data-tone={tone}>
      <div className={styles.row}>
        <h3 className={styles.text} title={text}>
          {text}
        </h3>
        {children}
      </div>
      {below}
    </header>
  )
}
