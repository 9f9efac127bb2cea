/*
 * Leads from a book to a chapter to its verses, and makes a passage of the verses selected.
 * Choosing a book or a chapter opens the next tab, and the open verse tab has `bible` read the
 * chapter. Book, chapter and loaded verses live in `bible`; the tab, the selection and the typed
 * text live here. The passage is worked out at each render, so it follows both.
 */
import { useEffect, useState } from 'react'
import type { BiblePassage, BibleSearchHit } from '../../bridge/records'
import { verseNumbers, withNumbers } from '../program/verse-numbers'
import { findTypedBooks } from './book-pinyin'
import { createPassage } from './build-passage'
import { NOTHING_TYPED, pressChoiceKey, pressVerseKey } from './picker-keys'
import type { Bible } from './use-bible'

export type PickerTab = 'book' | 'chapter' | 'verse'

const NO_VERSES: ReadonlySet<number> = new Set()

/** Book, chapter and verses in turn, each by mouse or by typing. `onConfirm` takes what the keys alone have chosen. */
export function usePassageChoice(bible: Bible, onConfirm: (passage: BiblePassage) => void) {
  const { books, selectedBook, selectedChapter, chapterVerses, fetchChapterVerses } = bible
  const [tab, setTab] = useState<PickerTab>('book')
  const [verseSelection, setVerseSelection] = useState(NO_VERSES)
  const [bookTyping, setBookTyping] = useState(NOTHING_TYPED)
  const [chapterTyping, setChapterTyping] = useState(NOTHING_TYPED)
  const [typedVerses, setTypedVerses] = useState('')

  useEffect(() => {
    // The function changes with the version, book or chapter, so an open verse tab reads again by
    // itself. A failure is dropped here because `bible` already records it as a chapter without
    // verses.
    if (tab === 'verse') fetchChapterVerses().catch(() => {})
  }, [tab, fetchChapterVerses])

  // Right after a change of chapter `bible` still holds the old verses. Using them would put their
  // text under the new chapter's name.
  const verses = bible.isChapterLoaded ? chapterVerses : []
  const selectedVerses = verses.filter(({ Verse }) => verseSelection.has(Verse))
  const passage =
    selectedVerses.length > 0
      ? createPassage(
          { bookName: selectedBook, bookAbbName: bible.selectedBookAbbName, chapter: selectedChapter },
          selectedVerses,
          { id: bible.selectedVersion, name: bible.selectedVersionName },
        )
      : null

  const findBooks = (typed: string) => findTypedBooks(books, typed)
  const chapters = Array.from({ length: bible.getChapterCount() }, (_, index) => index + 1)
  // With 50 chapters, "1" finds 1 and 10 to 19. Empty text has to be caught first, since every
  // number starts with it.
  const findChapters = (typed: string) =>
    typed ? chapters.filter((chapter) => String(chapter).startsWith(typed)) : []

  const forgetTyping = () => {
    setBookTyping(NOTHING_TYPED)
    setChapterTyping(NOTHING_TYPED)
    setTypedVerses('')
  }
  const chooseBook = (bookName: string) => {
    bible.setSelectedBook(bookName)
    // The new book may have fewer chapters than the number selected before.
    bible.setSelectedChapter(1)
    setVerseSelection(NO_VERSES)
    forgetTyping()
    setTab('chapter')
  }
  const chooseChapter = (chapter: number) => {
    bible.setSelectedChapter(chapter)
    // The selection holds bare verse numbers, which would otherwise mark the same verses in the
    // new chapter.
    setVerseSelection(NO_VERSES)
    forgetTyping()
    setTab('verse')
  }

  const pressBookKey = ({ key }: KeyboardEvent) => {
    const press = pressChoiceKey(key, bookTyping, { accepts: /^[a-z]$/i, longest: 10, find: findBooks })
    if (press) setBookTyping(press.typing)
    if (press?.chosen) chooseBook(press.chosen.BookName)
    return press !== null
  }
  const pressChapterKey = ({ key }: KeyboardEvent) => {
    const press = pressChoiceKey(key, chapterTyping, {
      accepts: /^\d$/,
      longest: 3,
      find: findChapters,
      // "05" is the beginning of no chapter, yet Enter takes chapters[4], which is 5. "0" leads to
      // index -1 and so to nothing.
      readExactly: (typed) => chapters[Number(typed) - 1],
    })
    if (press) setChapterTyping(press.typing)
    if (press?.chosen) chooseChapter(press.chosen)
    return press !== null
  }
  const pressKeyForVerses = ({ key, ctrlKey, metaKey }: KeyboardEvent) => {
    // This has to come before pressVerseKey, which doesn't see the modifiers and would take the
    // key as a plain Enter.
    if (key === 'Enter' && (ctrlKey || metaKey)) {
      if (passage) onConfirm(passage)
      return passage !== null
    }
    const press = pressVerseKey(key, typedVerses, verseNumbers(verses))
    if (press) setTypedVerses(press.typed)
    if (press?.chosen) {
      // Enter replaces the earlier selection instead of adding to it, and the passage still waits
      // to be confirmed.
      setVerseSelection(new Set(withNumbers(verses, press.chosen).map(({ Verse }) => Verse)))
    }
    return press !== null
  }

  return {
    tab,
    setTab,
    book: { typing: bookTyping, found: findBooks(bookTyping.typed), choose: chooseBook },
    chapter: {
      all: chapters,
      typing: chapterTyping,
      found: findChapters(chapterTyping.typed),
      choose: chooseChapter,
    },
    verse: { all: verses, typed: typedVerses, selection: verseSelection, select: setVerseSelection },
    /** the chosen verses; null while there are none */
    passage,
    /** What the keys choose from is still being read. */
    isWaiting: (tab === 'verse' && !bible.isChapterLoaded) || (tab === 'book' && bible.booksLoading),

    /** Answers whether the key meant something to the open tab. */
    pressKey: (event: KeyboardEvent) =>
      ({ book: pressBookKey, chapter: pressChapterKey, verse: pressKeyForVerses })[tab](event),
    /** Answers whether there was anything. */
    clearTyped(): boolean {
      // Only the open tab's text is cleared; false tells the caller that the key or click is still
      // free for something else.
      if (tab === 'book' && bookTyping.typed) setBookTyping(NOTHING_TYPED)
      else if (tab === 'chapter' && chapterTyping.typed) setChapterTyping(NOTHING_TYPED)
      else if (tab === 'verse' && typedVerses) setTypedVerses('')
      else return false
      return true
    },
    goTo({ bookName, chapter, verse }: BibleSearchHit) {
      bible.setSelectedBook(bookName)
      bible.setSelectedChapter(chapter)
      // The verse is selected before its chapter is loaded, so the passage stays null until the
      // verses arrive.
      setVerseSelection(new Set([verse]))
      setTab('verse')
    },
    /** For the next passage. */
    beginAnew() {
      // The book and chapter in `bible` stay as they are, and typed text is cleared only by
      // forgetTyping.
      setVerseSelection(NO_VERSES)
      setTab('book')
    },
    forgetTyping,
  }
}
