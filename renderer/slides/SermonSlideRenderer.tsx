/*
 * Draws a sermon page from its payload, in the layout that the projection type names. The styles
 * are worked out once, in SermonSlideRenderer, and go with the data to drawPage, which picks the
 * page component. Smaller text such as subtitles, references and captions takes its size as a
 * share of the base font size. Formatted text passes through Markup or Lines, while an image
 * caption is plain text.
 */
import { type CSSProperties, memo, type ReactNode } from 'react'
import type { ProjectionData, SermonReveal } from '../../bridge/records/payload'
import type { SermonVerseRef } from '../../bridge/records/program'
import { escapeHtml } from '../program/scripture-html'
import { describeVerses } from '../program/sermon'
import { ContentLayer, type LayerProps } from './ContentLayer'
import { usePageStyles } from './canvas'
import { cssUrl } from './css-url'
import { describeList, Lines } from './Lines'
import { Markup } from './Markup'

/** The part of a payload that a sermon page is drawn from. */
export type SermonPageData = Partial<
  Pick<
    ProjectionData,
    | 'title'
    | 'content'
    | 'style'
    | 'sermonProjectionType'
    | 'sermonReveal'
    | 'sermonVerseRef'
    | 'sermonImagePath'
    | 'sermonImageCaption'
  >
> & { readonly type: 'sermon' }

/**
 * Page components take their styles from here and don't work them out again, so what is drawn
 * matches the layout and line length of the layer around it.
 */
interface PageProps {
  readonly data: SermonPageData
  readonly styles: ReturnType<typeof usePageStyles>
}

export const SermonSlideRenderer = memo(function SermonSlideRenderer({
  data,
  ...layer
}: LayerProps & { readonly data: SermonPageData }) {
  const styles = usePageStyles(data.style ?? {})
  // The text for the layer is a string, so equal contents compare as equal even when the payload
  // is a new object. It includes the styles, because another font size needs another fit. It holds
  // the points but not how many are revealed: hidden points take up their room already, so
  // revealing one needs no new fit.
  const { title, content, sermonReveal, sermonVerseRef } = data
  return (
    <ContentLayer
      {...layer}
      type="sermon"
      pageKind={data.sermonProjectionType}
      layout={styles.layout}
      lineLength={styles.lineLength}
      text={JSON.stringify([title, content, sermonReveal?.items, sermonVerseRef, styles])}
    >
      {drawPage({ data, styles })}
    </ContentLayer>
  )
})

/**
 * A missing or unknown type falls to the default layout, which leaves out an empty title or
 * content. A heading is drawn even when empty, as Markup turns a missing text into an empty one.
 */
function drawPage(page: PageProps): ReactNode {
  const { data, styles } = page
  switch (data.sermonProjectionType) {
    case 'title':
      return <TitlePage {...page} />
    case 'heading':
      return (
        <div className="sermon-layout-heading">
          <Markup as="h1" className="sermon-heading-text" style={styles.title} html={data.title} />
        </div>
      )
    case 'verse':
      return <VersePage {...page} />
    case 'points':
      return <PointsPage {...page} />
    case 'image':
      return <ImagePage {...page} />
    case 'table':
      return (
        <div className="sermon-layout-table">
          {data.content && (
            <Markup
              className="sermon-table-content"
              // Where there is no room for its words, the style sheet lets them break.
              style={{ ...styles.content, wordBreak: undefined }}
              html={data.content}
              isTable
            />
          )}
        </div>
      )
    default:
      return (
        <div className="sermon-layout-default">
          {data.title && <Markup as="h1" className="slide-title" style={styles.title} html={data.title} />}
          {data.content && <Lines text={data.content} style={styles.content} />}
        </div>
      )
  }
}

function TitlePage({ data, styles }: PageProps) {
  // The later fields win over the content style: with a base size of 80 the subtitle is drawn at
  // 40, whatever size the content has.
  const subtitle = { ...styles.content, opacity: 0.7, fontSize: 0.5 * styles.baseFontSize }
  return (
    <div className="sermon-layout-title">
      <Markup as="h1" className="sermon-title-main" style={styles.title} html={data.title} />
      {data.content && <Markup className="sermon-title-subtitle" style={subtitle} html={data.content} />}
    </div>
  )
}

/** Where a block as narrow as its text stands, so that the rule beside a short verse stays close to it. */
const BLOCK_PLACES: Readonly<Record<string, string>> = { left: 'flex-start', right: 'flex-end' }

/** With the space behind it, in px. */
const RULE = 28

