import { useCallback, useEffect, useRef, useState } from 'react'
import type { BibleBook, BibleVersion, ScriptureVerse } from '../../bridge/records'
import { useSettingsStore } from '../settings/store/settings'
import { bibleAPI } from '../system/bible'
import { resourcesAPI } from '../system/resources'
import { chooseVersion, getDefaultVersion } from './own-version'
import { LAST_VERSE } from './reference'

interface LoadedChapter {
  readonly version: string
  readonly book: string
  readonly chapter: number
  readonly verses: readonly ScriptureVerse[]
  readonly hasFailed?: boolean
}

const NO_CHAPTER: LoadedChapter = { version: '', book: '', chapter: 0, verses: [] }

/** What is asked for at the opening of a screen may fail: the screen then stays as it is. */
const orNull = <T>(answer: Promise<T>): Promise<T | null> => answer.catch(() => null)

/** One version at a time, with its books and the chapter being read. Each screen that uses it has a copy. */
export function useBible() {
  const [versions, setVersions] = useState<readonly BibleVersion[]>([])
  const [books, setBooks] = useState<readonly BibleBook[]>([])
  /** the version that was last asked for its books and has answered */
  const [answeredVersion, setAnsweredVersion] = useState<string | null>(null)
  /** of what this screen shows; empty for the one that was chosen last on this computer */
  const [ownVersion, setSelectedVersion] = useState('')
  const chosenVersion = useSettingsStore(({ preferences }) => preferences.bibleVersion)
  const selectedVersion = ownVersion || getDefaultVersion(versions, chosenVersion)
  const [selectedBook, setSelectedBook] = useState('')
  const [selectedChapter, setSelectedChapter] = useState(1)
  const [loadedChapter, setLoadedChapter] = useState(NO_CHAPTER)
  const [runningReads, setRunningReads] = useState(0)
  const [chapterLoading, setChapterLoading] = useState(false)
  const [downloadingVersion, setDownloadingVersion] = useState<string | null>(null)
  /** the version that couldn't be fetched */
  const [missedVersion, setMissedVersion] = useState<string | null>(null)

  const newestVersion = useRef(selectedVersion)
  newestVersion.current = selectedVersion
  const newestRead = useRef(0)

  useEffect(() => {
    const loadVersions = async () => {
      const loaded = await orNull(bibleAPI.getVersions())
      // Nobody waits for the books of no version.
      if (!loaded) return setAnsweredVersion((answered) => answered ?? '')
      setVersions(loaded)
    }
    void loadVersions()
    return resourcesAPI.onSyncCatalogUpdated(loadVersions)
  }, [])

  const download = useCallback(async (version: string) => {
    setMissedVersion(null)
    setDownloadingVersion(version)
    if (await orNull(bibleAPI.download(version))) return
    setDownloadingVersion((current) => (current === version ? null : current))
    setMissedVersion(version)
  }, [])

  useEffect(() => {
    if (!selectedVersion) return
    let isSelected = true
    const loadBooks = async () => {
      const loaded = await orNull(bibleAPI.getBooks(selectedVersion))
      if (!isSelected) return
      setAnsweredVersion(selectedVersion)
      if (!loaded) return
      setBooks(loaded)
      if (loaded.length > 0) return setSelectedBook((current) => current || loaded[0].BookName)
      // Nothing to read means that the version isn't on this computer yet.
      void download(selectedVersion)
    }
    void loadBooks()
    return () => {
      isSelected = false
    }
  }, [selectedVersion, download])

  useEffect(() => {
    if (!downloadingVersion) return
    const takeDownloaded = async () => {
      const listed = await orNull(bibleAPI.getVersions())
      if (listed) setVersions(listed)
      if (newestVersion.current !== downloadingVersion) return
      const loaded = await orNull(bibleAPI.getBooks(downloadingVersion))
      if (!loaded || newestVersion.current !== downloadingVersion) return
      setBooks(loaded)
      if (loaded.length > 0) setSelectedBook(loaded[0].BookName)
    }
    return resourcesAPI.onSyncDownloadProgress(({ taskId, status }) => {
      if (taskId !== `bible-${downloadingVersion}`) return
      if (status === 'done' || status === 'error' || status === 'cancelled') setDownloadingVersion(null)
      if (status === 'done') void takeDownloaded()
      if (status === 'error' || status === 'cancelled') setMissedVersion(downloadingVersion)
    })
  }, [downloadingVersion])

  const readChosen = async (read: () => Promise<readonly ScriptureVerse[]>) => {
    if (!selectedVersion || !selectedBook) return []
    setRunningReads((count) => count + 1)
    try {
      return await read()
    } finally {
      setRunningReads((count) => count - 1)
    }
  }
  const fetchVerses = (verseStart: number, verseEnd: number) =>
    readChosen(() =>
      bibleAPI.getVerses({
        version: selectedVersion,
        book: selectedBook,
        chapter: selectedChapter,
        verseStart,
        verseEnd,
      }),
    )
  const fetchVersesByList = async (verses: readonly number[]) =>
    verses.length === 0
      ? []
      : readChosen(() => bibleAPI.getVersesByList(selectedVersion, selectedBook, selectedChapter, verses))

  const fetchChapterVerses = useCallback(
    async (chapter = selectedChapter): Promise<readonly ScriptureVerse[]> => {
      if (!selectedVersion || !selectedBook) return []
      const place = { version: selectedVersion, book: selectedBook, chapter }
      const read = ++newestRead.current
      // A slow answer mustn't cover the chapter that was asked for after it.
      const isNewest = () => read === newestRead.current
      setChapterLoading(true)
      try {
        const verses = await bibleAPI.getVerses({ ...place, verseStart: 1, verseEnd: LAST_VERSE })
        if (isNewest()) setLoadedChapter({ ...place, verses })
        return verses
      } catch (error) {
        // A chapter that can't be read shows as one without verses.
        if (isNewest()) setLoadedChapter({ ...place, verses: [], hasFailed: true })
        throw error
      } finally {
        if (isNewest()) setChapterLoading(false)
      }
    },
    [selectedVersion, selectedBook, selectedChapter],
  )

  const book = books.find(({ BookName }) => BookName === selectedBook)
  return {
    versions,
    books,
    /** true while the books held are still those of another version */
    booksLoading: answeredVersion !== selectedVersion,
    loading: runningReads > 0,
    selectedVersion,
    selectedVersionName: versions.find(({ id }) => id === selectedVersion)?.name ?? selectedVersion,
    selectedBook,
    selectedBookAbbName: book?.BookAbbName ?? selectedBook.slice(0, 1),
    selectedChapter,
    chapterVerses: loadedChapter.verses,
    chapterLoading,
    /** false while the verses held are still those of another version, book or chapter */
    chapterFailed: loadedChapter.hasFailed === true,
    isChapterLoaded:
      loadedChapter.version === selectedVersion &&
      loadedChapter.book === selectedBook &&
      loadedChapter.chapter === selectedChapter,
    downloadingVersion,
    /** true when the chosen version is neither here nor could be fetched */
    isVersionMissing: missedVersion !== null && missedVersion === selectedVersion,
    fetchVersionAgain: () => void download(selectedVersion),
    /** for this screen alone; empty to follow the choice again */
    setSelectedVersion,
    /** for every screen, and for the next start */
    chooseVersion: (version: string) => {
      chooseVersion(version)
      setSelectedVersion('')
    },
    setSelectedBook,
    setSelectedChapter,
    getChapterCount: () => book?.ChapterCount || 1,
    fetchVerses,
    fetchChapterVerses,
    fetchVersesByList,
  }
}

export type Bible = ReturnType<typeof useBible>
