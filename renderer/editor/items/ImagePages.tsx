import { FileExclamationOutlined } from '@ant-design/icons'
import { Tag } from 'antd'
import { useEffect, useMemo, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import type { ImagePage } from '../../../bridge/records'
import { useFileUrl } from '../../system/resource-folders'
import { useSmallPicture } from '../../system/small-picture'
import { isKeyTaken } from '../../ui/input/key-owner'
import { Notice } from '../../ui/Notice'
import styles from './ImagePages.module.css'
import { CurrentPageTools, RemoveTools, SelectionTools } from './ImagePageTools'
import { isExternal, movePage, type PageList, selectAll, selectRange, toggleSelected } from './image-pages'
import { getPageFileName } from './picture-files'
import { ThumbStrip } from './ThumbStrip'
import { useUnreadablePictures } from './use-unreadable-pictures'

export interface ImagePagesProps {
  readonly title: string
  readonly list: PageList
  /** while files are on their way */
  readonly isBusy: boolean
  onChange(change: (list: PageList) => PageList): void
  onTitle(title: string): void
  onReplaceCurrent(): void
  onImportSelected(): void
}

/** The pictures of the set: the one at hand, all of them in a row, and what can be done with them. */
export function ImagePages(props: ImagePagesProps) {
  const { title, list, onChange } = props
  const { pages, currentPage, selection } = list
  const { t } = useTranslation('editor')
  const toUrl = useFileUrl()
  const isUnreadable = useUnreadablePictures(pages)
  const unreadable = pages.filter(isUnreadable)
  const current = pages[currentPage]
  const small = useSmallPicture(toUrl(current.imageUrl))
  const externalCount = pages.filter(isExternal).length
  useSelectAllKey(() => onChange(selectAll))

  const thumbs = useMemo(
    () => pages.map((page) => ({ ...page, imageUrl: page.thumbnailUrl || page.imageUrl })),
    [pages],
  )
  const select = (position: number, isRange: boolean) =>
    onChange((before) => (isRange ? selectRange : toggleSelected)(before, position))

  return (
    <>
      {unreadable.length > 0 && (
        <Notice tone="warning" title={t('image.cannotShow', { count: unreadable.length })}>
          <p className={styles.fileNames}>{unreadable.map(getPageFileName).join(', ')}</p>
          <p>{t('image.cannotShowReason')}</p>
        </Notice>
      )}
      <div className={styles.picture}>
        {isUnreadable(current) ? (
          <span className={styles.unreadable}>
            <FileExclamationOutlined aria-hidden />
            {t('stylePanel.cannotShow')}
          </span>
        ) : (
          <img {...small} alt={title || t('image.imagePreview')} draggable={false} decoding="async" />
        )}
      </div>
      <div className={styles.summary}>
        <strong>{`${currentPage + 1} / ${pages.length}`}</strong>
        <span>
          {t('image.sourceSummary', { internal: pages.length - externalCount, external: externalCount })}
        </span>
      </div>
      <SelectionTools {...props} />
      <PageTags page={current} />
      <CurrentPageTools {...props} />
      <div className={styles.strip}>
        <ThumbStrip
          pages={thumbs}
          activeIndex={currentPage}
          selectedIndices={selection}
          resolveSrc={toUrl}
          getThumbAlt={(position) => t('image.thumbAlt', { index: position + 1 })}
          onSelect={(position, { shiftKey, toggleKey }) => {
            onChange((before) => ({ ...before, currentPage: position }))
            if (shiftKey || toggleKey) select(position, shiftKey)
          }}
          onToggleSelect={(position, { shiftKey }) => select(position, shiftKey)}
          onReorder={(from, to) => onChange((before) => movePage(before, from, to))}
          renderMeta={(page, position) => (
            <ThumbMarks page={page} isUnreadable={isUnreadable(pages[position])} />
          )}
        />
      </div>
      <RemoveTools onChange={onChange} />
    </>
  )
}

function useSelectAllKey(onSelectAll: () => void): void {
  const newest = useRef(onSelectAll)
  newest.current = onSelectAll
  useEffect(() => {
    const handleKey = (event: KeyboardEvent) => {
      const isSelectAll = (event.ctrlKey || event.metaKey) && event.key.toLowerCase() === 'a'
      if (!isSelectAll || isKeyTaken(event)) return
      event.preventDefault()
      newest.current()
    }
    window.addEventListener('keydown', handleKey)
    return () => window.removeEventListener('keydown', handleKey)
  }, [])
}

/** What is known of the page's file. */
function PageTags({ page }: { readonly page: ImagePage }) {
  const { t } = useTranslation('editor')
  const name = getPageFileName(page)
  return (
    <div className={styles.tags}>
      {isExternal(page) ? (
        <Tag color="gold" style={{ color: 'var(--qz-amber-text)' }}>
          {t('image.external')}
        </Tag>
      ) : (
        <Tag color="blue" style={{ color: 'var(--qz-blue-text)' }}>
          {t('image.internal')}
        </Tag>
      )}
      <Tag className={styles.fileName} title={name}>
        {name}
      </Tag>
      {page.width && page.height ? <Tag>{`${page.width} × ${page.height}`}</Tag> : null}
      {page.resourceId && (
        <Tag color="green" style={{ color: 'var(--qz-green-text)' }}>
          {t('image.imported')}
        </Tag>
      )}
    </div>
  )
}

function ThumbMarks({ page, isUnreadable }: { readonly page: ImagePage; readonly isUnreadable: boolean }) {
  const { t } = useTranslation('editor')
  return (
    <>
      <span className={styles.mark}>
        {t(isExternal(page) ? 'image.thumbExternal' : 'image.thumbInternal')}
      </span>
      {isUnreadable ? (
        <span className={`${styles.mark} ${styles.fault}`}>{t('stylePanel.cannotShow')}</span>
      ) : (
        page.width && page.height && <span className={styles.mark}>{`${page.width}×${page.height}`}</span>
      )}
    </>
  )
}
