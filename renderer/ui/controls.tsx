import {
  Button,
  ColorPicker,
  type ColorPickerProps,
  Radio,
  Select,
  Slider,
  type SliderSingleProps,
  Switch,
} from 'antd'
import { type ReactNode, useState } from 'react'
import { useTranslation } from 'react-i18next'
import styles from './controls.module.css'
import { Field } from './Field'
import { NumberField } from './NumberField'
import { usePopup } from './use-popup'

interface PlainSliderProps extends Pick<SliderSingleProps, 'min' | 'max' | 'step' | 'marks'> {
  readonly label: string
  readonly value: number
  onChange(value: number): void
}

/** A slider whose value stands elsewhere. */
export function PlainSlider({ label, ...slider }: PlainSliderProps) {
  return (
    <Slider {...slider} className={styles.slider} ariaLabelForHandle={label} tooltip={{ formatter: null }} />
  )
}

interface SliderFieldProps extends PlainSliderProps {
  /** the value as it reads */
  readonly text: string
}

export function SliderField({ text, ...slider }: SliderFieldProps) {
  return (
    <Field isQuiet label={slider.label} aside={<output className={styles.value}>{text}</output>}>
      <PlainSlider {...slider} />
    </Field>
  )
}

interface ColorFieldProps {
  readonly label: string
  readonly value: string
  readonly hasAlpha?: boolean
  /** a hex text */
  onChange(color: string): void
}

/** A colour that follows the pointer while it is looked for. */
export function ColorSwatch({ label, value, hasAlpha = false, onChange }: ColorFieldProps) {
  const { open, onOpenChange } = usePopup()
  // Black has no hue: read back from the text, the picker would forget where it stood.
  const [picked, setPicked] = useState<ColorPickerProps['value']>()
  return (
    <ColorPicker
      open={open}
      onOpenChange={(next) => {
        setPicked(undefined)
        onOpenChange(next)
      }}
      value={picked ?? value}
      disabledAlpha={!hasAlpha}
      onChange={(color) => {
        setPicked(color)
        onChange(color.toHexString())
      }}
    >
      <button type="button" className={styles.swatch} aria-label={label}>
        <span style={{ backgroundColor: value }} />
      </button>
    </ColorPicker>
  )
}

export function ColorField(props: ColorFieldProps) {
  return (
    <div className={styles.toggle}>
      <span>{props.label}</span>
      <ColorSwatch {...props} />
    </div>
  )
}

interface ToggleFieldProps {
  readonly label: string
  readonly checked: boolean
  onChange(checked: boolean): void
}

export function ToggleField({ label, ...toggle }: ToggleFieldProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the switch is a button, which a label may name
    <label className={styles.toggle}>
      <span>{label}</span>
      <Switch size="small" aria-label={label} {...toggle} />
    </label>
  )
}

interface ChoiceFieldProps<Value> {
  readonly label: string
  readonly value: Value
  readonly options: readonly { readonly value: Value; readonly label: string }[]
  onChange(value: Value): void
}

/** One of several names. */
export function SelectField<Value extends string>({ label, options, ...select }: ChoiceFieldProps<Value>) {
  const list = usePopup()
  return (
    <Field isQuiet label={label}>
      <Select<Value> {...list} {...select} size="small" aria-label={label} options={[...options]} />
    </Field>
  )
}

interface IconChoiceFieldProps<Value> {
  readonly label: string
  readonly value: Value
  readonly options: readonly {
    readonly value: Value
    readonly label: string
    readonly icon: ReactNode
  }[]
  onChange(value: Value): void
}

/** One of a few that a picture tells faster than a word. */
export function IconChoiceField<Value extends string>({
  label,
  value,
  options,
  onChange,
}: IconChoiceFieldProps<Value>) {
  return (
    <Field isQuiet label={label}>
      <Radio.Group
        block
        size="small"
        optionType="button"
        aria-label={label}
        value={value}
        options={options.map(({ value, label, icon }) => ({
          value,
          title: label,
          label: (
            <span role="img" aria-label={label}>
              {icon}
            </span>
          ),
        }))}
        onChange={(event) => onChange(event.target.value)}
      />
    </Field>
  )
}

interface AmountFieldProps {
  readonly label: string
  /** absent: several items differ */
  readonly value: number | undefined
  /** where a control stands that has no value */
  readonly usual: number
  readonly min: number
  readonly max: number
  readonly step?: number
  readonly unit?: string
  /** digits behind the point */
  readonly digits?: number
  /** Writes the number in a field. An emptied field gives this value. */
  readonly typed?: { readonly emptyValue: number }
  onChange(value: number): void
}

/** An amount set by feel with a slider or, where `typed` is given, written as a number. */
export function AmountField({
  label,
  value,
  usual,
  unit = '',
  digits = 0,
  typed,
  ...range
}: AmountFieldProps) {
  if (typed) {
    return (
      <Field isQuiet label={label}>
        <NumberField
          {...range}
          aria-label={label}
          suffix={unit}
          value={value ?? usual}
          emptyValue={typed.emptyValue}
        />
      </Field>
    )
  }
  const text = value === undefined ? '—' : `${value.toFixed(digits)}${unit}`
  return <SliderField {...range} label={label} value={value ?? usual} text={text} />
}

/** Gives a whole tab back to its usual values. */
export function ResetButton({ onClick }: { onClick(): void }) {
  const { t } = useTranslation('common')
  return (
    <Button size="small" onClick={onClick}>
      {t('reset')}
    </Button>
  )
}
