import { LeftOutlined, RightOutlined } from '@ant-design/icons'
import { Button } from 'antd'
import { useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import type { SlidePage } from '../../../bridge/records/program'
import { useFileUrl } from '../../system/resource-folders'
import styles from './DocumentEditor.module.css'
import { ThumbStrip } from './ThumbStrip'

interface DocumentPagesProps {
  readonly label: string
  readonly pages: readonly SlidePage[]
  readonly activeIndex: number
  onSelect(index: number): void
}

/** Leafs through a document: the page at hand, and all of them below. */
export function DocumentPages({ label, pages, activeIndex, onSelect }: DocumentPagesProps) {
  const { t } = useTranslation('editor')
  const fileUrl = useFileUrl()
  const position = `${activeIndex + 1}/${pages.length}`
  const thumbs = useMemo(
    () => pages.map(({ index, imageUrl, thumbnailUrl }) => ({ index, imageUrl: thumbnailUrl || imageUrl })),
    [pages],
  )
  return (
    <section className={styles.pages} aria-label={label}>
      <h3>
        {label} ({position})
      </h3>
      <img
        className={styles.page}
        src={fileUrl(pages[activeIndex]?.imageUrl) || undefined}
        alt={`Page ${activeIndex + 1}`}
        draggable={false}
      />
      <div className={styles.leaf}>
        <Button
          type="text"
          size="small"
          icon={<LeftOutlined aria-hidden />}
          aria-label={t('pageControls.previous')}
          disabled={activeIndex <= 0}
          onClick={() => onSelect(activeIndex - 1)}
        />
        <span>{position}</span>
        <Button
          type="text"
          size="small"
          icon={<RightOutlined aria-hidden />}
          aria-label={t('pageControls.next')}
          disabled={activeIndex >= pages.length - 1}
          onClick={() => onSelect(activeIndex + 1)}
        />
      </div>
      <ThumbStrip pages={thumbs} activeIndex={activeIndex} resolveSrc={fileUrl} onSelect={onSelect} />
    </section>
  )
}
