/*
 * Draws a grid of radio buttons for the anchor and, if the caller takes offsets, two number fields
 * for the distance from it. The component holds no choice of its own: position and offsets come in
 * as props, and each change goes straight back through a callback. The offset callback gets both
 * coordinates, the changed one from its field and the other one from the props. Since the cells
 * are blank, usePositionName supplies their spoken names.
 */
import { useId } from 'react'
import { useTranslation } from 'react-i18next'
import type { WidgetPosition } from '../../../bridge/records/widgets'
import { POSITIONS } from '../../program/widget-tables'
import { Field } from '../../ui/Field'
import { NumberField } from '../../ui/NumberField'
import styles from './widgets.module.css'

interface WidgetPositionPickerProps {
  readonly position: WidgetPosition
  /**
   * A missing offset counts as 0, which is also what an emptied field gives back.
   */
  readonly offsetX?: number
  readonly offsetY?: number
  onPositionChange(position: WidgetPosition): void
  /** without it there are no offset fields */
  onOffsetChange?(x: number, y: number): void
}

/** Where on the picture a widget hangs: one of nine anchors, and how far from it. */
export function WidgetPositionPicker({
  position,
  offsetX = 0,
  offsetY = 0,
  onPositionChange,
  onOffsetChange,
}: WidgetPositionPickerProps) {
  const { t } = useTranslation('editor')
  const getName = usePositionName()
  // Radio buttons with the same name exclude one another, so each picker on the page needs a name
  // of its own.
  const group = useId()
  return (
    <>
      <Field isQuiet label={t('widget.position')}>
        <div className={styles.positions}>
          {POSITIONS.map((anchor) => (
            <input
              key={anchor}
              type="radio"
              name={group}
              value={anchor}
              aria-label={getName(anchor)}
              checked={anchor === position}
              onChange={() => onPositionChange(anchor)}
            />
          ))}
        </div>
      </Field>
      {onOffsetChange && (
        <Field isQuiet label={t('widget.offset')}>
          <div className={styles.pair}>
            <NumberField
              aria-label={`${t('widget.offset')} X`}
              suffix="X"
              value={offsetX}
              emptyValue={0}
              onChange={(x) => onOffsetChange(x, offsetY)}
            />
            <NumberField
              aria-label={`${t('widget.offset')} Y`}
              suffix="Y"
              value={offsetY}
              emptyValue={0}
              onChange={(y) => onOffsetChange(offsetX, y)}
            />
          </div>
        </Field>
      )}
    </>
  )
}

/** The cells carry no text; this is for those who can't see where they stand. */
function usePositionName() {
  const { t } = useTranslation(['editor', 'common'])
  // Every part of an anchor's name needs an entry here; one without it would leave a gap in the
  // spoken name.
  const words: Readonly<Record<string, string>> = {
    top: t('common:top'),
    center: t('common:center'),
    bottom: t('common:bottom'),
    left: t('widget.marqueeLeft'),
    right: t('widget.marqueeRight'),
  }
  // For "bottom-center" this joins the translated words for bottom and center with a blank.
  return (position: WidgetPosition) =>
    position
      .split('-')
      .map((word) => words[word])
      .join(' ')
}
