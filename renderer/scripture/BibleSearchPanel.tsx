/*
 * Draws the state of a verse search: a sign of waiting, a notice that nothing was found, or the
 * list of hits with its ticks. It keeps no state of its own; ticks, opened hits and requests for
 * more go out through the functions it is given. A row is known by its position in `hits`, which
 * is also what `selection` holds, so further pages may only be added at the end.
 */
import { Empty, Spin } from 'antd'
import { memo, type UIEvent } from 'react'
import { useTranslation } from 'react-i18next'
import type { BibleSearchHit } from '../../bridge/records'
import { sanitiseMarkup } from '../slides/sanitise'
import { Tick } from '../ui/Tick'
import styles from './BibleSelector.module.css'
import { placeOfHit } from './build-passage'
import { PanelHeader } from './ChoiceTabs'
import { highlightKeyword } from './highlight'
import type { VerseSearch } from './use-verse-search'

/** This close to its end the list gets its next page. */
const NEAR_END = 100

interface BibleSearchPanelProps {
  readonly search: VerseSearch
  /** Shows a hit in its chapter. */
  readonly onOpen: (hit: BibleSearchHit) => void
}

export function BibleSearchPanel({ search, onOpen }: BibleSearchPanelProps) {
  const { t } = useTranslation('editor')
  const { hits, total, hasMore, isLoading, isLoadingMore, loadMore, selection, toggle, wanted } = search

  // Told only while more hits are to come; after that the total says it all.
  const loaded = hasMore ? t('bibleSelector.loadedCount', { count: hits.length }) : ''

  // Has to come before the test for no hits: a search under way may have none yet and would be
  // reported as fruitless.
  if (isLoading) {
    return (
      <div className={styles.results}>
        <Spin className={styles.waiting} description={t('bibleSelector.searching')} />
      </div>
    )
  }
  if (hits.length === 0) {
    return (
      <div className={styles.results}>
        <Empty
          className={styles.nothing}
          image={Empty.PRESENTED_IMAGE_SIMPLE}
          description={t('bibleSelector.noSearchResults')}
        />
      </div>
    )
  }
  // What is left below the visible part: with a height of 2000, scrolled by 1350 and 550 in view,
  // 100 remain and the next page is fetched; at 1349 it is 101 and nothing happens. A list too
  // short to scroll has the button at its end instead.
  const loadNearEnd = ({ currentTarget: list }: UIEvent) => {
    if (list.scrollHeight - list.scrollTop - list.clientHeight <= NEAR_END) void loadMore()
  }
  return (
    <div className={styles.results}>
      <PanelHeader
        title={
          <>
            {t('bibleSelector.searchResultCount', { total, count: total })}
            {/* A full-width bracket brings its own space along. */}
            {loaded.startsWith('(') && ' '}
            <small>{loaded}</small>
          </>
        }
      >
        <span>{t('bibleSelector.selectedSearchCount', { count: selection.size })}</span>
      </PanelHeader>
      <div className={styles.list} onScroll={loadNearEnd}>
        {hits.map((hit, position) => (
          <HitRow
            key={position}
            hit={hit}
            position={position}
            keyword={wanted}
            isSelected={selection.has(position)}
            onToggle={toggle}
            onOpen={onOpen}
          />
        ))}
        {isLoadingMore ? (
          <Spin size="small" className={styles.more} description={t('bibleSelector.loadingMore')} />
        ) : (
          hasMore && (
            <button type="button" className={styles.more} onClick={loadMore}>
              {t('bibleSelector.clickToLoadMore')}
            </button>
          )
        )}
      </div>
    </div>
  )
}

interface HitRowProps {
  readonly hit: BibleSearchHit
  readonly position: number
  readonly keyword: string
  readonly isSelected: boolean
  readonly onToggle: (position: number) => void
  readonly onOpen: (hit: BibleSearchHit) => void
}

/**
 * Ticking one row draws that row again and not the whole list. The comparison leaves out
 * `onToggle`, so a row may go on using an old one: `toggle` must not depend on the render it came
 * from. `position` can be left out because it is the row's key.
 */
const HitRow = memo(
  function HitRow({ hit, position, keyword, isSelected, onToggle, onOpen }: HitRowProps) {
    const reference = `${hit.bookAbbName} ${placeOfHit(hit)}`
    // The keyword is highlighted first and the outcome sanitised last, so the filter sees
    // everything that is inserted as markup. `|| undefined` removes the attribute from unselected
    // rows, where false would be written out as "false".
    return (
      <div className={styles.row} data-selected={isSelected || undefined}>
        <Tick checked={isSelected} aria-label={reference} onChange={() => onToggle(position)} />
        <button type="button" className={styles.hit} onClick={() => onOpen(hit)}>
          <b>{reference}</b>
          <span
            dangerouslySetInnerHTML={{ __html: sanitiseMarkup(highlightKeyword(hit.scripture, keyword)) }}
          />
        </button>
      </div>
    )
  },
  // Opening a hit does the same whenever it was drawn.
  (before, after) =>
    before.hit === after.hit && before.keyword === after.keyword && before.isSelected === after.isSelected,
)
