import type { CloudResourceRef } from './program'

/** How a page looks: what is drawn behind the text, the text itself, where it stands and how it arrives. */
export interface SlideStyle {
  /** null: no background, the plain backdrop shows */
  readonly background: BackgroundConfig | null
  readonly text: TextStyle
  readonly layout: LayoutStyle
  /** Files of earlier versions may lack it; readers then use the default fade. */
  readonly transition?: TransitionStyle
}

/**
 * What one level of the programme changes of the style below it. The text, layout and transition parts
 * may hold any subset of their fields; an absent part inherits.
 */
export interface PartialSlideStyle {
  readonly background?: BackgroundConfig | null
  readonly text?: Partial<TextStyle>
  readonly layout?: Partial<LayoutStyle>
  readonly transition?: Partial<TransitionStyle>
}

/** The sections of the style panel, as its reset menu names them. */
export type StylePart = keyof SlideStyle

export type BackgroundType = 'image' | 'video' | 'color'

export interface BackgroundConfig extends GlassPanel {
  /** Missing in a glass-only background: the panel is then laid over the inherited background. */
  readonly type?: BackgroundType
  readonly path?: string
  readonly color?: string
  readonly resourceId?: string
  readonly cloudRef?: CloudResourceRef
  /** percent */
  readonly overlay?: number
  readonly overlayColor?: string
  /** percent, 100 leaves the picture as it is */
  readonly brightness?: number
  /** px */
  readonly blur?: number
}

/** The frosted panel behind the text. Lengths in px, opacity in percent. */
export interface GlassPanel {
  readonly glass?: boolean
  readonly glassBlur?: number
  readonly glassOpacity?: number
  readonly glassColor?: string
  readonly glassBorderRadius?: number
  readonly glassMarginTop?: number
  readonly glassMarginRight?: number
  readonly glassMarginBottom?: number
  readonly glassMarginLeft?: number
  readonly glassMarginLinked?: boolean
}

export interface TextStyle {
  readonly fontFamily: string
  /** px */
  readonly fontSize: number
  readonly color: string
  /** px */
  readonly letterSpacing: number
  /** multiple of the font size */
  readonly lineHeight: number
  readonly textShadow: TextShadow
  readonly textStroke: TextStroke
}

export interface TextShadow {
  readonly enabled: boolean
  readonly color: string
  readonly blur: number
  readonly offsetX: number
  readonly offsetY: number
}

interface TextStroke {
  readonly enabled: boolean
  readonly color: string
  readonly width: number
}

export type HorizontalAlign = 'left' | 'center' | 'right'
export type VerticalAlign = 'top' | 'center' | 'bottom'

/** Paddings in px inside the canvas. */
export interface LayoutStyle {
  readonly horizontalAlign: HorizontalAlign
  readonly verticalAlign: VerticalAlign
  readonly paddingTop: number
  readonly paddingBottom: number
  readonly paddingLeft: number
  readonly paddingRight: number
}

export type TransitionType =
  'none' | 'fade' | 'slide-left' | 'slide-right' | 'slide-up' | 'slide-down' | 'zoom-in' | 'zoom-out'

export type TransitionEasing = 'ease' | 'ease-in' | 'ease-out' | 'ease-in-out' | 'linear'

export interface TransitionStyle {
  readonly enabled: boolean
  readonly type: TransitionType
  /** ms */
  readonly duration: number
  readonly easing: TransitionEasing
}
