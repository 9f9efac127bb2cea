/*
 * Groups controls in a fieldset whose legend, an optional icon and the label, gives the group its
 * accessible name.
 */
import type { ReactNode } from 'react'
import styles from './settings.module.css'

interface FieldProps {
  readonly label: string
  readonly icon?: ReactNode
  readonly children: ReactNode
}

/** One preference: its name over its controls. */
export function Field({ label, icon, children }: FieldProps) {
  return (
    <fieldset className={styles.field}>
      <legend>
        {icon} {label}
      </legend>
      {children}
    </fieldset>
  )
}
