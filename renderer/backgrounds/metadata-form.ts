/*
 * Translates between a background's stored metadata and the complete form the dialog edits.
 * `loadForm` fills gaps with defaults and `toMetadata` turns the form back into stored measures;
 * in between, `takeAnalysis` and `takePreset` each return a new form with some parts replaced.
 * Nothing is changed in place. Units differ on both sides: overlay opacity is a fraction in
 * metadata and a percentage here, and margins are stored as text such as '15%'.
 */
import { bringInto, RANGES } from '../../bridge/checks/limits'
import type {
  BackgroundResource,
  RecommendedGlass,
  RecommendedTextStyle,
  ResourceMetadata,
  ResourceTextColor,
  StylePreset,
} from '../../bridge/records'

/** How far the words stay away from the edges, in whole percent. */
export interface Margins {
  readonly top: number
  readonly right: number
  readonly bottom: number
  readonly left: number
}

/** Metadata as the dialog edits it: in percent and whole numbers. */
export interface MetadataForm {
  readonly nameZh: string
  readonly nameEn: string
  readonly keywordsZh: readonly string[]
  /** not shown, but kept */
  readonly keywordsEn: readonly string[]
  /** empty for none */
  readonly season: string
  readonly purpose: string
  /**
   * The order counts: `takePreset` recolours the first two and leaves the others.
   */
  readonly textColors: readonly ResourceTextColor[]
  readonly overlay: {
    readonly recommended: boolean
    readonly color: string
    /** percent */
    readonly opacity: number
    /**
     * An offset, with 0 for the picture as it is; a preset can bring it to between -50 and 50.
     */
    readonly brightness: number
    readonly blur: number
  }
  readonly safeZone: Margins
  /**
   * Has the same shape and measures as in the metadata, so `toMetadata` hands it on unconverted.
   */
  readonly glass: RecommendedGlass
  readonly textStyle: RecommendedTextStyle
  /**
   * A stored score of 0 is loaded as 5.
   */
  readonly overallScore: number
  readonly usageNotes: string
}

/**
 * Used only when no colours are stored at all; a stored list, even an empty one, is taken as it
 * is.
 */
const DEFAULT_TEXT_COLORS: readonly ResourceTextColor[] = [
  { hex: '#FFFFFF', label: 'Heading', chineseLabel: '标题' },
  { hex: '#F0F0F0', label: 'Body', chineseLabel: '正文' },
  { hex: '#FFD700', label: 'Accent', chineseLabel: '强调' },
  { hex: '#CCCCCC', label: 'Subtle Accent', chineseLabel: '微妙强调' },
]

/**
 * Applied side by side: one unreadable margin doesn't reset the other three.
 */
const DEFAULT_SAFE_ZONE: Margins = { top: 15, right: 10, bottom: 15, left: 10 }

/**
 * Lies beneath the stored glass field by field, so a record with only `marginTop: 24` still gets a
 * blur of 10.
 */
const DEFAULT_GLASS: RecommendedGlass = {
  recommended: false,
  blur: 10,
  opacity: 30,
  color: '#000000',
  borderRadius: 8,
  marginTop: 0,
  marginRight: 0,
  marginBottom: 0,
  marginLeft: 0,
}

/**
 * Shadow and stroke are kept apart from `DEFAULT_TEXT`, because spreading a stored text style
 * replaces nested objects whole; `loadForm` merges each of them by itself.
 */
const DEFAULT_SHADOW = { enabled: false, color: '#000000', blur: 4 }
const DEFAULT_STROKE = { enabled: false, color: '#000000', width: 1 }

/**
 * `as const` keeps 'center' a literal, which would otherwise widen to any string.
 */
const DEFAULT_TEXT = {
  fontFamily: 'Microsoft YaHei',
  fontSize: 48,
  horizontalAlign: 'center',
  verticalAlign: 'center',
} as const

