/*
 * Draws the groups of input fields for a background's metadata form. The components keep none of
 * its values: they read them from form, hand a partial change to onChange, and show the result
 * when the next render brings it back. Nested groups such as overlay, text style and glass are
 * copied with the one value that changed, since the receiver merges the top level alone. Controls
 * below a switch are disabled through antd's context while it is off, but their values stay in the
 * form and are there again when it is switched on.
 */
import {
  AlignCenterOutlined,
  AlignLeftOutlined,
  AlignRightOutlined,
  QuestionCircleOutlined,
  VerticalAlignBottomOutlined,
  VerticalAlignMiddleOutlined,
  VerticalAlignTopOutlined,
} from '@ant-design/icons'
import { ConfigProvider, Input, type InputRef, Rate, Segmented, Select, Tooltip } from 'antd'
import { type ReactNode, useEffect, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { RANGES } from '../../bridge/checks/limits'
import { FontSelect } from '../fonts/FontSelect'
import { AmountField, ColorField, ColorSwatch, IconChoiceField, ToggleField } from '../ui/controls'
import { Field } from '../ui/Field'
import { NumberField } from '../ui/NumberField'
import { usePopup } from '../ui/use-popup'
import styles from './MetadataEditor.module.css'
import type { MetadataForm } from './metadata-form'

/**
 * A change names whole top-level parts of the form. To set the blur of the glass to 12, pass {
 * glass: { ...glass, blur: 12 } }; a bare { glass: { blur: 12 } } would drop its colour, opacity
 * and margins on merging.
 */
interface MetadataFieldsProps {
  readonly form: MetadataForm
  onChange(changes: Partial<MetadataForm>): void
}

/** In the order of the church's year. */
const SEASONS = {
  '': 'metadata.seasonNone',
  advent: 'metadata.seasonAdvent',
  christmas: 'metadata.seasonChristmas',
  epiphany: 'metadata.seasonEpiphany',
  lent: 'metadata.seasonLent',
  'holy-week': 'metadata.seasonHolyWeek',
  easter: 'metadata.seasonEaster',
  pentecost: 'metadata.seasonPentecost',
  ordinary: 'metadata.seasonOrdinary',
} as const

/** In the order of a service. */
const PURPOSES = {
  '': 'metadata.purposeNone',
  prelude: 'metadata.purposePrelude',
  worship: 'metadata.purposeWorship',
  prayer: 'metadata.purposePrayer',
  sermon: 'metadata.purposeSermon',
  communion: 'metadata.purposeCommunion',
  offering: 'metadata.purposeOffering',
  blessing: 'metadata.purposeBlessing',
  announcement: 'metadata.purposeAnnouncement',
  general: 'metadata.purposeGeneral',
} as const

/**
 * Whether the name is missing is judged by the caller, at saving. An empty field is therefore not
 * marked while somebody is still typing.
 */
export function NameFields({
  form,
  isNameMissing,
  onChange,
}: MetadataFieldsProps & { readonly isNameMissing: boolean }) {
  const { t } = useTranslation('editor')
  const name = useRef<InputRef>(null)
  // It may have been scrolled away.
  useEffect(() => {
    // Runs after the commit, when the input exists. With the flag as its sole dependency, the
    // effect takes the focus when the flag turns on and doesn't pull it back at each later render.
    if (isNameMissing) name.current?.focus()
  }, [isNameMissing])
  // The alert element is drawn even while it has no text: aria-describedby keeps its target, and
  // screen readers announce a text more dependably when it appears in a live region that was
  // already there. The keywords are copied, so that the Select gets a list of its own and not the
  // form's.
  return (
    <div className={styles.pair}>
      <Field isQuiet label={t('metadata.nameZh')} hint="*">
        {(id) => (
          <>
            <Input
              ref={name}
              id={id}
              required
              status={isNameMissing ? 'error' : undefined}
              aria-describedby={`${id}-missing`}
              placeholder={t('metadata.nameZhPlaceholder')}
              value={form.nameZh}
              onChange={(event) => onChange({ nameZh: event.target.value })}
            />
            <span id={`${id}-missing`} role="alert" className={styles.missing}>
              {isNameMissing && t('metadata.nameZhRequired')}
            </span>
          </>
        )}
      </Field>
      <Field isQuiet label={t('metadata.nameEn')}>
        {(id) => (
          <Input
            id={id}
            placeholder="e.g., Cross Under Stars"
            value={form.nameEn}
            onChange={(event) => onChange({ nameEn: event.target.value })}
          />
        )}
      </Field>
      <div className={styles.wide}>
        <Field isQuiet label={t('metadata.keywordsZh')}>
          {(id) => (
            <Select<string[]>
              id={id}
              mode="tags"
              // There is nothing to choose from.
              open={false}
              suffix={null}
              placeholder={t('metadata.keywordsPlaceholder')}
              value={[...form.keywordsZh]}
              onChange={(keywordsZh) => onChange({ keywordsZh })}
            />
          )}
        </Field>
      </div>
      <OneOf
        label={t('metadata.season')}
        names={SEASONS}
        value={form.season}
        onChange={(season) => onChange({ season })}
      />
      <OneOf
        label={t('metadata.purpose')}
        names={PURPOSES}
        value={form.purpose}
        onChange={(purpose) => onChange({ purpose })}
      />
    </div>
  )
}

interface OneOfProps {
  readonly label: string
  /**
   * Maps stored values to translation keys. The entries keep the order in which they are written,
   * so moving a line in SEASONS or PURPOSES moves the option in the menu.
   */
  readonly names: typeof SEASONS | typeof PURPOSES
  /**
   * Should be a key of names: the Select shows a value without an option as the bare value.
   */
  readonly value: string
  onChange(value: string): void
}

/**
 * The options are built at each render, so their labels follow the interface's language, while
 * onChange reports the language-neutral key.
 */
function OneOf({ label, names, value, onChange }: OneOfProps) {
  const { t } = useTranslation('editor')
  const list = usePopup()
  return (
    <Field isQuiet label={label}>
      {(id) => (
        <Select
          {...list}
          id={id}
          value={value}
          options={Object.entries(names).map(([name, key]) => ({ value: name, label: t(key) }))}
          onChange={onChange}
        />
      )}
    </Field>
  )
}

/**
 * The title serves twice, as the visible heading and as the name by which screen readers list the
 * section.
 */
export function Section({ title, children }: { readonly title: string; readonly children: ReactNode }) {
  return (
    <section aria-label={title}>
      <h3 className={styles.divider}>{title}</h3>
      {children}
    </section>
  )
}

export function TextColorFields({ form, onChange }: MetadataFieldsProps) {
  const { t } = useTranslation('editor')
  // The place in the list identifies a colour, as key and for the change. With three colours, a
  // new hex at place 1 gives a new array in which entry 1 is a copy with that hex and its old
  // label, while entries 0 and 2 are the same objects. The form's own array isn't touched, because
  // with() copies it.
  const { textColors } = form
  return (
    <Section title={t('metadata.recommendedTextColors')}>
      <div className={styles.colors}>
        {[...textColors.entries()].map(([place, { hex, chineseLabel }]) => (
          <div key={place}>
            <ColorSwatch
              label={chineseLabel}
              value={hex}
              onChange={(color) =>
                onChange({ textColors: textColors.with(place, { ...textColors[place], hex: color }) })
              }
            />
            {chineseLabel}
          </div>
        ))}
      </div>
    </Section>
  )
}

export function OverlayFields({ form, onChange }: MetadataFieldsProps) {
  const { t } = useTranslation('editor')
  const { overlay } = form
  // Starts from the overlay of this render. Two calls within one event would both start from the
  // same values, and the second would undo the first, so values that change together belong in one
  // call.
  const change = (changes: Partial<typeof overlay>) => onChange({ overlay: { ...overlay, ...changes } })
  // Unlike glass, shadow and stroke, the overlay's values can be edited while it is not
  // recommended: the choice above them doesn't disable them. Opacity ends at 80 here, whereas the
  // glass goes up to 100.
  return (
    <Section title={t('metadata.overlayRecommendation')}>
      <div className={styles.pair}>
        <div className={styles.line}>
          {t('metadata.overlayRecommended')}
          <Segmented<boolean>
            size="small"
            aria-label={t('metadata.overlayRecommended')}
            value={overlay.recommended}
            options={[
              { value: true, label: '是' },
              { value: false, label: '否' },
            ]}
            onChange={(recommended) => change({ recommended })}
          />
        </div>
        <ColorField
          label={t('metadata.overlayColor')}
          value={overlay.color}
          onChange={(color) => change({ color })}
        />
        <AmountField
          label={t('metadata.overlayOpacity')}
          value={overlay.opacity}
          usual={30}
          min={0}
          max={80}
          onChange={(opacity) => change({ opacity })}
        />
        <AmountField
          label={t('metadata.overlayBrightness')}
          value={overlay.brightness}
          usual={0}
          min={-50}
          max={50}
          onChange={(brightness) => change({ brightness })}
        />
        <AmountField
          label={t('metadata.overlayBlur')}
          value={overlay.blur}
          usual={0}
          min={0}
          max={RANGES.pictureBlur.max}
          onChange={(blur) => change({ blur })}
        />
      </div>
    </Section>
  )
}

export function TextStyleFields({ form, onChange }: MetadataFieldsProps) {
  const { t } = useTranslation(['editor', 'common'])
  const { textStyle } = form
  const { shadow, stroke } = textStyle
  // Shadow and stroke lie two levels deep, so a change passes through two copies. A shadow blur of
  // 6 becomes a full shadow with blur 6 in changeShadow, then a full textStyle with that shadow
  // here, and reaches the caller as one textStyle. Leaving out either spread would lose the
  // neighbouring values.
  const change = (changes: Partial<typeof textStyle>) => onChange({ textStyle: { ...textStyle, ...changes } })
  const changeShadow = (changes: Partial<typeof shadow>) => change({ shadow: { ...shadow, ...changes } })
  const changeStroke = (changes: Partial<typeof stroke>) => change({ stroke: { ...stroke, ...changes } })
  // The font size is a whole number from 12 to 120. The limits of the shadow's blur come from the
  // shared RANGES, so a new maximum there applies here without a change. A stroke has a width of
  // at least 1: it is taken away with its switch, not by setting 0.
  return (
    <Section title={t('metadata.recommendedTextStyle')}>
      <div className={styles.pair}>
        <Field isQuiet label={t('metadata.recommendedFont')}>
          <FontSelect value={textStyle.fontFamily} onChange={(fontFamily) => change({ fontFamily })} />
        </Field>
        <Field isQuiet label={t('metadata.recommendedFontSize')}>
          {(id) => (
            <NumberField
              id={id}
              isWhole
              size="medium"
              min={12}
              max={120}
              value={textStyle.fontSize}
              onChange={(fontSize) => change({ fontSize })}
            />
          )}
        </Field>
        <IconChoiceField
          label={t('metadata.textHAlign')}
          value={textStyle.horizontalAlign}
          options={[
            { value: 'left', label: t('widget.marqueeLeft'), icon: <AlignLeftOutlined aria-hidden /> },
            { value: 'center', label: t('common:center'), icon: <AlignCenterOutlined aria-hidden /> },
            { value: 'right', label: t('widget.marqueeRight'), icon: <AlignRightOutlined aria-hidden /> },
          ]}
          onChange={(horizontalAlign) => change({ horizontalAlign })}
        />
        <IconChoiceField
          label={t('metadata.textVAlign')}
          value={textStyle.verticalAlign}
          options={[
            { value: 'top', label: t('common:top'), icon: <VerticalAlignTopOutlined aria-hidden /> },
            { value: 'center', label: t('common:center'), icon: <VerticalAlignMiddleOutlined aria-hidden /> },
            { value: 'bottom', label: t('common:bottom'), icon: <VerticalAlignBottomOutlined aria-hidden /> },
          ]}
          onChange={(verticalAlign) => change({ verticalAlign })}
        />
        <div className={styles.stack}>
          <ToggleField
            label={t('metadata.shadow')}
            checked={shadow.enabled}
            onChange={(enabled) => changeShadow({ enabled })}
          />
          <OnlyWhile active={shadow.enabled}>
            <ColorField
              label={t('metadata.shadowColor')}
              value={shadow.color}
              onChange={(color) => changeShadow({ color })}
            />
            <AmountField
              label={t('metadata.shadowBlur')}
              value={shadow.blur}
              usual={4}
              min={0}
              max={RANGES.shadowBlur.max}
              onChange={(blur) => changeShadow({ blur })}
            />
          </OnlyWhile>
        </div>
        <div className={styles.stack}>
          <ToggleField
            label={t('metadata.stroke')}
            checked={stroke.enabled}
            onChange={(enabled) => changeStroke({ enabled })}
          />
          <OnlyWhile active={stroke.enabled}>
            <ColorField
              label={t('metadata.strokeColor')}
              value={stroke.color}
              onChange={(color) => changeStroke({ color })}
            />
            <AmountField
              label={t('metadata.strokeWidth')}
              value={stroke.width}
              usual={1}
              min={1}
              max={5}
              onChange={(width) => changeStroke({ width })}
            />
          </OnlyWhile>
        </div>
      </div>
    </Section>
  )
}

/** Controls that mean nothing while the switch above them is off. */
function OnlyWhile({ active, children }: { readonly active: boolean; readonly children: ReactNode }) {
  // Passing undefined lets the state of an outer ConfigProvider through, while false would
  // override it. For a read-only background whose shadow is on, the controls thus stay disabled;
  // with false they would become editable again. The data attribute carries the state to the style
  // sheet, since antd's context reaches antd's components but not plain markup.
  return (
    <ConfigProvider componentDisabled={active ? undefined : true}>
      <div className={styles.stack} data-off={!active}>
        {children}
      </div>
    </ConfigProvider>
  )
}

export function ScoreFields({ form, onChange }: MetadataFieldsProps) {
  const { t } = useTranslation('editor')
  // Rate clears its value when the present star is pressed again, which would report 0. With
  // allowClear off, a press reports a whole number from 1 to 10, matching the scale that the
  // tooltip explains, and a score once given can be changed but not taken back here.
  return (
    <Section title={t('metadata.scoreAndNotes')}>
      <div className={styles.stack}>
        <Field
          isQuiet
          label={t('metadata.overallScore')}
          aside={
            <Tooltip title="1-10分，10分为最适合作为投影背景">
              <QuestionCircleOutlined />
            </Tooltip>
          }
        >
          <Rate
            count={10}
            allowClear={false}
            value={form.overallScore}
            onChange={(overallScore) => onChange({ overallScore })}
          />
        </Field>
        <Field isQuiet label={t('metadata.usageNotes')}>
          {(id) => (
            <Input.TextArea
              id={id}
              rows={2}
              placeholder={t('metadata.usageNotesPlaceholder')}
              value={form.usageNotes}
              onChange={(event) => onChange({ usageNotes: event.target.value })}
            />
          )}
        </Field>
      </div>
    </Section>
  )
}

export function GlassFields({ form, onChange }: MetadataFieldsProps) {
  const { t } = useTranslation('editor')
  const { glass } = form
  // The same group also holds the four margins of the panel, which are edited elsewhere. The
  // spread carries them along; without it, a new colour would wipe them.
  const change = (changes: Partial<typeof glass>) => onChange({ glass: { ...glass, ...changes } })
  // The switch stands outside OnlyWhile, or it would disable itself and could not be turned on
  // again. The section is marked up by hand because its heading is an h4, one level below that of
  // Section.
  return (
    <section className={styles.stack} aria-label={t('metadata.recommendedGlass')}>
      <h4>{t('metadata.recommendedGlass')}</h4>
      <ToggleField
        label={t('metadata.enableGlass')}
        checked={glass.recommended}
        onChange={(recommended) => change({ recommended })}
      />
      <OnlyWhile active={glass.recommended}>
        <ColorField
          label={t('metadata.glassColor')}
          value={glass.color}
          onChange={(color) => change({ color })}
        />
        <AmountField
          label={t('metadata.overlayOpacity')}
          value={glass.opacity}
          usual={30}
          min={0}
          max={100}
          onChange={(opacity) => change({ opacity })}
        />
        <AmountField
          label={t('metadata.glassBlur')}
          value={glass.blur}
          usual={10}
          min={0}
          max={RANGES.glassBlur.max}
          onChange={(blur) => change({ blur })}
        />
        <AmountField
          label={t('metadata.glassBorderRadius')}
          value={glass.borderRadius}
          usual={8}
          min={0}
          max={RANGES.cornerRadius.max}
          onChange={(borderRadius) => change({ borderRadius })}
        />
      </OnlyWhile>
    </section>
  )
}
