import { useEffect, useRef, useState } from 'react'
import type { SongInfo, SongMode } from '../../../bridge/records'
import { songAPI } from '../../system/song'

export type SearchKind = 'keyword' | 'ai'

/** Long enough that a word is typed to its end, short enough that nobody waits for it. */
const DELAYS: Readonly<Record<SearchKind, number>> = { keyword: 300, ai: 600 }

interface SearchInput {
  readonly text: string
  readonly kind: SearchKind
  readonly authors: readonly string[]
  readonly mode: SongMode
  /** while there is nothing to search */
  readonly isBlocked: boolean
  /** true until the first songs are there */
  readonly isEmpty: boolean
}

interface Found {
  readonly results: readonly SongInfo[]
  readonly isSearching: boolean
  /** why nobody could be asked */
  readonly failure?: unknown
}

const NOTHING: Found = { results: [], isSearching: false }

/** Authors that are chosen without a word bring all their songs. */
async function listSongsOf(authors: readonly string[]): Promise<readonly SongInfo[]> {
  const lists = await Promise.all(authors.map((name) => songAPI.getByAuthor(name)))
  return lists.flat()
}

/** Searches anew a moment after each change. What an earlier search still brings is dropped. */
export function useSongSearch({ text, kind, authors, mode, isBlocked, isEmpty }: SearchInput) {
  const [found, setFound] = useState(NOTHING)
  const [attempt, setAttempt] = useState(0)
  const lastMode = useRef(mode)

  // biome-ignore lint/correctness/useExhaustiveDependencies: with the first songs the search is worth another try, and so it is when somebody asks for one
  useEffect(() => {
    const keyword = text.trim()
    if ((!keyword && authors.length === 0) || isBlocked) {
      if (!keyword) lastMode.current = mode
      setFound(NOTHING)
      return
    }
    // After a switch to the other catalogue nobody is typing, nor while authors are chosen.
    const delay = keyword && lastMode.current === mode ? DELAYS[kind] : 0
    lastMode.current = mode
    let isCurrent = true
    const chosen = authors.length > 0 ? authors : undefined
    const search = () => {
      if (!keyword) return listSongsOf(authors)
      return kind === 'ai'
        ? songAPI.hybridSearch(keyword, undefined, chosen)
        : songAPI.search(keyword, undefined, chosen)
    }
    setFound(({ results }) => ({ results, isSearching: true }))
    const timer = setTimeout(async () => {
      const outcome = await search().then(
        (results) => ({ results }),
        (failure: unknown) => ({ results: [], failure }),
      )
      if (isCurrent) setFound({ ...outcome, isSearching: false })
    }, delay)
    return () => {
      isCurrent = false
      clearTimeout(timer)
    }
  }, [text, kind, authors, mode, isBlocked, isEmpty, attempt])
  return { ...found, retry: () => setAttempt((count) => count + 1) }
}
