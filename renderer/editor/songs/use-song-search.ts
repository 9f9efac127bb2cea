import { useEffect, useMemo, useRef, useState } from 'react'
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

interface Question {
  readonly keyword: string
  readonly kind: SearchKind
  readonly authors: readonly string[]
  readonly mode: SongMode
}

interface Answer {
  readonly results: readonly SongInfo[]
  /** why nobody could be asked */
  readonly failure?: unknown
}

const NOTHING: Answer = { results: [] }

/** Authors that are chosen without a word bring all their songs. */
async function listSongsOf(authors: readonly string[]): Promise<readonly SongInfo[]> {
  const lists = await Promise.all(authors.map((name) => songAPI.getByAuthor(name)))
  return lists.flat()
}

function search({ keyword, kind, authors }: Question): Promise<readonly SongInfo[]> {
  if (!keyword) return listSongsOf(authors)
  const chosen = authors.length > 0 ? authors : undefined
  return kind === 'ai'
    ? songAPI.hybridSearch(keyword, undefined, chosen)
    : songAPI.search(keyword, undefined, chosen)
}

/** Searches anew a moment after each change. What an earlier search still brings is dropped. */
export function useSongSearch({ text, kind, authors, mode, isBlocked, isEmpty }: SearchInput) {
  const [found, setFound] = useState<Answer & { readonly question: Question }>()
  const [attempt, setAttempt] = useState(0)
  const lastMode = useRef(mode)

  // biome-ignore lint/correctness/useExhaustiveDependencies: with the first songs the search is worth another try, and so it is when somebody asks for one
  const question = useMemo<Question>(
    () => ({ keyword: text.trim(), kind, authors, mode }),
    [text, kind, authors, mode, isBlocked, isEmpty, attempt],
  )
  const isAsked = !isBlocked && (question.keyword !== '' || authors.length > 0)

  useEffect(() => {
    const { keyword, kind, mode } = question
    if (!isAsked) {
      if (!keyword) lastMode.current = mode
      return
    }
    // After a switch to the other catalogue nobody is typing, nor while authors are chosen.
    const delay = keyword && lastMode.current === mode ? DELAYS[kind] : 0
    lastMode.current = mode
    let isCurrent = true
    const timer = setTimeout(async () => {
      const answer = await search(question).then(
        (results) => ({ results }),
        (failure: unknown) => ({ results: [], failure }),
      )
      if (isCurrent) setFound({ ...answer, question })
    }, delay)
    return () => {
      isCurrent = false
      clearTimeout(timer)
    }
  }, [question, isAsked])

  // Told by what was asked last: a state of its own would draw the dialog twice for each letter, and whoever types faster
  // than that loses some.
  const isSearching = isAsked && found?.question !== question
  const answer = isAsked && found && !isSearching ? found : NOTHING
  return { ...answer, isSearching, retry: () => setAttempt((count) => count + 1) }
}
