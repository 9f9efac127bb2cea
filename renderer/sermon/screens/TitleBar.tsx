import type { ReactNode } from 'react'
import styles from './TitleBar.module.css'

interface TitleBarProps {
  /** what stands in the middle */
  readonly children: ReactNode
  /** at the right, before the window's own buttons */
  readonly tools: ReactNode
}

/** The window is moved by it. */
export function TitleBar({ children, tools }: TitleBarProps) {
  return (
    <header className={styles.bar}>
      <div />
      <div className={styles.middle}>{children}</div>
      <div className={styles.right}>{tools}</div>
    </header>
  )
}
