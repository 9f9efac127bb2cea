/*
 * Edits the text and the alignment of one whole style and hands the complete style back after
 * every change. Text changes are merged here, while alignment changes go through withLayout, since
 * they belong to the layout part.
 */
import type { SlideStyle } from '../../../bridge/records/style'
import { DEFAULT_LAYOUT, DEFAULT_TEXT_STYLE } from '../../program/style'
import { AlignmentFields } from './AlignmentFields'
import { withLayout } from './padding'
import { TextFields } from './TextFields'
import styles from './tabs.module.css'

export interface StyleTabProps {
  /** the whole style of what is being edited */
  readonly value: SlideStyle
  onChange(style: SlideStyle): void
}

export function TextTab({ value, onChange }: StyleTabProps) {
  // A style without text starts from the defaults, so its first change stores a complete text
  // style and not just the touched field.
  const text = value.text ?? DEFAULT_TEXT_STYLE
  return (
    <div className={styles.fields}>
      <AlignmentFields
        layout={value.layout ?? DEFAULT_LAYOUT}
        onChange={(changes) => onChange(withLayout(value, changes))}
      />
      <TextFields text={text} onChange={(changes) => onChange({ ...value, text: { ...text, ...changes } })} />
    </div>
  )
}
