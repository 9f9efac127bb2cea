/*
 * Chooses the settings form by the widget's type and passes every edit up as a partial change. The
 * forms are controlled: they show the widget they are given, with a default where an optional
 * value is absent, and store nothing themselves. Only the countdown receives the runtime state as
 * well. The other four forms end with the same placement part, while the countdown's form brings
 * its own position picker.
 */
import { Input, Select } from 'antd'
import { useTranslation } from 'react-i18next'
import { RANGES } from '../../../bridge/checks/limits'
import type {
  ClockWidget,
  DateWidget,
  MarqueeWidget,
  SvgAnimationWidget,
  Widget,
  WidgetRuntimeState,
} from '../../../bridge/records/widgets'
import { FORMAT_PRESETS } from '../../program/widget-tables'
import { DEFAULT_DATE_FORMAT, type WidgetChanges } from '../../program/widgets'
import { ToggleField } from '../../ui/controls'
import { Field } from '../../ui/Field'
import { NumberField } from '../../ui/NumberField'
import { usePopup } from '../../ui/use-popup'
import { CountdownWidgetConfig } from './CountdownWidgetConfig'
import { Choice } from './settings'
import { WidgetPositionPicker } from './WidgetPositionPicker'
import styles from './widgets.module.css'

/**
 * Narrowed to one type for each form, so that a form can read its own properties without checking
 * the type again.
 */
interface FormProps<Type extends Widget> {
  readonly widget: Type
  onChange(changes: WidgetChanges): void
}

/**
 * The two runtime properties are gathered by the rest parameter below and go to the countdown
 * together.
 */
interface WidgetConfigContentProps extends FormProps<Widget> {
  /** only a countdown has one */
  readonly state?: WidgetRuntimeState
  onStateChange(state: WidgetRuntimeState): void
}

/** The settings of a widget's own type; none for a type that another version of the program made. */
export function WidgetConfigContent({ widget, onChange, ...runtime }: WidgetConfigContentProps) {
  // The type also tells the compiler which widget it is, so each case hands its form the narrowed
  // type.
  switch (widget.type) {
    case 'countdown':
      return <CountdownWidgetConfig widget={widget} onChange={onChange} {...runtime} />
    case 'clock':
      return <ClockWidgetConfig widget={widget} onChange={onChange} />
    case 'svg-animation':
      return <SvgAnimationWidgetConfig widget={widget} onChange={onChange} />
    case 'marquee':
      return <MarqueeWidgetConfig widget={widget} onChange={onChange} />
    case 'date':
      return <DateWidgetConfig widget={widget} onChange={onChange} />
    default:
      // A check for the compiler: a type added to Widget without a case here no longer compiles.
      // At run time the line does nothing, and an unknown type from a stored file falls through to
      // null.
      widget satisfies never
      return null
  }
}

/**
 * The widget is spread into the picker, so its position and offsets arrive under their own names.
 * The two offsets are reported in one change, which keeps a move in both directions together.
 */
function Placement({ widget, onChange }: FormProps<Widget>) {
  return (
    <WidgetPositionPicker
      {...widget}
      onPositionChange={(position) => onChange({ position })}
      onOffsetChange={(offsetX, offsetY) => onChange({ offsetX, offsetY })}
    />
  )
}

/**
 * Format and seconds are separate settings, so either clock format can be shown with or without
 * seconds.
 */
function ClockWidgetConfig({ widget, onChange }: FormProps<ClockWidget>) {
  const { t } = useTranslation('editor')
  return (
    <>
      <Choice
        label={t('widget.clockFormat')}
        value={widget.format}
        options={[
          ['24h', t('widget.clock24h')],
          ['12h', t('widget.clock12h')],
        ]}
        onChange={(format) => onChange({ format })}
      />
      <ToggleField
        label={t('widget.clockShowSeconds')}
        checked={widget.showSeconds}
        onChange={(showSeconds) => onChange({ showSeconds })}
      />
      <Placement widget={widget} onChange={onChange} />
    </>
  )
}

/** In canvas pixels, for an animation that says nothing about its size. */
const SVG_SIZE = 120

/**
 * The markup is passed on with each keystroke exactly as typed, so it may be incomplete while
 * someone is still writing. Nothing is parsed in this form.
 */
