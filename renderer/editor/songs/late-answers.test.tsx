// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, expect, test, vi } from 'vitest'
import type { SongDetail, SongInfo } from '../../../bridge/records'
import { type SongPreview, useSongPreview } from './use-song-preview'
import { useSongSearch } from './use-song-search'

// Tells React that act is supported here; without the flag it logs warnings about it.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
const root: Root = createRoot(document.createElement('div'))
afterEach(() => {
  vi.useRealTimers()
})

/** Questions that are answered when the test says so, in any order. */
function heldAnswers<Answer>() {
  // Keeps the resolve function of each open question, so that a test can settle them in any order.
  // Asking the same question twice would replace the first function.
  const held = new Map<unknown, (answer: Answer) => void>()
  return {
    ask: vi.fn((question: unknown) => new Promise<Answer>((resolve) => held.set(question, resolve))),
    // Resolves inside act, so that the state updates that follow are applied before the test goes
    // on. The question must have been asked already, or there is nothing to call.
    answer: (question: unknown, answer: Answer) => act(async () => held.get(question)!(answer)),
  }
}

let preview: SongPreview
/**
 * Draws nothing; it brings the hook's latest return value out to the test with each render.
 */
function Pane() {
  preview = useSongPreview(false)
  return null
}

let found: ReturnType<typeof useSongSearch>
function List({ text, authors }: { readonly text: string; readonly authors: readonly string[] }) {
  found = useSongSearch({ text, authors, kind: 'keyword', mode: 'offline', isBlocked: false, isEmpty: false })
  return null
}

/**
 * One array for all renders, so that an unchanged filter doesn't look like a new one.
 */
const NOBODY: readonly string[] = []

const song = (id: number, title: string) => ({ id, title, artistName: null }) satisfies SongInfo

test('the song of the last click stays, however late the first one comes', async () => {
  const details = heldAnswers<SongDetail>()
  vi.stubGlobal('church', { getSongDetail: details.ask })
  await act(async () => root.render(<Pane />))
  await act(async () => void preview.show(song(1, '先点的')))
  await act(async () => void preview.show(song(2, '后点的')))
  // The reverse of the clicks: 2 is answered first, and the late answer for 1 must change neither
  // the song nor the loading flag.
  await details.answer(2, song(2, '后点的') as SongDetail)
  await details.answer(1, song(1, '先点的') as SongDetail)
  expect(preview).toMatchObject({ song: { title: '后点的' }, isLoading: false })
})

test('the songs of the last search stay, however late the first ones come', async () => {
  vi.useFakeTimers()
  const searches = heldAnswers<readonly SongInfo[]>()
  const ofAuthor = vi.fn(async () => [song(3, '作者的歌')])
  vi.stubGlobal('church', { searchSongs: searches.ask, getSongsByAuthor: ofAuthor })
  // Lets 300 ms of fake time pass after rendering, so that a search held back by a timer of up to
  // that length has been sent.
  const type = async (text: string, authors = NOBODY) => {
    await act(async () => root.render(<List text={text} authors={authors} />))
    await act(() => vi.advanceTimersByTimeAsync(300))
  }
  await type('恩')
  await type('恩典')
  await searches.answer('恩典', [song(2, '奇异恩典')])
  await searches.answer('恩', [song(1, '主恩')])
  expect(found).toMatchObject({ results: [song(2, '奇异恩典')], isSearching: false })

  // Without a word, an author's songs are what is looked for.
  await type('', ['作者'])
  expect(found.results).toEqual([song(3, '作者的歌')])
  // With neither a word nor an author, the songs of the step before must be gone.
  await type('')
  expect(found.results).toEqual([])
})
