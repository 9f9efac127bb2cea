/*
 * Draws one slide's title and text inside a content layer, with one set of page styles for layout,
 * heading and lines. The layer also receives title, text and serialised styles as a single string,
 * so a change in any of them changes what it gets. Lyrics never show their title as a heading, and
 * only announcements may hold lists.
 */
import { memo, type ReactNode } from 'react'
import type { SlideType } from '../../bridge/records/program'
import type { SlideStyle } from '../../bridge/records/style'
import { ContentLayer, type LayerProps } from './ContentLayer'
import { usePageStyles } from './canvas'
import { Lines } from './Lines'
import { Markup } from './Markup'

interface SlideContentProps extends LayerProps {
  readonly type: SlideType
  readonly title?: string | null
  readonly content?: string | null
  readonly style?: Partial<SlideStyle> | null
  /** `SlideHeader` and `SingerLabel`, where an output shows them */
  readonly headerInfo?: ReactNode
  readonly singerLabel?: ReactNode
}

/** Lyrics, Bible passages and announcements. */
export const SlideContentRenderer = memo(function SlideContentRenderer({
  type,
  title,
  content,
  style,
  headerInfo,
  singerLabel,
  ...layer
}: SlideContentProps) {
  const styles = usePageStyles(style ?? {})
  // Null or absent content becomes an empty string, so the lines never show the word "null".
  const text = String(content ?? '')
  return (
    <ContentLayer
      {...layer}
      type={type}
      layout={styles.layout}
      lineLength={styles.lineLength}
      text={`${title}\n${text}\n${JSON.stringify(styles)}`}
    >
      {headerInfo}
      {singerLabel}
      {type !== 'lyrics' && title && (
        <Markup as="h1" className="slide-title" style={styles.title} html={title} />
      )}
      <Lines
        text={text}
        style={styles.content}
        isSung={type === 'lyrics'}
        mayHaveLists={type === 'announcement'}
      />
    </ContentLayer>
  )
})