function SvgAnimationWidgetConfig({ widget, onChange }: FormProps<SvgAnimationWidget>) {
  const { t } = useTranslation('editor')
  // Shared by width and height, so both have the same limits and the same value for an emptied
  // field. A widget without a width shows 120, and clearing a width of 300 is to store 120 too.
  // Width and height are changed independently; no ratio is kept.
  const size = { min: 20, max: RANGES.drawingLength.max, emptyValue: SVG_SIZE }
  return (
    <>
      <Field isQuiet label={t('widget.svgContent')}>
        <Input.TextArea
          className={styles.markup}
          aria-label={t('widget.svgContent')}
          spellCheck={false}
          placeholder={t('widget.svgPlaceholder')}
          value={widget.svgContent}
          onChange={(event) => onChange({ svgContent: event.target.value })}
        />
      </Field>
      <Field isQuiet label={t('widget.svgSize')}>
        <div className={styles.pair}>
          <NumberField
            {...size}
            aria-label={`${t('widget.svgSize')} W`}
            suffix="W"
            value={widget.width ?? SVG_SIZE}
            onChange={(width) => onChange({ width })}
          />
          <NumberField
            {...size}
            aria-label={`${t('widget.svgSize')} H`}
            suffix="H"
            value={widget.height ?? SVG_SIZE}
            onChange={(height) => onChange({ height })}
          />
        </div>
      </Field>
      <Placement widget={widget} onChange={onChange} />
    </>
  )
}

/**
 * Speed and direction may be absent and are then shown as 60 px/s and left. The speed starts at 10
 * rather than 0, so the field does not offer a text that stands still.
 */
function MarqueeWidgetConfig({ widget, onChange }: FormProps<MarqueeWidget>) {
  const { t } = useTranslation('editor')
  return (
    <>
      <Field isQuiet label={t('widget.marqueeText')}>
        <Input
          aria-label={t('widget.marqueeText')}
          placeholder={t('widget.marqueeTextPlaceholder')}
          value={widget.text}
          onChange={(event) => onChange({ text: event.target.value })}
        />
      </Field>
      <Field isQuiet label={t('widget.marqueeSpeed')}>
        <NumberField
          aria-label={t('widget.marqueeSpeed')}
          min={10}
          max={RANGES.marqueeSpeed.max}
          suffix="px/s"
          value={widget.speed ?? 60}
          emptyValue={60}
          onChange={(speed) => onChange({ speed })}
        />
      </Field>
      <Choice
        label={t('widget.marqueeDirection')}
        value={widget.direction ?? 'left'}
        options={[
          ['left', t('widget.marqueeLeft')],
          ['right', t('widget.marqueeRight')],
        ]}
        onChange={(direction) => onChange({ direction })}
      />
      <Placement widget={widget} onChange={onChange} />
    </>
  )
}

/**
 * The list and the text field edit the same property: a chosen preset appears in the text field,
 * where it can be altered further. With an empty format the list shows the default and the text
 * field stays empty, with the default as its placeholder. That is why the list falls back with ||
 * and not ??, which would let an empty text through.
 */
function DateWidgetConfig({ widget, onChange }: FormProps<DateWidget>) {
  const { t } = useTranslation('editor')
  const list = usePopup()
  return (
    <>
      <Field isQuiet label={t('widget.dateFormat')}>
        <Select
          {...list}
          aria-label={t('widget.dateFormat')}
          value={widget.dateFormat || DEFAULT_DATE_FORMAT}
          options={FORMAT_PRESETS.map(({ label, format }) => ({ value: format, label }))}
          onChange={(dateFormat: string) => onChange({ dateFormat })}
        />
      </Field>
      <Field isQuiet label={t('widget.dateCustomFormat')}>
        <Input
          aria-label={t('widget.dateCustomFormat')}
          placeholder={DEFAULT_DATE_FORMAT}
          value={widget.dateFormat}
          onChange={(event) => onChange({ dateFormat: event.target.value })}
        />
        <small className={styles.hint}>{t('widget.dateFormatHint')}</small>
      </Field>
      <Placement widget={widget} onChange={onChange} />
    </>
  )
}
