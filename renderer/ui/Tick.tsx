import type { ComponentProps } from 'react'
import styles from './Tick.module.css'

/** A box to tick in a list with hundreds of rows, where the kit's own takes too long to draw. */
export const Tick = (props: Omit<ComponentProps<'input'>, 'type' | 'className'>) => (
  <input {...props} type="checkbox" className={styles.tick} />
)