/**
 * Makes a complete form from whatever is stored. Where `||` is used, an empty name or colour or a
 * score of 0 counts as missing; where `??` is used, an empty text or 0 is kept. Season and purpose
 * on the resource itself win over those in its metadata, even when empty.
 */
export function loadForm(resource: BackgroundResource): MetadataForm {
  const metadata: Partial<ResourceMetadata> = resource.metadata ?? {}
  const { overlayConfig, recommendedTextStyle: text } = metadata
  const glass = { ...DEFAULT_GLASS, ...metadata.recommendedGlass }
  // Merged before the blur is brought into its range, so that the default and a stored value pass
  // the same check.
  const shadow = { ...DEFAULT_SHADOW, ...text?.shadow }
  return {
    nameZh: metadata.nameZh || resource.filename.replace(/\.[^/.]+$/, ''),
    nameEn: metadata.nameEn ?? '',
    keywordsZh: metadata.keywordsZh ?? [],
    keywordsEn: metadata.keywordsEn ?? [],
    season: resource.season ?? metadata.season ?? '',
    purpose: resource.purpose ?? metadata.purpose ?? '',
    textColors: metadata.textColors ?? DEFAULT_TEXT_COLORS,
    overlay: {
      recommended: overlayConfig?.recommended ?? true,
      color: overlayConfig?.color || '#000000',
      opacity: Math.round((overlayConfig?.opacity ?? 0.3) * 100),
      brightness: overlayConfig?.brightnessAdjust ?? 0,
      blur: bringInto(RANGES.pictureBlur, overlayConfig?.blurRecommend ?? 0),
    },
    safeZone: readSafeZone(metadata),
    glass: { ...glass, blur: bringInto(RANGES.glassBlur, glass.blur) },
    textStyle: {
      ...DEFAULT_TEXT,
      ...text,
      shadow: { ...shadow, blur: bringInto(RANGES.shadowBlur, shadow.blur) },
      stroke: { ...DEFAULT_STROKE, ...text?.stroke },
    },
    overallScore: metadata.overallScore || 5,
    usageNotes: metadata.usageNotes ?? '',
  }
}

/** "12.7%" counts as 12; a side without a number has its usual margin. */
function readSafeZone({ contentArea }: Partial<ResourceMetadata>): Margins {
  const side = (name: keyof Margins) => {
    const percent = Number.parseInt(contentArea?.safeZone?.[name] ?? '', 10)
    // Tests for NaN and not for a falsy value, since '0%' is a valid margin.
    return Number.isNaN(percent) ? DEFAULT_SAFE_ZONE[name] : percent
  }
  return { top: side('top'), right: side('right'), bottom: side('bottom'), left: side('left') }
}

export function toMetadata(form: MetadataForm): ResourceMetadata {
  // `texts` takes along every field not named here, under the same name. A new form field
  // therefore reaches the metadata by itself; one that is stored in another shape has to be taken
  // out here and converted below.
  const { overlay, safeZone, glass, textStyle, ...texts } = form
  const { top, right, bottom, left } = safeZone
  return {
    ...texts,
    overlayConfig: {
      recommended: overlay.recommended,
      color: overlay.color,
      opacity: overlay.opacity / 100,
      brightnessAdjust: overlay.brightness,
      blurRecommend: overlay.blur,
    },
    contentArea: {
      safeZone: { top: `${top}%`, right: `${right}%`, bottom: `${bottom}%`, left: `${left}%` },
      recommendedPlacement: '',
    },
    metadataSource: 'manual',
    recommendedGlass: glass,
    recommendedTextStyle: textStyle,
  }
}

