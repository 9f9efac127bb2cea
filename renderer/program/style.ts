import { DEFAULT_LAYOUT, DEFAULT_TRANSITION } from '../../bridge/records/defaults'
import type { ProjectionProfile } from '../../bridge/records/program'
import type { BackgroundConfig, GlassPanel, PartialSlideStyle, SlideStyle } from '../../bridge/records/style'
import { getCanvasSize } from './canvas'
import { fitStyle } from './margins'
import { layOver, sameJson, withoutMissing } from './plain-data'

export {
  DEFAULT_LAYOUT,
  DEFAULT_STYLE,
  DEFAULT_TELEPROMPTER_CONFIG,
  DEFAULT_TEXT_STYLE,
  DEFAULT_TRANSITION,
} from '../../bridge/records/defaults'

/** The fields of a background that describe the panel behind the text rather than what lies behind it. */
export const GLASS_PROP_KEYS = [
  'glass',
  'glassBlur',
  'glassOpacity',
  'glassColor',
  'glassBorderRadius',
  'glassMarginTop',
  'glassMarginRight',
  'glassMarginBottom',
  'glassMarginLeft',
  'glassMarginLinked',
] as const satisfies readonly (keyof GlassPanel)[]

/** A background without a type only adjusts the panel of what lies below it; any other replaces it whole. */
export function mergeBackgroundWith(
  base: BackgroundConfig | null | undefined,
  override: BackgroundConfig,
): BackgroundConfig {
  return override.type || !base ? override : layOver(base, override)
}

/** What an output lays over a style: a null background takes the background away, a missing one inherits. */
export function mergeStyleOverride(baseStyle: SlideStyle, overrides?: PartialSlideStyle | null): SlideStyle {
  if (!overrides) return baseStyle
  const { background, transition } = overrides
  return layOver(baseStyle, {
    background: background && mergeBackgroundWith(baseStyle.background, background),
    text: layOver(baseStyle.text, overrides.text),
    layout: layOver(baseStyle.layout, overrides.layout),
    transition: transition && layOver(baseStyle.transition ?? DEFAULT_TRANSITION, transition),
  })
}

/**
 * The programme's default style as one output sees it. Margins of its own were chosen for its size; those of the programme
 * have to fit there.
 */
export function getProfileEffectiveStyle(profile: ProjectionProfile, defaultStyle: SlideStyle): SlideStyle {
  return mergeStyleOverride(fitStyle(defaultStyle, getCanvasSize(profile)), profile.styleOverrides)
}

/**
 * The style of one item on one output, before the styles of single sections. `defaultStyle` is the
 * programme's, or `withBibleDefaultAlignment` of it for Bible items; no profile means the built-in output.
 */
export function computeEffectiveSlideStyle(
  defaultStyle: SlideStyle,
  slideStyle: PartialSlideStyle | null | undefined,
  profile: ProjectionProfile | null | undefined,
  slideId: string,
): SlideStyle {
  const itemStyle = slideStyle ? applyItemStyle(defaultStyle, slideStyle) : defaultStyle
  if (!profile) return itemStyle
  return mergeStyleOverride(
    getProfileEffectiveStyle(profile, itemStyle),
    profile.styleOverrides?.slideOverrides?.[slideId],
  )
}

/** Unlike an output, an item can't take the background away: null inherits. */
function applyItemStyle(base: SlideStyle, style: PartialSlideStyle): SlideStyle {
  return layOver(base, {
    background: style.background ? mergeBackgroundWith(base.background, style.background) : undefined,
    text: layOver(base.text, style.text),
    layout: layOver(base.layout, style.layout),
    transition: layOver(base.transition ?? DEFAULT_TRANSITION, style.transition),
  })
}

/** Lays the style of a lyrics section or sermon page over its item's. Its background counts whole. */
export function applySectionStyle(style: SlideStyle, sectionStyle?: PartialSlideStyle | null): SlideStyle {
  if (!sectionStyle) return style
  const { background, transition } = sectionStyle
  return layOver(style, {
    background,
    text: layOver(style.text, sectionStyle.text),
    layout: layOver(style.layout, sectionStyle.layout),
    transition: transition && layOver(style.transition ?? DEFAULT_TRANSITION, transition),
  })
}

/** Verses read like a page of a book, so Bible items start from the left instead of the centre. */
export function withBibleDefaultAlignment(defaultStyle: SlideStyle): SlideStyle {
  return {
    ...defaultStyle,
    layout: {
      ...(defaultStyle.layout ?? DEFAULT_LAYOUT),
      horizontalAlign: 'left',
      verticalAlign: 'center',
    },
  }
}

/**
 * The quoted verses of a sermon stand beside their rule like a reading, wherever the rest of it is centred. A page that
 * was centred by hand stays so, since its own style is laid over this.
 */
export function withQuotedVerseAlignment(style: SlideStyle): SlideStyle {
  const layout = style.layout ?? DEFAULT_LAYOUT
  return layout.horizontalAlign === 'center'
    ? { ...style, layout: { ...layout, horizontalAlign: 'left' } }
    : style
}

/** The partial style that turns `baseStyle` into `newStyle`: how an edited style is stored at its level. */
export function computeStyleDelta(newStyle: SlideStyle, baseStyle: SlideStyle): PartialSlideStyle {
  const background = newStyle.background ?? null
  return withoutMissing({
    background: sameJson(background, baseStyle.background ?? null) ? undefined : background,
    text: changedFields(newStyle.text, baseStyle.text),
    layout: changedFields(newStyle.layout, baseStyle.layout),
    transition: changedFields(newStyle.transition, baseStyle.transition ?? DEFAULT_TRANSITION),
  })
}

function changedFields<T extends object>(fields: T | undefined, base: T | undefined): Partial<T> | undefined {
  const changed = Object.entries(fields ?? {}).filter(
    ([key, value]) => value !== undefined && !sameJson(value, base?.[key as keyof T]),
  )
  return changed.length > 0 ? (Object.fromEntries(changed) as Partial<T>) : undefined
}
