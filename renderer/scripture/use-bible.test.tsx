// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, expect, test, vi } from 'vitest'
import type { DownloadProgress, ScriptureVerse } from '../../bridge/records'
import { useSettingsStore } from '../settings/store/settings'
import { type Bible, useBible } from './use-bible'

// React expects this flag where updates are wrapped in act, and logs warnings without it.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

const version = (id: string, downloaded = true) => ({ id, name: `Name of ${id}`, language: 'zh', downloaded })
const book = (BookName: string) => ({
  BookNumber: 1,
  BookName,
  BookAbbName: BookName.slice(0, 2),
  ChapterCount: 50,
})

let root: Root
let bible: Bible
let onProgress: (progress: Partial<DownloadProgress>) => void
let onCatalogUpdated: () => void

/**
 * Each render puts the newest result of the hook into `bible`. Tests must therefore read `bible`
 * again after every act, since a function taken from it earlier still belongs to the older render.
 */
function Reader() {
  bible = useBible()
  return null
}

/** Shows the hook's state with these books on the computer; more can be put there later. */
async function open(ids: string[], library: Record<string, string[]>) {
  // An id counts as downloaded as soon as the library has a key for it, even with an empty list of
  // books. The library is looked at on each call, so a test can add or delete a version while the
  // hook is mounted.
  const church = {
    getBibleVersions: vi.fn(async () => ids.map((id) => version(id, id in library))),
    getBibleBooks: vi.fn(async (id: string) => (library[id] ?? []).map(book)),
    getBibleVerses: vi.fn(async (): Promise<ScriptureVerse[]> => []),
    downloadBible: vi.fn(async (id: string): Promise<string | null> => `bible-${id}`),
    onSyncDownloadProgress: (listener: typeof onProgress) => {
      // Only the newest listener is held. The hook subscribes anew for each download, so progress
      // has to be sent after the act that started it.
      onProgress = listener
      return () => {}
    },
    onSyncCatalogUpdated: (listener: () => void) => {
      onCatalogUpdated = listener
      return () => {}
    },
  }
  vi.stubGlobal('church', church)
  root = createRoot(document.createElement('div'))
  // The async act lets the list of versions and then the books arrive before a test looks at the
  // state.
  await act(async () => root.render(<Reader />))
  return church
}

afterEach(async () => {
  await act(async () => root.unmount())
  // The settings store outlives a test, so a version chosen in one would otherwise decide what the
  // next one opens with.
  useSettingsStore.getState().updatePreferences({ bibleVersion: undefined })
})

test('the Union Version is chosen first, and a choice outlives a new list', async () => {
  await open(['CUVS', 'CUVSO'], { CUVS: ['创世记'], CUVSO: ['创世记'] })
  expect(bible).toMatchObject({
    selectedVersion: 'CUVSO',
    selectedVersionName: 'Name of CUVSO',
    selectedBook: '创世记',
  })
  await act(async () => bible.setSelectedVersion('CUVS'))
  // The new list doesn't undo the choice, because a screen's own version comes before the default
  // worked out from the list.
  await act(async () => onCatalogUpdated())
  expect(bible.selectedVersion).toBe('CUVS')
  // An id that the list doesn't have is shown as its own name.
  await act(async () => bible.setSelectedVersion('gone'))
  expect(bible.selectedVersionName).toBe('gone')
})

test('a choice lasts for every other screen, until its version is deleted', async () => {
  const library: Record<string, string[]> = { CUVSO: ['创世记'], KJV: ['Genesis'], NEW: [] }
  await open(['CUVSO', 'KJV', 'NEW'], library)
  await act(async () => bible.chooseVersion('KJV'))
  // What one screen shows for itself is no choice.
  await act(async () => bible.setSelectedVersion('CUVSO'))
  expect(bible.selectedVersion).toBe('CUVSO')
  // Unmounting loses the screen's own CUVSO, while KJV stays in the store and is what the next
  // screen opens with.
  await act(async () => root.unmount())
  await open(['CUVSO', 'KJV'], library)
  expect(bible.selectedVersion).toBe('KJV')

  // Still on its way to this computer when somebody looks elsewhere.
  delete library.NEW
  await act(async () => bible.chooseVersion('NEW'))
  await act(async () => root.unmount())
  await open(['CUVSO', 'KJV', 'NEW'], library)
  expect(bible.selectedVersion).toBe('NEW')

  await act(async () => bible.chooseVersion('KJV'))
  await act(async () => root.unmount())
  // The stored choice is still KJV, but the list no longer names it, so the default takes its
  // place.
  await open(['CUVSO'], library)
  expect(bible.selectedVersion).toBe('CUVSO')
})

