import type { CSSProperties } from 'react'
import type { LayoutStyle, SlideStyle, TextStyle } from '../../bridge/records/style'
import { DEFAULT_LAYOUT, DEFAULT_TEXT_STYLE } from '../program/style'
import { fontFamilyList } from './font-family'

const COLUMN_START = { top: 'flex-start', center: 'center', bottom: 'flex-end' } as const

export function getTextStyles(text?: TextStyle | null): CSSProperties {
  const { fontFamily, fontSize, color, letterSpacing, lineHeight, textShadow, textStroke } =
    text ?? DEFAULT_TEXT_STYLE
  return {
    fontFamily: fontFamilyList(fontFamily),
    fontSize,
    color,
    letterSpacing,
    lineHeight,
    textShadow: textShadow?.enabled
      ? `${textShadow.offsetX}px ${textShadow.offsetY}px ${textShadow.blur}px ${textShadow.color}`
      : 'none',
    // Painted under the fill, or a wide stroke would eat the thin lines of the characters.
    ...(textStroke?.enabled && {
      WebkitTextStroke: `${textStroke.width}px ${textStroke.color}`,
      paintOrder: 'stroke fill',
    }),
  }
}

/** Where the text stands in its layer, which is a column. */
export function getLayoutStyles(layout?: LayoutStyle | null): CSSProperties {
  const { horizontalAlign, verticalAlign, paddingTop, paddingRight, paddingBottom, paddingLeft } =
    layout ?? DEFAULT_LAYOUT
  return {
    paddingTop,
    paddingRight,
    paddingBottom,
    paddingLeft,
    textAlign: horizontalAlign,
    justifyContent: COLUMN_START[verticalAlign] ?? 'center',
  }
}

export function getTitleStyles(
  textStyles: CSSProperties,
  layoutStyles: CSSProperties,
  baseFontSize: number,
): CSSProperties {
  const { lineHeight: _, ...titleStyles } = textStyles
  return {
    ...titleStyles,
    textAlign: layoutStyles.textAlign,
    fontSize: Math.round(1.2 * baseFontSize),
  }
}

/** How long the lines of a page are, in px. */
export const getLineLength = ({ paddingLeft = 0, paddingRight = 0 }: Partial<LayoutStyle>, width: number) =>
  width - paddingLeft - paddingRight

/** Everything the renderers take from a style, on a canvas of this width. */
export function getPageStyles(
  text: SlideStyle['text'] | undefined,
  layout: SlideStyle['layout'] | undefined,
  width: number,
) {
  const textStyles = getTextStyles(text)
  const layoutStyles = getLayoutStyles(layout)
  const baseFontSize = text?.fontSize || DEFAULT_TEXT_STYLE.fontSize
  return {
    baseFontSize,
    lineLength: getLineLength(layout ?? DEFAULT_LAYOUT, width),
    layout: layoutStyles,
    title: getTitleStyles(textStyles, layoutStyles, baseFontSize),
    content: { ...textStyles, textAlign: layoutStyles.textAlign } satisfies CSSProperties,
  }
}
