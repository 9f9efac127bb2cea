/*
 * Shows the transition of a slide style for editing and reports each edit as a whole new style.
 */
import { DEFAULT_TRANSITION } from '../../program/style'
import { ResetButton } from '../../ui/controls'
import type { StyleTabProps } from './TextTab'
import { TransitionFields } from './TransitionFields'
import styles from './tabs.module.css'

export function TransitionTab({ value, onChange }: StyleTabProps) {
  // A first edit therefore stores every default beside the changed field, not that field alone.
  const transition = value.transition ?? DEFAULT_TRANSITION
  return (
    <div className={styles.fields}>
      <TransitionFields
        aside={<ResetButton onClick={() => onChange({ ...value, transition: { ...DEFAULT_TRANSITION } })} />}
        transition={transition}
        onChange={(changes) => onChange({ ...value, transition: { ...transition, ...changes } })}
      />
    </div>
  )
}
