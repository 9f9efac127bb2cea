/*
 * Edits the paddings around the text and the glass panel behind it, and reports each change as a
 * whole new style. Paddings go through `withLayout`; typed ones are first gathered by a debounced
 * callback, together with the style from before the typing began. The recommended padding skips
 * that wait and also turns on the margins in the preview. Glass settings are fields of the
 * background, not of the layout, so `GlassFields` receives and returns a background, which the tab
 * puts back into the style.
 */
import { Button, Switch, Tooltip } from 'antd'
import { useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { RANGES } from '../../../bridge/checks/limits'
import type { BackgroundResource } from '../../../bridge/records/resources'
import type { BackgroundConfig, LayoutStyle } from '../../../bridge/records/style'
import { USUAL_GLASS_MARGIN } from '../../program/margins'
import { DEFAULT_LAYOUT } from '../../program/style'
import { useSettingsStore } from '../../settings/store/settings'
import { AmountField, ColorField, ResetButton, ToggleField } from '../../ui/controls'
import { Field } from '../../ui/Field'
import { useDebouncedMergeCallback } from '../../ui/use-debounced-callback'
import { useCanvasSize } from '../preview/displayed'
import { PaddingBox } from './PaddingBox'
import { recommendedPadding, withLayout } from './padding'
import type { StyleTabProps } from './TextTab'
import styles from './tabs.module.css'

interface LayoutTabProps extends StyleTabProps {
  /** the library's record of the background in use */
  readonly resource: BackgroundResource | undefined
}

/** The room around the text, and the glass panel behind it. */
export function LayoutTab({ value, onChange, resource }: LayoutTabProps) {
  const { t } = useTranslation('editor')
  const showSafeZone = useSettingsStore((state) => state.showSafeZone)
  const setShowSafeZone = useSettingsStore((state) => state.setShowSafeZone)
  // A style without a layout shows the default one; nothing is stored until something is changed.
  const layout = value.layout ?? DEFAULT_LAYOUT
  const recommended = recommendedPadding(resource, useCanvasSize())

  /** before the number that is being typed */
  const start = useRef(value)
  // Several fields may change in one frame, as when a number is pasted and the next field is reached with Tab.
  const updateLayoutSoon = useDebouncedMergeCallback<Partial<LayoutStyle>>(
    (changes) => onChange(withLayout(value, changes, start.current)),
    (pending, changes) => ({ ...pending, ...changes }),
  )
  // One finished step, so it isn't debounced and passes no starting style. Without a
  // recommendation the button is disabled and this does nothing.
  const applyRecommended = () => {
    if (!recommended) return
    onChange(withLayout(value, recommended))
    setShowSafeZone(true)
  }

  // The reset replaces the layout as a whole, so the alignment goes along with the paddings. It
  // hands out a copy, which keeps the shared `DEFAULT_LAYOUT` out of the stored style. Each
  // padding box reports one side: `Top` and 40 become `{ paddingTop: 40 }`, and if `{
  // paddingRight: 60 }` follows before the callback has run, both go out in one change.
  return (
    <div className={styles.columns}>
      <div className={`${styles.group} ${styles.paddings}`}>
        <Field
          isQuiet
          label={t('stylePanel.padding')}
          aside={<ResetButton onClick={() => onChange({ ...value, layout: { ...DEFAULT_LAYOUT } })} />}
        >
          <PaddingBox
            changeOnWheel
            onFocus={() => {
              // Holds the style as it was on entering the field. While 120 is typed, the steps 1,
              // 12 and 120 all reach `withLayout` with this same starting style, next to the
              // current one.
              start.current = value
            }}
            content={t('stylePanel.content')}
            distances={{
              Top: layout.paddingTop,
              Right: layout.paddingRight,
              Bottom: layout.paddingBottom,
              Left: layout.paddingLeft,
            }}
            onChange={(side, distance) => updateLayoutSoon({ [`padding${side}`]: distance })}
          />
        </Field>
        <Tooltip title={t('stylePanel.applySafeZonePadding')}>
          <Button size="small" disabled={!recommended} onClick={applyRecommended}>
            {t('stylePanel.useRecommendedPadding')}
          </Button>
        </Tooltip>
        <ToggleField
          label={t('stylePanel.previewMargins')}
          checked={showSafeZone}
          onChange={setShowSafeZone}
        />
      </div>
      <GlassFields
        background={value.background}
        onChange={(background) => onChange({ ...value, background })}
      />
    </div>
  )
}

interface GlassFieldsProps {
  readonly background: BackgroundConfig | null
  /**
   * Gets the whole background with the change already merged in, never null.
   */
  onChange(background: BackgroundConfig): void
}

function GlassFields({ background, onChange }: GlassFieldsProps) {
  const { t } = useTranslation('editor')
  // Spreading null adds nothing, so this also works without a background. Turning glass on then
  // gives `{ type: 'color', color: '#000000', glass: true }`.
  const change = (changes: BackgroundConfig) => onChange({ ...background, ...changes })
  // A missing value counts as linked; only a stored `false` separates the sides.
  const isLinked = background?.glassMarginLinked !== false
  // The default stands in for an undefined margin only, so a stored 0 stays 0.
  const margin = (distance = USUAL_GLASS_MARGIN) => distance

  // Turning glass off stores just `glass: false`; margins, blur and colour stay in the background
  // and are back when it is turned on again. In the amount fields below, the fallback after `??`
  // and `usual` carry the same number, such as 10 for the blur, and have to be changed together,
  // or an untouched field would no longer show its usual value.
  return (
    <section className={`${styles.group} ${styles.glassPanel}`} aria-label={t('stylePanel.glassEffect')}>
      <h3>{t('stylePanel.glassEffect')}</h3>
      <div className={styles.lead}>
        <ToggleField
          label={t('stylePanel.enableGlass')}
          checked={Boolean(background?.glass)}
          // Glass needs something to lie on.
          onChange={(glass) => change({ ...(!background && { type: 'color', color: '#000000' }), glass })}
        />
      </div>
      {background?.glass && (
        <div className={styles.glass}>
          <Field
            isQuiet
            label={t('stylePanel.glassMargin')}
            aside={
              <Tooltip title={t('stylePanel.glassMarginLinkedTip')}>
                <Switch
                  size="small"
                  aria-label={t('stylePanel.linked')}
                  checkedChildren={t('stylePanel.linked')}
                  unCheckedChildren={t('stylePanel.independent')}
                  checked={isLinked}
                  onChange={(glassMarginLinked) => change({ glassMarginLinked })}
                />
              </Tooltip>
            }
          >
            <PaddingBox
              distances={{
                Top: margin(background.glassMarginTop),
                Right: margin(background.glassMarginRight),
                Bottom: margin(background.glassMarginBottom),
                Left: margin(background.glassMarginLeft),
              }}
              onChange={(side, distance) => change({ [`glassMargin${side}`]: distance })}
            />
          </Field>
          <div className={styles.group}>
            <AmountField
              label={t('stylePanel.glassBlur')}
              min={0}
              max={RANGES.glassBlur.max}
              unit="px"
              value={background.glassBlur ?? 10}
              usual={10}
              onChange={(glassBlur) => change({ glassBlur })}
            />
            <AmountField
              label={t('stylePanel.glassOpacity')}
              min={0}
              max={100}
              unit="%"
              value={background.glassOpacity ?? 20}
              usual={20}
              onChange={(glassOpacity) => change({ glassOpacity })}
            />
            <ColorField
              label={t('stylePanel.glassColor')}
              value={background.glassColor ?? '#000000'}
              onChange={(glassColor) => change({ glassColor })}
            />
            <AmountField
              label={t('stylePanel.glassBorderRadius')}
              min={0}
              max={RANGES.cornerRadius.max}
              unit="px"
              value={background.glassBorderRadius ?? 12}
              usual={12}
              onChange={(glassBorderRadius) => change({ glassBorderRadius })}
            />
          </div>
        </div>
      )}
    </section>
  )
}