function VersePage({ data, styles }: PageProps) {
  const { sermonVerseRef: reference } = data
  // An empty content falls back to the title. The reference is escaped before the comparison
  // because the verse is markup: an ampersand stands in it as an entity. If both read "John 3:16",
  // isNamed is true and no second line is drawn.
  const verse = data.content || data.title
  // Of a passage that wasn't found the page only has the reference, which is named once.
  const isNamed = reference && verse === escapeHtml(describeVerses(reference))
  // Alignments other than left and right, a missing one included, put the block in the middle.
  const alignSelf = BLOCK_PLACES[String(styles.layout.textAlign)] ?? 'center'
  // The verse is trimmed because pre-line keeps line breaks, and an empty line at the end would
  // add height. The width of the rule is passed as the indent, since the text can't use that room.
  return (
    <div className="sermon-layout-verse" style={{ alignSelf }}>
      {verse && (
        <Markup
          className="sermon-verse-text"
          // Verses may run on where there is little room; what somebody wrote keeps its lines.
          style={{ ...styles.content, whiteSpace: reference?.resolvedText ? undefined : 'pre-line' }}
          html={verse.trim()}
          indent={RULE}
        />
      )}
      {reference && !isNamed && (
        <VerseReference
          reference={reference}
          style={{ ...styles.content, fontSize: 0.6 * styles.baseFontSize, opacity: 0.8 }}
        />
      )}
    </div>
  )
}

function VerseReference({
  reference,
  style,
}: {
  readonly reference: SermonVerseRef
  readonly style: CSSProperties
}) {
  // Both parts are escaped because Markup reads them as HTML; the span is the only tag added.
  // Without a version name the fallback to an empty string keeps the word "undefined" off the
  // page.
  const { versionName } = reference
  const version = versionName && `<span class="bible-version"> ${escapeHtml(versionName)}</span>`
  const words = escapeHtml(describeVerses(reference)) + (version || '')
  return <Markup className="sermon-verse-ref" style={style} html={words} />
}

/**
 * An empty or missing list of points is not greater than zero in length, so the page then shows
 * its content as ordinary markup.
 */
function PointsPage({ data, styles }: PageProps) {
  const { sermonReveal, content } = data
  return (
    <div className="sermon-layout-points">
      {sermonReveal && sermonReveal.items?.length > 0 ? (
        <PointsList reveal={sermonReveal} style={styles.content} />
      ) : (
        <Markup className="sermon-points-content" style={styles.content} html={content} />
      )}
    </div>
  )
}

/** Points still to come keep their place, so that the ones on show never move. */
function PointsList({ reveal, style }: { readonly reveal: SermonReveal; readonly style: CSSProperties }) {
  // Lines that end below each other can't begin there too.
  const list = style.textAlign === 'right' ? undefined : describeList(style, '1em')
  // The left alignment has to come after the page's style to replace it. describeList has read the
  // original alignment by then, so a centred page still marks its list as centred. A right-aligned
  // page has no list record and keeps its own alignment.
  return (
    <ul
      {...list}
      className={`sermon-points-list ${list?.className ?? ''}`}
      style={{ ...style, ...(list && { ...list.style, textAlign: 'left' }) }}
    >
      {reveal.items.map((item, index) => {
        // With five points and a count of 2, indexes 0 and 1 show; 2 to 4 are transparent and
        // shifted 20px to the left. Neither opacity nor transform changes the layout. The font
        // size is passed on its own because the item's style has none, and Markup would otherwise
        // reckon with the default size.
        const isVisible = index < reveal.revealedCount
        return (
          <Markup
            as="li"
            key={index}
            className={`sermon-point-item ${isVisible ? 'visible' : 'hidden'}`}
            style={{ opacity: isVisible ? 1 : 0, transform: `translateX(${isVisible ? '0' : '-20px'})` }}
            html={item}
            fontSize={Number(style.fontSize)}
            letterSpacing={Number(style.letterSpacing)}
            indent={Number(style.fontSize)}
          />
        )
      })}
    </ul>
  )
}

/**
 * The caption is a text child, so React shows any tags in it as written. At a base size of 60 it
 * is drawn at 42. Image and caption are independent, and either may be absent.
 */
function ImagePage({ data, styles }: PageProps) {
  const { sermonImagePath, sermonImageCaption } = data
  return (
    <div className="sermon-layout-image">
      {sermonImagePath && (
        <div className="sermon-image-bg" style={{ backgroundImage: cssUrl(sermonImagePath) }} />
      )}
      {sermonImageCaption && (
        <div
          className="sermon-image-caption"
          style={{ ...styles.content, fontSize: 0.7 * styles.baseFontSize }}
        >
          {sermonImageCaption}
        </div>
      )}
    </div>
  )
}
