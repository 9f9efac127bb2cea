import { type CSSProperties, Fragment, useMemo } from 'react'
import { DEFAULT_TEXT_STYLE } from '../program/style'
import { Markup, MOST_CHARACTERS } from './Markup'
import { groupLists, type LineGroup } from './numbered-lines'

interface LinesProps {
  readonly text: string
  readonly style: CSSProperties
  readonly isSung?: boolean
  /** in px, where they stand on no page of a programme */
  readonly lineLength?: number
  /** Announcements are: their numbers stand below each other. */
  readonly mayHaveLists?: boolean
}

/** One paragraph for each line; an empty line keeps its place. */
export function Lines({ text, style, isSung, lineLength, mayHaveLists = false }: LinesProps) {
  const groups = useMemo<readonly LineGroup[]>(() => {
    const shown = text.slice(0, MOST_CHARACTERS)
    // Lines that end below each other can't begin there too.
    if (mayHaveLists && style.textAlign !== 'right') return groupLists(shown)
    return [{ lines: shown.split('\n').map((text) => ({ text })) }]
  }, [text, style.textAlign, mayHaveLists])
  const fontSize = Number(style.fontSize) || DEFAULT_TEXT_STYLE.fontSize
  const lookBehind = (numberWidth = 0) => ({
    fontSize,
    letterSpacing: Number(style.letterSpacing) || undefined,
    isSung,
    lineLength,
    indent: numberWidth * fontSize,
  })
  return (
    <div className="slide-text" style={style}>
      {groups.map(({ lines, numberWidth, hasBullets }, index) =>
        numberWidth === undefined ? (
          <Fragment key={index}>
            {lines.map(({ text }, index) => (
              <Markup as="p" key={index} html={text} {...lookBehind()} />
            ))}
          </Fragment>
        ) : (
          <div key={index} {...describeList(style, `${numberWidth}em`)}>
            {lines.map(({ number, text }, index) =>
              number ? (
                <p key={index}>
                  <span className="slide-list-mark" data-bullet={hasBullets || undefined}>
                    {number}
                  </span>
                  <Markup as="span" html={text} {...lookBehind(numberWidth)} />
                </p>
              ) : (
                <Markup as="p" key={index} html={text} {...lookBehind(numberWidth)} />
              ),
            )}
          </div>
        ),
      )}
    </div>
  )
}

/** A list stands as a block: in the middle of a centred page, with lines that begin below each other. */
export function describeList({ textAlign }: CSSProperties, markWidth: string) {
  return {
    className: 'slide-list',
    'data-centred': textAlign === 'center' || undefined,
    style: { '--mark-width': markWidth } as CSSProperties,
  }
}