test('a version that isn’t there is downloaded and then read', async () => {
  const library: Record<string, string[]> = { KJV: ['Genesis'] }
  const church = await open(['KJV', 'NEW'], library)
  // The empty list of books is what starts the download; the task id that the mock returns leaves
  // it marked as running.
  await act(async () => bible.setSelectedVersion('NEW'))
  expect(bible).toMatchObject({ downloadingVersion: 'NEW', books: [] })

  // The books must be there before "done" is sent, because that event makes the hook read them
  // again.
  library.NEW = ['Genèse']
  // Progress counts only when its task id is "bible-" and the version being downloaded, so the end
  // of another task changes nothing.
  await act(async () => onProgress({ taskId: 'bible-OTHER', status: 'done' }))
  expect(bible.downloadingVersion).toBe('NEW')
  await act(async () => onProgress({ taskId: 'bible-NEW', status: 'done' }))
  expect(bible).toMatchObject({ downloadingVersion: null, selectedBook: 'Genèse' })

  // Null instead of a task id means that no download has begun, so the mark is taken back without
  // waiting for progress.
  church.downloadBible.mockResolvedValue(null)
  await act(async () => bible.setSelectedVersion('UNLISTED'))
  expect(bible).toMatchObject({ downloadingVersion: null, books: [] })
})

test('a version that couldn’t be fetched says so until another try has brought it', async () => {
  const library: Record<string, string[]> = { KJV: ['Genesis'] }
  const church = await open(['KJV', 'NEW'], library)
  // Only the first try fails; the second gets a task id again and fails later, through its
  // progress event.
  church.downloadBible.mockResolvedValueOnce(null)
  await act(async () => bible.setSelectedVersion('NEW'))
  expect(bible.isVersionMissing).toBe(true)

  await act(async () => bible.fetchVersionAgain())
  expect(bible).toMatchObject({ isVersionMissing: false, downloadingVersion: 'NEW' })
  await act(async () => onProgress({ taskId: 'bible-NEW', status: 'error' }))
  expect(bible.isVersionMissing).toBe(true)
  // The missed version is still remembered, but the flag is true only while that version is the
  // selected one.
  await act(async () => bible.setSelectedVersion('KJV'))
  expect(bible.isVersionMissing).toBe(false)

  // Coming back finds no books once more, which starts a new download and clears the mark of the
  // failed one.
  await act(async () => bible.setSelectedVersion('NEW'))
  library.NEW = ['Genèse']
  await act(async () => onProgress({ taskId: 'bible-NEW', status: 'done' }))
  expect(bible).toMatchObject({ isVersionMissing: false, books: [{ BookName: 'Genèse' }] })
})

test('a slow chapter doesn’t cover the one asked for after it', async () => {
  const church = await open(['KJV'], { KJV: ['Genesis'] })
  // Holding the resolvers in the order of the requests lets the test answer the second read before
  // the first.
  const answers: ((verses: ScriptureVerse[]) => void)[] = []
  church.getBibleVerses.mockImplementation(() => new Promise((resolve) => answers.push(resolve)))
  const verse = (Chapter: number) => [{ Book: 1, Chapter, Verse: 1, Scripture: `${Chapter}` }]

  // The read isn't awaited, because it ends only when its resolver is called further down.
  await act(async () => void bible.fetchChapterVerses())
  await act(async () => bible.setSelectedChapter(2))
  await act(async () => void bible.fetchChapterVerses())
  await act(async () => answers[1](verse(2)))
  // This answer belongs to read 1 while the newest is read 2, so it changes neither the verses nor
  // the loading flag.
  await act(async () => answers[0](verse(1)))
  expect(bible).toMatchObject({ chapterVerses: verse(2), chapterLoading: false, isChapterLoaded: true })
  await act(async () => bible.setSelectedChapter(3))
  expect(bible.isChapterLoaded).toBe(false)
})
