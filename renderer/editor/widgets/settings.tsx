/*
 * Draws a labelled row of buttons of which one is chosen; the caller holds the value and gets the
 * new one through onChange.
 */
import { Radio } from 'antd'
import { Field } from '../../ui/Field'
import styles from './widgets.module.css'

interface ChoiceProps<Value> {
  readonly label: string
  readonly value: Value
  /**
   * Pairs of the stored value and the text on its button, in the order in which the buttons stand.
   */
  readonly options: readonly (readonly [value: Value, label: string])[]
  onChange(value: Value): void
}

/** One of a few, all in sight. */
export function Choice<Value extends string>({ label, value, options, onChange }: ChoiceProps<Value>) {
  return (
    <Field isQuiet label={label}>
      <Radio.Group
        block
        className={styles.choice}
        size="small"
        optionType="button"
        aria-label={label}
        value={value}
        options={options.map(([option, text]) => ({ value: option, label: text }))}
        onChange={(event) => onChange(event.target.value)}
      />
    </Field>
  )
}
