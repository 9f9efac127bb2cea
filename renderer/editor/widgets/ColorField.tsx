import { useState } from 'react'
import styles from './widgets.module.css'

interface ColorFieldProps {
  readonly label: string
  /** "#rrggbb" */
  readonly value: string
  onChange(color: string): void
}

/**
 * The page engine's colour picker. Only the colour it is left with counts: it reports each one that the pointer
 * passes, and every one of them would be a step to undo.
 */
export function ColorField({ label, value, onChange }: ColorFieldProps) {
  const [passing, setPassing] = useState<string | null>(null)
  const listen = (input: HTMLInputElement) => {
    const choose = () => {
      setPassing(null)
      onChange(input.value)
    }
    input.addEventListener('change', choose)
    return () => input.removeEventListener('change', choose)
  }
  return (
    <input
      ref={listen}
      type="color"
      className={styles.color}
      aria-label={label}
      value={passing ?? value}
      onInput={(event) => setPassing(event.currentTarget.value)}
      onChange={() => {}}
    />
  )
}