/** Takes over what an analysis tells; season, purpose, glass and letters are the user's own. */
export function takeAnalysis(form: MetadataForm, metadata: ResourceMetadata): MetadataForm {
  // Read without a fallback, unlike in `loadForm`, so an analysis must bring an `overlayConfig`. A
  // missing opacity becomes 0 here, not 30, and an unreadable margin becomes the usual one, not
  // the one in the form.
  const { overlayConfig } = metadata
  return {
    ...form,
    nameZh: metadata.nameZh,
    nameEn: metadata.nameEn,
    keywordsZh: metadata.keywordsZh ?? [],
    keywordsEn: metadata.keywordsEn ?? [],
    textColors: metadata.textColors ?? form.textColors,
    overlay: {
      recommended: overlayConfig.recommended,
      color: overlayConfig.color,
      opacity: Math.round((overlayConfig.opacity ?? 0) * 100),
      brightness: overlayConfig.brightnessAdjust,
      blur: overlayConfig.blurRecommend ?? 0,
    },
    safeZone: readSafeZone(metadata),
    overallScore: metadata.overallScore,
    usageNotes: metadata.usageNotes,
  }
}

/**
 * Rounds first, then limits: with 0 to 20, 3.6 gives 4 and 27 gives 20.
 */
const within = (value: number, low: number, high: number) => Math.min(high, Math.max(low, Math.round(value)))

/** The values of `changes` that are there, under their new names. */
const given = <T extends object>(changes: T) =>
  Object.fromEntries(Object.entries(changes).filter(([, value]) => value !== undefined)) as {
    /**
     * The type promises every name, but undefined ones are absent at run time. Use the result only
     * to spread it over a complete object, where a missing name leaves the old value. False and 0
     * pass, so a preset can switch glass off.
     */
    [Name in keyof T]: NonNullable<T[Name]>
  }

/** Shows how a preset looks on the background; what the preset leaves open stays. */
export function takePreset(form: MetadataForm, { styleConfig }: StylePreset): MetadataForm {
  // A preset may lack whole sections; with empty ones in their place, each field reads as
  // undefined and is left out by `given`.
  const { background = {}, text = {}, layout = {} } = styleConfig
  // These three need converting, the other fields are taken as they are. The overlay is in percent
  // already and only limited, so 95 becomes 80. Brightness is counted from 100: 130 gives 30, and
  // 20 gives -80, limited to -50.
  const { overlay, brightness, blur } = background
  const { textShadow: shadow, textStroke: stroke } = text
  return {
    ...form,
    overlay: {
      ...form.overlay,
      ...given({
        color: background.overlayColor,
        opacity: overlay === undefined ? undefined : within(overlay, 0, 80),
        // A style's 100 % is the picture as it is.
        brightness: brightness === undefined ? undefined : within(brightness - 100, -50, 50),
        blur: blur === undefined ? undefined : within(blur, 0, 20),
      }),
    },
    glass: {
      ...form.glass,
      ...given({
        recommended: background.glass,
        color: background.glassColor,
        opacity: background.glassOpacity,
        blur: background.glassBlur,
        borderRadius: background.glassBorderRadius,
        marginTop: background.glassMarginTop,
        marginRight: background.glassMarginRight,
        marginBottom: background.glassMarginBottom,
        marginLeft: background.glassMarginLeft,
      }),
    },
    textStyle: {
      ...form.textStyle,
      ...given({
        fontFamily: text.fontFamily,
        fontSize: text.fontSize,
        horizontalAlign: layout.horizontalAlign,
        verticalAlign: layout.verticalAlign,
      }),
      shadow: {
        ...form.textStyle.shadow,
        ...given({ enabled: shadow?.enabled, color: shadow?.color, blur: shadow?.blur }),
      },
      stroke: {
        ...form.textStyle.stroke,
        ...given({ enabled: stroke?.enabled, color: stroke?.color, width: stroke?.width }),
      },
    },
    // Headings and text are what a preset's colour is for; the accents stay the picture's own.
    textColors: text.color
      ? form.textColors.map((color, place) => (place < 2 ? { ...color, hex: text.color as string } : color))
      : form.textColors,
  }
}
