/*
 * Edits the font size, opacity and colour that widgets of every type share. Nothing is kept here:
 * each field shows the widget's value, or a default where it has none, and reports its own
 * property alone through onChange.
 */
import { useTranslation } from 'react-i18next'
import { RANGES } from '../../../bridge/checks/limits'
import type { Widget } from '../../../bridge/records/widgets'
import type { WidgetChanges } from '../../program/widgets'
import { Field } from '../../ui/Field'
import { NumberField } from '../../ui/NumberField'
import { ColorField } from './ColorField'
import styles from './widgets.module.css'

/**
 * Takes the general Widget type, so only properties that all the types have can be read here.
 */
interface WidgetCommonConfigProps {
  readonly widget: Widget
  onChange(changes: WidgetChanges): void
}

/** What every widget has: how large, how solid and in which colour it is drawn. */
export function WidgetCommonConfig({ widget, onChange }: WidgetCommonConfigProps) {
  // The defaults 32, 100 and white are only displayed; an absent property stays absent until its
  // field is changed. The two number fields also get theirs as emptyValue, so keep both places the
  // same when a default changes.
  const { t } = useTranslation('editor')
  return (
    <div className={styles.common}>
      <Field isQuiet label={t('widget.fontSize')}>
        <NumberField
          aria-label={t('widget.fontSize')}
          {...RANGES.fontSize}
          value={widget.fontSize ?? 32}
          emptyValue={32}
          onChange={(fontSize) => onChange({ fontSize })}
        />
      </Field>
      <Field isQuiet label={t('widget.opacity')}>
        <NumberField
          aria-label={t('widget.opacity')}
          min={0}
          max={100}
          suffix="%"
          value={widget.opacity ?? 100}
          emptyValue={100}
          onChange={(opacity) => onChange({ opacity })}
        />
      </Field>
      <Field isQuiet label={t('widget.color')}>
        <ColorField
          label={t('widget.color')}
          value={widget.color ?? '#ffffff'}
          onChange={(color) => onChange({ color })}
        />
      </Field>
    </div>
  )
}
