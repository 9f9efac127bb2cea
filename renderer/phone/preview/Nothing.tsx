import type { ReactNode } from 'react'
import styles from './Preview.module.css'

/** In place of what an item doesn't have. */
export const Nothing = ({ children }: { readonly children: ReactNode }) => (
  <p className={styles.nothing}>{children}</p>
)
