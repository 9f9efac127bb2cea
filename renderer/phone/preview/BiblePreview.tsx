/*
 * Shows the current page of a passage over its background, with a row of buttons below that lead
 * to the other pages. The style from the preview is turned into inline CSS, and the margins are
 * first adapted to the window. The box is then measured on the page and drawn smaller if its text
 * doesn't fit. A tap just reports an index; text and mark change when a new preview comes in.
 */
import { type CSSProperties, useRef } from 'react'
import type { LayoutStyle, TextStyle } from '../../../bridge/records/style'
import { fitLayout, type Paddings } from '../../program/margins'
import { fontFamilyList, Markup, useWindowSize } from '../../slides'
import { PageNumber } from '../PageNumber'
import styles from './BiblePreview.module.css'
import { type PagesProps, PreviewHeader } from './Grids'
import frame from './Preview.module.css'
import { PreviewBackground } from './PreviewBackground'
import { useFittedBox } from './use-fitted-box'
import { useMarkInSight } from './use-mark-in-sight'

/** What is read out now, and where the passage goes on. */
export function BiblePreview({ preview, items, onItemClick }: PagesProps) {
  const { style, currentIndex, currentFrameTitle, currentFrameContent } = preview
  const boxRef = useRef<HTMLDivElement>(null)
  // The hook measures the first child of the box and watches the parent of the box for changes of
  // size. The inner div therefore has to stay the first child and hold all the text. A new preview
  // object makes it measure again.
  useFittedBox(boxRef, preview)
  const chipsRef = useRef<HTMLElement>(null)
  // The title is part of the key, so that another passage at the same index counts as a change
  // too.
  useMarkInSight(chipsRef, `${preview.slideTitle} ${currentIndex}`)
  const text = getTextStyle(style?.text)
  // A phone held upright has less room than any wall.
  const paddings = fitLayout(getPaddings(style?.layout), useWindowSize())
  return (
    <div className={frame.preview}>
      <div className={styles.area}>
        <PreviewBackground background={style?.background} />
        <div ref={boxRef} className={styles.box} style={getBoxStyle(style?.layout, paddings)}>
          <div>
            {currentFrameTitle && (
              <Markup
                as="h2"
                style={{ ...text, fontSize: titleSize(style?.text) }}
                html={currentFrameTitle}
              />
            )}
            {currentFrameContent?.split('\n').map((line, index) => (
              <Markup as="p" key={index} style={text} html={line} />
            ))}
          </div>
        </div>
      </div>
      <PreviewHeader preview={preview} />
      <nav ref={chipsRef} className={styles.chips}>
        {items.map(({ index, label }) => (
          <button
            key={index}
            type="button"
            title={label}
            aria-current={index === currentIndex || undefined}
            onClick={() => onItemClick(index)}
          >
            <PageNumber index={index} />
            {label}
          </button>
        ))}
      </nav>
    </div>
  )
}

const SIDE = 80

/**
 * These go to justifyContent, so they place the text vertically only while the box is a flex
 * column.
 */
const PLACES = { top: 'flex-start', center: 'center', bottom: 'flex-end' } as const

/** A padding of 0 counts as none given. */
const getPaddings = (layout: LayoutStyle | undefined): Paddings => ({
  paddingTop: layout?.paddingTop || 50,
  paddingRight: layout?.paddingRight || SIDE,
  paddingBottom: layout?.paddingBottom || 50,
  paddingLeft: layout?.paddingLeft || SIDE,
})

function getBoxStyle(layout: LayoutStyle | undefined, paddings: Paddings): CSSProperties | undefined {
  if (!layout) return undefined
  // An empty horizontal alignment and a vertical one that PLACES doesn't know both end up centred.
  return {
    textAlign: layout.horizontalAlign || 'center',
    justifyContent: PLACES[layout.verticalAlign] ?? 'center',
    ...paddings,
  }
}

function getTextStyle(text: TextStyle | undefined): CSSProperties | undefined {
  if (!text) return undefined
  const { fontSize, fontFamily, color, letterSpacing, lineHeight, textShadow: shadow } = text
  // Offsets and blur of 0 count as none given, like the paddings, and become 2px and 4px. Without
  // an enabled shadow the spread adds nothing.
  return {
    fontSize,
    fontFamily: fontFamilyList(fontFamily),
    color,
    letterSpacing,
    lineHeight,
    ...(shadow?.enabled && {
      textShadow: `${shadow.offsetX || 2}px ${shadow.offsetY || 2}px ${shadow.blur || 4}px ${shadow.color || 'rgba(0,0,0,0.8)'}`,
    }),
  }
}

/**
 * A text of 48 gives a title of 29, from 28.8. Without a size there is none for the title either.
 */
const titleSize = (text: TextStyle | undefined) => text?.fontSize && Math.round(0.6 * text.fontSize)
