import { memo, type ReactNode, useMemo } from 'react'
import type { SlideType } from '../../bridge/records/program'
import type { SlideStyle } from '../../bridge/records/style'
import { ContentLayer, type LayerProps } from './ContentLayer'
import { Lines } from './Lines'
import { Markup } from './Markup'
import { getPageStyles } from './text-styles'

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
  const styles = useMemo(() => getPageStyles(style?.text, style?.layout), [style?.text, style?.layout])
  const text = String(content ?? '')
  return (
    <ContentLayer
      {...layer}
      type={type}
      layout={styles.layout}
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
