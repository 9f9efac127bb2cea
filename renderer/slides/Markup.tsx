import { type ComponentPropsWithoutRef, type CSSProperties, useContext, useMemo } from 'react'
import { DEFAULT_TEXT_STYLE } from '../program/style'
import { LineLengthContext } from './canvas'
import { type LineRoom, markLineEnds, WORD_BREAK } from './line-ends'
import { sanitiseText } from './sanitise'

/** More than any screen holds in its smallest letters. A whole book on one page would stop every window that draws it. */
export const MOST_CHARACTERS = 20_000

type Place = 'h1' | 'h2' | 'div' | 'p' | 'li' | 'span'

type MarkupProps<Element extends Place> = Omit<ComponentPropsWithoutRef<Element>, 'children'> & {
  readonly as?: Element
  /** formatted text, from whatever source: it is made harmless here */
  readonly html: string | null | undefined
} & Partial<LineRoom>

/** The one way in which titles, lines and tables of a programme become part of a page. */
export function Markup<Element extends Place = 'div'>({
  as,
  html,
  fontSize,
  letterSpacing,
  lineLength,
  indent,
  isSung,
  isTable,
  ...props
}: MarkupProps<Element>) {
  const Element: Place = as ?? 'div'
  const { style } = props as { readonly style?: CSSProperties }
  const lengthOnPage = useContext(LineLengthContext)
  const room = {
    fontSize: fontSize ?? (Number(style?.fontSize) || DEFAULT_TEXT_STYLE.fontSize),
    letterSpacing: letterSpacing ?? (Number(style?.letterSpacing) || undefined),
    lineLength: lineLength ?? lengthOnPage,
    indent,
    isSung,
    isTable,
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: the room is a new record each time, with the same values
  const __html = useMemo(() => drawMarkup(html, room), [html, ...Object.values(room)])
  return (
    <Element
      {...(props as object)}
      style={{ wordBreak: WORD_BREAK, ...style }}
      dangerouslySetInnerHTML={{ __html }}
    />
  )
}

/** The markup of a page as it is drawn, and as it has to be measured. */
export const drawMarkup = (html: string | null | undefined, room: LineRoom): string =>
  markLineEnds(sanitiseText(String(html ?? '').slice(0, MOST_CHARACTERS)), room)
