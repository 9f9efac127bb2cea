import { type ComponentPropsWithoutRef, type CSSProperties, useMemo } from 'react'
import { DEFAULT_TEXT_STYLE } from '../program/style'
import { markLineEnds, WORD_BREAK } from './line-ends'
import { sanitiseText } from './sanitise'

/** More than any screen holds in its smallest letters. A whole book on one page would stop every window that draws it. */
export const MOST_CHARACTERS = 20_000

type Place = 'h1' | 'h2' | 'div' | 'p' | 'li' | 'span'

type MarkupProps<Element extends Place> = Omit<ComponentPropsWithoutRef<Element>, 'children'> & {
  readonly as?: Element
  /** formatted text, from whatever source: it is made harmless here */
  readonly html: string | null | undefined
  /** of the letters, in px; needed where it isn't the element's own */
  readonly fontSize?: number
  /** what its lines have room for, in px, where that is less than between the margins of a wall */
  readonly lineLength?: number
  /** Sung lines end at their blanks, where singers breathe. */
  readonly isSung?: boolean
}

/** The one way in which titles, lines and tables of a programme become part of a page. */
export function Markup<Element extends Place = 'div'>({
  as,
  html,
  fontSize,
  lineLength,
  isSung,
  ...props
}: MarkupProps<Element>) {
  const Element: Place = as ?? 'div'
  const { style } = props as { readonly style?: CSSProperties }
  const size = fontSize ?? (Number(style?.fontSize) || DEFAULT_TEXT_STYLE.fontSize)
  const __html = useMemo(() => drawMarkup(html, size, isSung, lineLength), [html, size, isSung, lineLength])
  return (
    <Element
      {...(props as object)}
      style={{ wordBreak: WORD_BREAK, ...style }}
      dangerouslySetInnerHTML={{ __html }}
    />
  )
}

/** The markup of a page as it is drawn, and as it has to be measured. */
export function drawMarkup(
  html: string | null | undefined,
  fontSize: number,
  isSung = false,
  lineLength?: number,
): string {
  const text = String(html ?? '').slice(0, MOST_CHARACTERS)
  const markup = sanitiseText(text)
  return isSung && /\S[\s\p{P}]+\S/u.test(text) ? markup : markLineEnds(markup, fontSize, lineLength)
}
