/*
 * Lays out the pages of an item as cards that can be tapped, with the current one marked. One
 * shared grid draws the background, header, buttons and numbers; the exported grids hand it a kind
 * for the style sheet and a function that draws the inside of a card. A tap reports the item's own
 * index, and the mark follows the index in the preview.
 */
import { type CSSProperties, type ReactNode, useRef } from 'react'
import type { PreviewItem, PreviewState } from '../../../bridge/records/sync'
import { fontFamilyList } from '../../slides'
import { PageNumber } from '../PageNumber'
import { useResourceBase } from '../phone-store'
import { convertResourceUrl } from '../resource-url'
import styles from './Grids.module.css'
import frame from './Preview.module.css'
import { PreviewBackground } from './PreviewBackground'
import { useMarkInSight } from './use-mark-in-sight'

/**
 * The items are passed beside the preview, which holds them too, because the caller has already
 * made sure that there are some.
 */
export interface PagesProps {
  readonly preview: PreviewState
  readonly items: readonly PreviewItem[]
  readonly onItemClick: (index: number) => void
}

/**
 * Indexes count from 0 and people from 1: index 0 of 12 reads 1 / 12.
 */
export function PreviewHeader({ preview }: { readonly preview: PreviewState }) {
  const { slideTitle, currentIndex, totalSlides } = preview
  return (
    <header className={frame.header}>
      <h1>{slideTitle}</h1>
      <span>{`${currentIndex + 1} / ${totalSlides}`}</span>
    </header>
  )
}

/** Slide decks, PDF files and pictures. */
export function PageGrid(props: PagesProps) {
  // A page without content keeps its card and number but gets no picture.
  const resourceBase = useResourceBase()
  return (
    <Grid {...props} kind="pages">
      {({ index, content }) =>
        content && <img src={convertResourceUrl(content, resourceBase)} alt={`Page ${index + 1}`} />
      }
    </Grid>
  )
}

export function LyricsGrid(props: PagesProps) {
  return (
    <Grid {...props} kind="sections">
      {(item) => <p style={getCardStyle(item, props.preview)}>{item.content}</p>}
    </Grid>
  )
}

/** Of the size on the wall. */
const CARD_SCALE = 0.22
/**
 * A size of 60 on the wall gives 13 on the card; 36 would give 8 and is raised to 9.
 */
const SMALLEST_CARD_TEXT = 9

function getCardStyle({ style: own }: PreviewItem, { style }: PreviewState): CSSProperties {
  // The text style is taken whole from the first that has one: an item with its own text style but
  // no colour doesn't borrow the preview's colour. The alignment below is looked up separately.
  const { fontSize, color, fontFamily } = own?.text ?? style?.text ?? {}
  return {
    fontSize: fontSize ? Math.max(SMALLEST_CARD_TEXT, Math.round(fontSize * CARD_SCALE)) : undefined,
    color: color || undefined,
    fontFamily: fontFamily && fontFamilyList(fontFamily),
    textAlign: own?.layout?.horizontalAlign ?? style?.layout?.horizontalAlign,
  }
}

interface GridProps extends PagesProps {
  readonly kind: 'pages' | 'sections'
  readonly children: (item: PreviewItem) => ReactNode
}

function Grid({ preview, items, onItemClick, kind, children }: GridProps) {
  const cardsRef = useRef<HTMLDivElement>(null)
  // The title makes the key change when another item opens at the same index.
  useMarkInSight(cardsRef, `${preview.slideTitle} ${preview.currentIndex}`)
  return (
    <div className={frame.preview}>
      <PreviewBackground background={preview.style?.background} />
      <PreviewHeader preview={preview} />
      <div ref={cardsRef} className={styles.cards} data-kind={kind}>
        {items.map((item) => (
          <button
            key={item.index}
            type="button"
            className={styles.card}
            aria-current={item.index === preview.currentIndex || undefined}
            onClick={() => onItemClick(item.index)}
          >
            <PageNumber index={item.index} className={styles.number} />
            {children(item)}
          </button>
        ))}
      </div>
    </div>
  )
}
