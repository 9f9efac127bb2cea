/*
 * Shows four number fields around a label, one for each margin. It keeps no state: the margins
 * come in as props, and an edit to one side is reported together with the other three unchanged.
 */
import { useTranslation } from 'react-i18next'
import { NumberField } from '../ui/NumberField'
import type { Margins } from './metadata-form'
import styles from './VisualMarginEditor.module.css'

interface VisualMarginEditorProps extends Margins {
  /** names what the margins are around */
  readonly label: string
  /**
   * Without limits from the caller the fields run from 0 to 40.
   */
  readonly min?: number
  readonly max?: number
  readonly unit?: string
  /** tints the margins */
  readonly color?: string
  readonly disabled?: boolean
  /** gets all four */
  onChange(margins: Margins): void
}

/**
 * The order here is also the order of the fields in the page, and so of the Tab key: top, left,
 * right, bottom.
 */
const SIDES = {
  top: 'stylePanel.paddingTop',
  left: 'stylePanel.paddingLeft',
  right: 'stylePanel.paddingRight',
  bottom: 'stylePanel.paddingBottom',
} as const

/** Four margins, each written at the side that it moves. */
export function VisualMarginEditor(props: VisualMarginEditorProps) {
  const { top, right, bottom, left, label, min = 0, max = 40, unit, disabled, onChange } = props
  const { color = 'rgba(194, 167, 121, 0.35)' } = props
  const { t } = useTranslation('editor')
  // Only the four margins are gathered, so that the other props don't reach onChange.
  const margins = { top, right, bottom, left }
  return (
    <fieldset className={styles.box} style={{ background: color }} aria-label={label}>
      {(Object.keys(SIDES) as (keyof Margins)[]).map((side) => (
        <div key={side} className={styles[side]}>
          <NumberField
            isWhole
            controls={false}
            variant="borderless"
            aria-label={t(SIDES[side])}
            min={min}
            max={max}
            disabled={disabled}
            value={margins[side]}
            emptyValue={0}
            onChange={(distance) => onChange({ ...margins, [side]: distance })}
          />
          {unit && (side === 'top' || side === 'bottom') && <small>{unit}</small>}
        </div>
      ))}
      <div className={styles.content}>{label}</div>
    </fieldset>
  )
}
