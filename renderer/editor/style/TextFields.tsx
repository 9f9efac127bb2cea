/*
 * Fields for font, size, colour, spacing, shadow and stroke, shared by whole items and single
 * sections. Values come from the caller, and a change goes out as a partial text style that the
 * caller lays over its own. isSection widens the size range, adds typed entry and a size slider,
 * and rearranges the first rows. Shadow and stroke are objects within the text style and need
 * their own merging before they go out.
 */
import { useTranslation } from 'react-i18next'
import { RANGES } from '../../../bridge/checks/limits'
import type { TextStyle } from '../../../bridge/records/style'
import { FontSelect } from '../../fonts/FontSelect'
import { DEFAULT_TEXT_STYLE } from '../../program/style'
import { AmountField, ColorField, ColorSwatch, PlainSlider, ToggleField } from '../../ui/controls'
import { Field } from '../../ui/Field'
import { NumberField } from '../../ui/NumberField'
import styles from './tabs.module.css'

interface TextFieldsProps {
  /** A field that is absent stands for several items that differ. */
  readonly text: Partial<TextStyle>
  /** A single section may be written larger and is set by number, a whole item by feel. */
  readonly isSection?: boolean
  /**
   * Carries one top-level field for each change. Callers merge one level deep, so a nested object
   * has to arrive complete.
   */
  onChange(changes: Partial<TextStyle>): void
}

/** How the letters look. */
export function TextFields({ text, isSection = false, onChange }: TextFieldsProps) {
  const { t } = useTranslation('editor')
  // Shared by the size number and its slider so that they agree: 12 to 200 for a section, 12 to
  // 120 otherwise.
  const range = { min: 12, max: isSection ? 200 : 120 }
  // Undefined for a whole item, which leaves typed entry out of the amount fields. For a section
  // it carries the number given by the caller, such as 1.5 for the line height.
  const typed = (emptyValue: number) => (isSection ? { emptyValue } : undefined)
  // Fills gaps with the defaults, so the fields below have a colour and a blur even if the text
  // has no shadow. Whether the shadow is on is read from text.textShadow instead, so an absent one
  // shows as off whatever the defaults say.
  const shadow = { ...DEFAULT_TEXT_STYLE.textShadow, ...text.textShadow }
  const stroke = { ...DEFAULT_TEXT_STYLE.textStroke, ...text.textStroke }
  // Sends the whole shadow with the change laid over it. Sending { blur: 6 } alone would make the
  // caller's one-level merge drop the colour and the enabled flag.
  const changeShadow = (changes: Partial<typeof shadow>) =>
    onChange({ textShadow: { ...shadow, ...changes } })
  // Complete for the same reason as the shadow. Switching on an absent stroke thus stores the
  // default colour and width along with enabled.
  const changeStroke = (changes: Partial<typeof stroke>) =>
    onChange({ textStroke: { ...stroke, ...changes } })
  // Used by the number field and the slider alike, so both write the same field.
  const setSize = (fontSize: number) => onChange({ fontSize })

  // Built ahead of the markup because size, colour and spacing are placed differently for a
  // section and an item. The number field takes an undefined size and has a dash as placeholder,
  // while the slider needs a number and falls back to the default size.
  const size = (
    <Field isQuiet label={t('stylePanel.fontSize')}>
      <div className={styles.size}>
        <NumberField
          isWhole
          aria-label={t('stylePanel.fontSize')}
          {...range}
          suffix="px"
          placeholder="—"
          value={text.fontSize}
          emptyValue={48}
          onChange={setSize}
        />
        {isSection && (
          <PlainSlider
            {...range}
            label={t('stylePanel.fontSize')}
            value={text.fontSize ?? DEFAULT_TEXT_STYLE.fontSize}
            onChange={setSize}
          />
        )}
      </div>
    </Field>
  )
  // A swatch has to show some colour, so an absent one appears as the default. Nothing is stored
  // until a colour is picked.
  const color = (
    <div className={styles.narrow}>
      <Field isQuiet label={t('stylePanel.color')}>
        <ColorSwatch
          label={t('stylePanel.color')}
          value={text.color ?? DEFAULT_TEXT_STYLE.color}
          onChange={(color) => onChange({ color })}
        />
      </Field>
    </div>
  )
  const spacing = (
    <AmountField
      label={t('stylePanel.letterSpacing')}
      min={0}
      max={RANGES.letterSpacing.max}
      unit="px"
      value={text.letterSpacing}
      usual={DEFAULT_TEXT_STYLE.letterSpacing}
      typed={typed(0)}
      onChange={(letterSpacing) => onChange({ letterSpacing })}
    />
  )

  // A section's size takes a full row because of its slider, and colour stands beside spacing; for
  // an item, size and colour share the row. Shadow and stroke show their details just while they
  // are on.
  return (
    <>
      <Field isQuiet label={t('stylePanel.font')}>
        <FontSelect
          size="small"
          value={text.fontFamily}
          onChange={(fontFamily) => onChange({ fontFamily })}
        />
      </Field>
      {isSection ? (
        <>
          {size}
          <div className={styles.beside}>
            {color}
            {spacing}
          </div>
        </>
      ) : (
        <>
          <div className={styles.beside}>
            {size}
            {color}
          </div>
          {spacing}
        </>
      )}
      <AmountField
        label={t('stylePanel.lineHeight')}
        min={1}
        max={RANGES.lineHeight.max}
        step={0.1}
        digits={1}
        value={text.lineHeight}
        usual={DEFAULT_TEXT_STYLE.lineHeight}
        typed={typed(1.5)}
        onChange={(lineHeight) => onChange({ lineHeight })}
      />
      <div className={styles.group}>
        <ToggleField
          label={t('stylePanel.textShadow')}
          checked={Boolean(text.textShadow?.enabled)}
          onChange={(enabled) => changeShadow({ enabled })}
        />
        {text.textShadow?.enabled && (
          <>
            <ColorField
              hasAlpha
              label={t('stylePanel.shadowColor')}
              value={shadow.color}
              onChange={(color) => changeShadow({ color })}
            />
            <AmountField
              label={t('stylePanel.blur')}
              min={0}
              max={RANGES.shadowBlur.max}
              unit="px"
              value={shadow.blur}
              usual={shadow.blur}
              typed={typed(0)}
              onChange={(blur) => changeShadow({ blur })}
            />
          </>
        )}
      </div>
      <div className={styles.group}>
        <ToggleField
          label={t('stylePanel.textStroke')}
          checked={Boolean(text.textStroke?.enabled)}
          onChange={(enabled) => changeStroke({ enabled })}
        />
        {text.textStroke?.enabled && (
          <>
            <ColorField
              label={t('stylePanel.strokeColor')}
              value={stroke.color}
              onChange={(color) => changeStroke({ color })}
            />
            <AmountField
              label={t('stylePanel.strokeWidth')}
              min={1}
              max={RANGES.strokeWidth.max}
              unit="px"
              value={stroke.width}
              usual={stroke.width}
              typed={typed(1)}
              onChange={(width) => changeStroke({ width })}
            />
          </>
        )}
      </div>
    </>
  )
}
