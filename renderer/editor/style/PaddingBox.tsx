/*
 * Draws four whole-number fields from 0 to 200 around a caption and reports one changed side at a
 * time. The distances come from the caller and no copy is kept here, so the caller has to pass a
 * new distance back for it to last.
 */
import type { InputNumberProps } from 'antd'
import { useTranslation } from 'react-i18next'
import type { Side } from '../../program/margins'
import { NumberField } from '../../ui/NumberField'
import styles from './PaddingBox.module.css'

interface PaddingBoxProps extends Pick<InputNumberProps<number>, 'changeOnWheel' | 'onFocus'> {
  /** names what stands in the middle */
  readonly content?: string
  readonly distances: Readonly<Record<Side, number>>
  onChange(side: Side, distance: number): void
}

/** Four distances, each at the side it belongs to. */
export function PaddingBox({ content, distances, onChange, ...field }: PaddingBoxProps) {
  const { t } = useTranslation('editor')
  // The keys of this record are also the list that is mapped into fields, so their order sets the
  // order in the page and for the Tab key. In lower case a key picks the class as well: 'Top'
  // takes styles.top.
  const names: Readonly<Record<Side, string>> = {
    Top: t('stylePanel.paddingTop'),
    Left: t('stylePanel.paddingLeft'),
    Right: t('stylePanel.paddingRight'),
    Bottom: t('stylePanel.paddingBottom'),
  }
  return (
    <div className={styles.box}>
      {(Object.keys(names) as Side[]).map((side) => (
        <NumberField
          key={side}
          isWhole
          className={styles[side.toLowerCase()]}
          aria-label={names[side]}
          controls={false}
          {...field}
          min={0}
          max={200}
          value={distances[side]}
          emptyValue={0}
          onChange={(distance) => onChange(side, distance)}
        />
      ))}
      <span className={styles.content}>{content}</span>
    </div>
  )
}
