import { useCallback, useEffect, useRef, useState } from 'react'
import type { BibleSearchHit } from '../../bridge/records'
import { bibleAPI } from '../system/bible'

interface SearchOptions {
  readonly pageSize: number
  /** how long typing has to pause, in ms */
  readonly delay: number
}

const PICKER_SEARCH: SearchOptions = { pageSize: 100, delay: 300 }

interface Found {
  readonly hits: readonly BibleSearchHit[]
  readonly total: number
  /** the last page was full, so there may be another */
  readonly hasMore: boolean
}

const NOTHING: Found = { hits: [], total: 0, hasMore: false }
const NONE: ReadonlySet<number> = new Set()

/** Searches a version while the operator types, page by page. */
export function useVerseSearch(version: string, { pageSize, delay } = PICKER_SEARCH) {
  const [keyword, setKeyword] = useState('')
  const [found, setFound] = useState(NOTHING)
  const [isLoading, setLoading] = useState(false)
  const [isLoadingMore, setLoadingMore] = useState(false)
  /** positions in the list of hits */
  const [selection, setSelection] = useState(NONE)
  const wanted = keyword.trim()
  /** Answers to an earlier question are dropped. */
  const question = useRef(0)

  useEffect(() => {
    const asked = ++question.current
    setLoadingMore(false)
    if (!wanted) {
      setFound(NOTHING)
      setSelection(NONE)
      setLoading(false)
      return
    }
    if (!version) return
    setLoading(true)
    const timer = setTimeout(async () => {
      let answer = NOTHING
      try {
        const { results, total } = await bibleAPI.search(version, wanted, pageSize, 0)
        answer = {
          hits: results,
          total: total || results.length,
          hasMore: results.length >= pageSize,
        }
      } catch (error) {
        console.error('搜索圣经失败:', error)
      }
      if (asked !== question.current) return
      setFound(answer)
      setSelection(NONE)
      setLoading(false)
    }, delay)
    return () => clearTimeout(timer)
  }, [wanted, version, pageSize, delay])

  const loadMore = async () => {
    if (!found.hasMore || isLoadingMore || isLoading) return
    const asked = question.current
    setLoadingMore(true)
    try {
      const { results } = await bibleAPI.search(version, wanted, pageSize, found.hits.length)
      if (asked !== question.current) return
      setFound({ ...found, hits: [...found.hits, ...results], hasMore: results.length >= pageSize })
    } catch (error) {
      console.error('加载更多搜索结果失败:', error)
    }
    if (asked === question.current) setLoadingMore(false)
  }

  const toggle = useCallback((position: number) => {
    setSelection((current) => {
      const next = new Set(current)
      if (!next.delete(position)) next.add(position)
      return next
    })
  }, [])

  return {
    keyword,
    setKeyword,
    isSearching: wanted !== '',
    wanted,
    ...found,
    isLoading,
    isLoadingMore,
    loadMore,
    selection,
    toggle,
    selectedHits: found.hits.filter((_hit, position) => selection.has(position)),
  }
}

export type VerseSearch = ReturnType<typeof useVerseSearch>
