/*
 * Searches the verses and lists the hits with the searched words marked. useVerseSearch owns the
 * keyword, the hits and the loading states; typing goes into it through setKeyword, and scrolling
 * near the end asks it for the next page. The words to mark are cut from the same keyword by
 * extractSearchTerms. A hit's button hands reference and text to onInsertVerse, while Escape or
 * the cancel button calls onCancel.
 */
import { PlusOutlined, SearchOutlined } from '@ant-design/icons'
import { Button, Empty, Input, Spin } from 'antd'
import { memo, type UIEvent, useLayoutEffect, useMemo, useRef } from 'react'
import type { BibleBook, BibleSearchHit } from '../../../bridge/records'
import { placeOfHit } from '../../scripture/build-passage'
import { usePreparedSearch, useVerseSearch } from '../../scripture/use-verse-search'
import styles from './SearchView.module.css'
import { extractSearchTerms, splitAtTerms } from './search-terms'

/**
 * Stands outside the component, so useVerseSearch gets the same object at each render.
 */
const SEARCH = { pageSize: 50, delay: 400 }
/** This close to its end the list gets its next page. */
const NEAR_END = 100

interface SearchViewProps {
  readonly version: string
  readonly books: readonly BibleBook[]
  onInsertVerse(reference: string, verseText: string): void
  onCancel(): void
}

/** Finds verses by their words. */
export function SearchView({ version, books, onInsertVerse, onCancel }: SearchViewProps) {
  const search = useVerseSearch(version, books, SEARCH)
  usePreparedSearch(version)
  const { keyword, hits, total, isLoading, isLoadingMore } = search
  // Memoised because Hit compares terms by identity: a new array at each render would redraw every
  // row. The terms follow the keyword at once, so hits still shown from the last search are
  // already marked with the new words.
  const terms = useMemo(() => extractSearchTerms(keyword), [keyword])
  // Decides both whether scrolling loads more and whether the count mentions how many are loaded.
  const hasMore = hits.length < total
  const list = useRef<HTMLOListElement>(null)
  // Stands for the whole search: as long as the first hit is the same object, a page added at the
  // end leaves the scroll position alone.
  const [firstHit] = hits
  // biome-ignore lint/correctness/useExhaustiveDependencies: the hits of another search begin at their top
  useLayoutEffect(() => {
    if (list.current) list.current.scrollTop = 0
  }, [firstHit])

  const loadNearEnd = ({ currentTarget: list }: UIEvent) => {
    // What is still hidden below, in pixels. With a height of 2000, scrolled to 1350 in a window
    // of 600, 50 remain, which is under NEAR_END, and the next page is asked for.
    const rest = list.scrollHeight - list.scrollTop - list.clientHeight
    if (hasMore && rest < NEAR_END) void search.loadMore()
  }
  return (
    <>
      <div className={styles.field}>
        <Input
          autoFocus
          allowClear
          prefix={<SearchOutlined aria-hidden />}
          placeholder="搜索经文关键词... (支持 AND / OR)"
          value={keyword}
          onChange={({ target }) => search.setKeyword(target.value)}
          onKeyDown={(event) => {
            // While an input method is composing, Escape belongs to it and drops the unfinished
            // characters; it must not close the search.
            if (event.key !== 'Escape' || event.nativeEvent.isComposing) return
            // Keeps handlers further up from acting on the same key press.
            event.stopPropagation()
            onCancel()
          }}
        />
        <Button type="text" size="small" onClick={onCancel}>
          取消
        </Button>
      </div>
      {isLoading && hits.length === 0 && <Spin size="small" className={styles.waiting} />}
      {/* While another word is typed the last hits stay: a list that goes and comes with each letter tires the eyes. */}
      {hits.length > 0 && (
        <>
          <p className={styles.count}>
            {`找到 ${total} 条结果`}
            {hasMore && <small>{`（已加载 ${hits.length} 条）`}</small>}
          </p>
          <ol ref={list} className={styles.hits} onScroll={loadNearEnd}>
            {hits.map((hit, index) => (
              <Hit key={index} hit={hit} terms={terms} onInsert={onInsertVerse} />
            ))}
            {isLoadingMore && <Spin size="small" className={styles.waiting} />}
          </ol>
        </>
      )}
      {!isLoading && hits.length === 0 && keyword && (
        <Empty
          className={styles.waiting}
          image={Empty.PRESENTED_IMAGE_SIMPLE}
          description="未找到匹配的经文"
        />
      )}
    </>
  )
}

interface HitProps {
  readonly hit: BibleSearchHit
  readonly terms: readonly string[]
  onInsert(reference: string, verseText: string): void
}

/**
 * Rows already drawn are skipped when a page is added or a loading state changes, which matters as
 * the list grows by 50.
 */
const Hit = memo(
  function Hit({ hit, terms, onInsert }: HitProps) {
    const { bookName, bookAbbName, scripture } = hit
    // Shown after the short name of the book, but inserted after its full name.
    const place = placeOfHit(hit)
    return (
      <li>
        <b>{`${bookAbbName} ${place}`}</b>
        <p>
          {splitAtTerms(scripture, terms).map((piece, index) =>
            index % 2 === 1 ? <mark key={index}>{piece}</mark> : piece,
          )}
        </p>
        <Button
          size="small"
          icon={<PlusOutlined aria-hidden />}
          title="插入到讲章"
          aria-label="插入到讲章"
          onClick={() => onInsert(`${bookName} ${place}`, scripture)}
        />
      </li>
    )
  },
  // Inserting does the same whenever the hit was drawn.
  (before, after) => before.hit === after.hit && before.terms === after.terms,
)
