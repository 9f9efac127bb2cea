/*
 * Offers a colour through a picker popup and through a row of preset swatches, both of which
 * report to the same onChange. The stored colour comes in as value and is what the button and the
 * swatches show. A colour that the pointer is only passing over lives in local state and is seen
 * in the picker alone.
 */
import { ColorPicker, type ColorPickerProps } from 'antd'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Field } from '../ui/Field'
import { usePopup } from '../ui/use-popup'
import styles from './settings.module.css'

interface ColorChoiceProps {
  readonly label: string
  /** "#rrggbb" */
  readonly value: string
  /**
   * Each colour is also the React key of its swatch, so none may occur twice. A swatch counts as
   * pressed only if its text equals value exactly: "#FFFFFF" doesn't match "#ffffff".
   */
  readonly presets: string[]
  onChange(color: string): void
}

/** One of the colours that suit, or any other. */
export function ColorChoice({ label, value, presets, onChange }: ColorChoiceProps) {
  const { t } = useTranslation('settings')
  const { open, onOpenChange } = usePopup()
  // The window takes on a colour when the pointer lets go: it is drawn anew for each one.
  const [passing, setPassing] = useState<ColorPickerProps['value']>()

  return (
    <Field label={label}>
      <ColorPicker
        disabledAlpha
        disabledFormat
        open={open}
        value={passing ?? value}
        presets={[{ key: 'presets', label: t('appearance.preset'), colors: presets }]}
        onOpenChange={(next) => {
          // Forgets the passing colour on opening as on closing, so the picker starts from the
          // stored value.
          setPassing(undefined)
          onOpenChange(next)
        }}
        onChange={setPassing}
        onChangeComplete={(color) => onChange(color.toHexString())}
      >
        <button type="button" className={styles.picker} aria-label={`${label} ${value}`}>
          <span className={styles.sample} style={{ background: value }} />
          {value}
        </button>
      </ColorPicker>
      <div className={styles.swatches}>
        {presets.map((color) => (
          <button
            key={color}
            type="button"
            className={styles.swatch}
            style={{ background: color }}
            aria-label={color}
            aria-pressed={color === value}
            onClick={() => onChange(color)}
          />
        ))}
      </div>
    </Field>
  )
}
