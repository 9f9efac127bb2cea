import { type ReactNode, useId } from 'react'
import styles from './Field.module.css'

interface FieldProps {
  readonly label: string
  readonly icon?: ReactNode
  /** an addition to the label in smaller letters; the control may name it as its description: `${id}-hint` */
  readonly hint?: string
  /** at the end of the label's line: what the control stands at, or a small control of its own */
  readonly aside?: ReactNode
  /** a quiet label, for panels full of tools */
  readonly isQuiet?: boolean
  /** A single control is given the id that ties it to the label. Several form a group of this name. */
  readonly children?: ReactNode | ((id: string) => ReactNode)
}

/** A name over what it names. */
export function Field({ label, icon, hint, aside, isQuiet, children }: FieldProps) {
  const id = useId()
  const isSingle = typeof children === 'function'
  const Box = isSingle ? 'div' : 'fieldset'
  return (
    <Box className={styles.field} data-quiet={isQuiet} aria-label={isSingle ? undefined : label}>
      <div className={styles.heading}>
        <div className={styles.label}>
          {icon} {isSingle ? <label htmlFor={id}>{label}</label> : label}
          {/* A full-width bracket brings its own space along. */}
          {hint?.startsWith('(') && ' '}
          {hint && <small id={`${id}-hint`}>{hint}</small>}
        </div>
        {aside}
      </div>
      {isSingle ? children(id) : children}
    </Box>
  )
}
