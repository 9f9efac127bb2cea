/*
 * Turns typed text into Bible verses for a picker. After a pause in typing, the text is first read
 * as references, and only if that yields nothing usable does it go to a word search that is
 * fetched in pages. Both kinds of answer take the same shape, so the list needn't know which it
 * shows. A counter shared by the effect and by loadMore tells whether an answer still belongs to
 * the present question. The selection holds positions, so a new answer clears it, while a further
 * page only appends and leaves it valid.
 */
import { useCallback, useEffect, useRef, useState } from 'react'
import type { BibleBook, BibleSearchHit, BibleVersion, ScriptureVerse } from '../../bridge/records'
import { bibleAPI } from '../system/bible'
import { splitVersion } from './named-version'
import { readVerses } from './read-passages'
import type { ParsedReference } from './reference'
import { readReference, splitWrittenReferences } from './written-references'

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
  /** the one that was named beside a reference, if it isn't the one that is searched */
  readonly version?: BibleVersion
}

const NOTHING: Found = { hits: [], total: 0, hasMore: false }
const NONE: ReadonlySet<number> = new Set()

/** What a typed reference names. Who writes "约 3:16" looks for the verse, not for these letters. */
async function readReferences(typed: string, own: string, ownBooks: readonly BibleBook[]) {
  // Only behind a place may the name of a version follow.
  const versions = /\d.*\p{L}/su.test(typed) ? await bibleAPI.getVersions() : []
  // Without a named version, the one being searched stands in for it, and its book list, already
  // at hand, is used without another request.
  const { place, version: named } = splitVersion(typed, versions, own)
  const version = named?.id ?? own
  const books = version === own ? ownBooks : await bibleAPI.getBooks(version)
  const pieces = splitWrittenReferences(place, books).map((piece) => readReference(piece, books))
  const references = pieces.filter((reference) => reference !== null)
  // All or nothing: if two pieces give only one reference, the whole text goes to the word search
  // instead of half of it being answered.
  if (references.length === 0 || references.length < pieces.length) return null
  const found = await Promise.all(
    references.map(async (reference) =>
      (await readVerses(reference, version)).map((verse) => toHit(verse, reference)),
    ),
  )
  return { hits: found.flat(), version: named }
}

const toHit = (verse: ScriptureVerse, { bookName, bookAbbName }: ParsedReference): BibleSearchHit => ({
  bookNumber: verse.Book,
  bookName,
  bookAbbName,
  chapter: verse.Chapter,
  verse: verse.Verse,
  ...(verse.LastVerse && { lastVerse: verse.LastVerse }),
  scripture: verse.Scripture,
})

/** Lets the first search of a version find everything ready. */
export function usePreparedSearch(version: string, isWanted = true): void {
  useEffect(() => {
    // The result is thrown away and a failure stays silent, since this only prepares; a real
    // search logs its own.
    if (version && isWanted) bibleAPI.search(version, '').catch(() => {})
  }, [version, isWanted])
}

/** Searches a version while the operator types, page by page. */
export function useVerseSearch(
  version: string,
  books: readonly BibleBook[],
  { pageSize, delay } = PICKER_SEARCH,
) {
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
    // Counted up even when the field was emptied, so that an answer still on its way no longer
    // matches.
    const asked = ++question.current
    // An outdated loadMore doesn't reset this flag itself, so it has to happen here.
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
      // Stays like this if the search throws, so a failure empties the list instead of leaving
      // hits of an earlier keyword.
      let answer = NOTHING
      try {
        const named = await readReferences(wanted, version, books)
        if (named) answer = { ...named, total: named.hits.length, hasMore: false }
        else {
          const { results, total } = await bibleAPI.search(version, wanted, pageSize, 0)
          // With pages of 100, 100 results promise another page and 37 end the list. If exactly
          // 100 exist, the next page comes back empty and ends it then.
          answer = {
            hits: results,
            total: total || results.length,
            hasMore: results.length >= pageSize,
          }
        }
      } catch (error) {
        console.error('搜索圣经失败:', error)
      }
      if (asked !== question.current) return
      setFound(answer)
      setSelection(NONE)
      setLoading(false)
    }, delay)
    // Stops only a search that is still waiting; one already sent is dropped by its number. The
    // books are compared by identity, so a caller that passes a new array on each render starts
    // the pause over each time.
    return () => clearTimeout(timer)
  }, [wanted, version, books, pageSize, delay])

  const loadMore = async () => {
    // During a new search the hits are still those of the old keyword while wanted is already the
    // new one, so a page fetched now would join two different lists.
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
    // After a failure the hits and hasMore are unchanged, so the same page can be asked for again.
    if (asked === question.current) setLoadingMore(false)
  }

  const toggle = useCallback((position: number) => {
    setSelection((current) => {
      const next = new Set(current)
      // delete tells whether the position was there, so one call both removes it and decides
      // whether to add it. The copy is needed for React to notice the change.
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
