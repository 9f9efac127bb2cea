import { type ComponentPropsWithoutRef, useMemo } from 'react'
import { sanitiseText } from './sanitise'

/** More than any screen holds in its smallest letters. A whole book on one page would stop every window that draws it. */
const MOST_CHARACTERS = 20_000

type Place = 'h1' | 'h2' | 'div' | 'p' | 'li' | 'span'

type MarkupProps<Element extends Place> = Omit<ComponentPropsWithoutRef<Element>, 'children'> & {
  readonly as?: Element
  /** formatted text, from whatever source: it is made harmless here */
  readonly html: string | null | undefined
}

/** The one way in which titles, lines and tables of a programme become part of a page. */
export function Markup<Element extends Place = 'div'>({ as, html, ...props }: MarkupProps<Element>) {
  const Element: Place = as ?? 'div'
  const __html = useMemo(() => sanitiseText(String(html ?? '').slice(0, MOST_CHARACTERS)), [html])
  return <Element {...(props as object)} dangerouslySetInnerHTML={{ __html }} />
}

/** One paragraph for each line; an empty line keeps its place. */
export function Lines({
  text,
  style,
}: {
  readonly text: string
  readonly style: ComponentPropsWithoutRef<'div'>['style']
}) {
  return (
    <div className="slide-text" style={style}>
      {text
        .slice(0, MOST_CHARACTERS)
        .split('\n')
        .map((line, index) => (
          <Markup as="p" key={index} html={line} />
        ))}
    </div>
  )
}
