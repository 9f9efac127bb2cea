import {
  BookOutlined,
  CopyOutlined,
  NumberOutlined,
  SearchOutlined,
  UnorderedListOutlined,
} from '@ant-design/icons'
import { App, Button, Input, Modal, Tabs } from 'antd'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { BiblePassage, BibleSearchHit } from '../../bridge/records'
import { verseNumbers, withNumbers } from '../program/verse-numbers'
import { modKey } from '../system/modifier-key'
import { ESCAPE_PRIORITY, useEscapeHandler, useEscapeToClose } from '../ui/escape-chain'
import { BibleSearchPanel } from './BibleSearchPanel'
import styles from './BibleSelector.module.css'
import { BOOK_PINYIN } from './book-pinyin'
import { createPassage, groupHitsByChapter, hitsToText, passageToText } from './build-passage'
import { BookTab, ChapterTab } from './ChoiceTabs'
import { NOTHING_TYPED, pressChoiceKey, pressVerseKey } from './picker-keys'
import { useBible } from './use-bible'
import { usePickerKeys } from './use-picker-keys'
import { usePreparedSearch, useVerseSearch } from './use-verse-search'
import { VerseTab } from './VerseTab'
import { VersionNotice } from './VersionNotice'

interface BibleSelectorProps {
  readonly open: boolean
  readonly onClose: () => void
  readonly onSelect: (passages: readonly BiblePassage[]) => void
  /** used while the dialog is open */
  readonly defaultVersion?: string
}

type PickerTab = 'book' | 'chapter' | 'verse'

const NO_VERSES: ReadonlySet<number> = new Set()

/** Else the close button would have it, and an Enter that finds no book would close the dialog. */
const takeFocus = (element: HTMLElement | null) => element?.focus()

/** Finds passages: book, chapter and verses in turn, by mouse or by typing, or any verse by its words. */
export function BibleSelector({ open, onClose, onSelect, defaultVersion }: BibleSelectorProps) {
  const { t } = useTranslation('editor')
  const { message } = App.useApp()
  const bible = useBible()
  const { versions, books, selectedVersion, selectedBook, selectedChapter, chapterVerses } = bible
  const { setSelectedVersion, fetchChapterVerses } = bible
  const search = useVerseSearch(selectedVersion, books)
  usePreparedSearch(selectedVersion, open)

  const [tab, setTab] = useState<PickerTab>('book')
  const [verseSelection, setVerseSelection] = useState(NO_VERSES)
  const [bookTyping, setBookTyping] = useState(NOTHING_TYPED)
  const [chapterTyping, setChapterTyping] = useState(NOTHING_TYPED)
  const [typedVerses, setTypedVerses] = useState('')

  // A newly listed version brings its name along, so the choice is made again with each list.
  useEffect(() => {
    if (open && defaultVersion && versions) setSelectedVersion(defaultVersion)
  }, [open, defaultVersion, versions, setSelectedVersion])

  useEffect(() => {
    if (tab === 'verse') fetchChapterVerses().catch(() => {})
  }, [tab, fetchChapterVerses])

  const verses = bible.isChapterLoaded ? chapterVerses : []
  const selectedVerses = verses.filter(({ Verse }) => verseSelection.has(Verse))
  const passage =
    selectedVerses.length > 0
      ? createPassage(
          { bookName: selectedBook, bookAbbName: bible.selectedBookAbbName, chapter: selectedChapter },
          selectedVerses,
        )
      : null

  const findBooks = (typed: string) =>
    typed ? books.filter(({ BookNumber }) => BOOK_PINYIN[BookNumber]?.startsWith(typed)) : []
  const chapters = Array.from({ length: bible.getChapterCount() }, (_, index) => index + 1)
  const findChapters = (typed: string) =>
    typed ? chapters.filter((chapter) => String(chapter).startsWith(typed)) : []

  const forgetTyping = () => {
    setBookTyping(NOTHING_TYPED)
    setChapterTyping(NOTHING_TYPED)
    setTypedVerses('')
  }
  const chooseBook = (bookName: string) => {
    bible.setSelectedBook(bookName)
    bible.setSelectedChapter(1)
    setVerseSelection(NO_VERSES)
    forgetTyping()
    setTab('chapter')
  }
  const chooseChapter = (chapter: number) => {
    bible.setSelectedChapter(chapter)
    setVerseSelection(NO_VERSES)
    forgetTyping()
    setTab('verse')
  }
  const openHit = (hit: BibleSearchHit) => {
    bible.setSelectedBook(hit.bookName)
    bible.setSelectedChapter(hit.chapter)
    setVerseSelection(new Set([hit.verse]))
    search.setKeyword('')
    setTab('verse')
  }

  const close = () => {
    setVerseSelection(NO_VERSES)
    setTab('book')
    forgetTyping()
    search.setKeyword('')
    onClose()
  }
  const finish = (passages: readonly BiblePassage[]) => {
    onSelect(passages)
    close()
  }
  const addAndContinue = (added: BiblePassage) => {
    onSelect([added])
    setVerseSelection(NO_VERSES)
    setTab('book')
  }
  const copy = (text: string) =>
    navigator.clipboard.writeText(text).then(
      () => message.success(t('bibleSelector.copiedToClipboard')),
      () => {},
    )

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
      readExactly: (typed) => chapters[Number(typed) - 1],
    })
    if (press) setChapterTyping(press.typing)
    if (press?.chosen) chooseChapter(press.chosen)
    return press !== null
  }
  const pressKeyForVerses = ({ key, ctrlKey, metaKey }: KeyboardEvent) => {
    if (key === 'Enter' && (ctrlKey || metaKey)) {
      if (passage) finish([passage])
      return passage !== null
    }
    const press = pressVerseKey(key, typedVerses, verseNumbers(verses))
    if (press) setTypedVerses(press.typed)
    if (press?.chosen) {
      setVerseSelection(new Set(withNumbers(verses, press.chosen).map(({ Verse }) => Verse)))
    }
    return press !== null
  }
  usePickerKeys({
    isOpen: open,
    isWaiting: (tab === 'verse' && !bible.isChapterLoaded) || (tab === 'book' && bible.booksLoading),
    handle(event) {
      // The tabs lie hidden under the search results: nothing is typed into them.
      if (search.isSearching) return false
      return { book: pressBookKey, chapter: pressChapterKey, verse: pressKeyForVerses }[tab](event)
    },
  })

  const clearTyped = (): boolean => {
    if (search.keyword) search.setKeyword('')
    else if (tab === 'book' && bookTyping.typed) setBookTyping(NOTHING_TYPED)
    else if (tab === 'chapter' && chapterTyping.typed) setChapterTyping(NOTHING_TYPED)
    else if (tab === 'verse' && typedVerses) setTypedVerses('')
    else return false
    return true
  }
  useEscapeHandler('bible-selector-input', () => open && clearTyped(), ESCAPE_PRIORITY.INPUT_BUFFER)
  useEscapeToClose(open, close, ESCAPE_PRIORITY.MODAL)

  const { selectedHits } = search
  const footer = (
    <div className={styles.footer}>
      <Button onClick={close}>{t('bibleSelector.cancel')}</Button>
      {search.isSearching && selectedHits.length > 0 && (
        <>
          <Button icon={<CopyOutlined aria-hidden />} onClick={() => copy(hitsToText(selectedHits))}>
            {t('bibleSelector.copySelected')}
          </Button>
          <Button type="primary" onClick={() => finish(groupHitsByChapter(selectedHits))}>
            {t('bibleSelector.addSelected', { count: selectedHits.length })}
          </Button>
        </>
      )}
      {!search.isSearching && tab === 'verse' && passage && (
        <>
          <Button icon={<CopyOutlined aria-hidden />} onClick={() => copy(passageToText(passage))}>
            {t('bibleSelector.copySelected')}
          </Button>
          <Button onClick={() => addAndContinue(passage)}>{t('bibleSelector.addAndContinue')}</Button>
          <Button type="primary" onClick={() => finish([passage])}>
            {t('bibleSelector.confirmSelect', { modKey })}
          </Button>
        </>
      )}
    </div>
  )

  const place = t('bibleSelector.chapterReference', { book: selectedBook, chapter: selectedChapter })
  const version = bible.selectedVersionName || t('bibleSelector.loadingVersion')
  return (
    <Modal
      open={open}
      width="max(800px, 56rem)"
      centered
      title={t('bibleSelector.title', { version })}
      footer={footer}
      onCancel={close}
      destroyOnHidden
    >
      <div ref={takeFocus} tabIndex={-1} className={styles.body}>
        <Input
          allowClear
          prefix={<SearchOutlined />}
          aria-label={t('bibleSelector.searchPlaceholder')}
          placeholder={t('bibleSelector.searchPlaceholder')}
          value={search.keyword}
          onChange={(event) => search.setKeyword(event.target.value)}
        />
        <VersionNotice bible={bible} />
        {search.isSearching ? (
          <BibleSearchPanel search={search} onOpen={openHit} />
        ) : (
          <Tabs
            className={styles.tabs}
            activeKey={tab}
            onChange={(key) => setTab(key as PickerTab)}
            destroyOnHidden
            items={[
              {
                key: 'book',
                label: t('bibleSelector.bookTab'),
                icon: <BookOutlined aria-hidden />,
                children: (
                  <BookTab
                    books={books}
                    isLoading={bible.booksLoading || bible.downloadingVersion !== null}
                    selectedBook={selectedBook}
                    typing={bookTyping}
                    found={findBooks(bookTyping.typed)}
                    onChoose={chooseBook}
                  />
                ),
              },
              {
                key: 'chapter',
                label: t('bibleSelector.chapterTab'),
                icon: <NumberOutlined aria-hidden />,
                disabled: !selectedBook,
                children: (
                  <ChapterTab
                    bookName={selectedBook}
                    chapters={chapters}
                    selectedChapter={selectedChapter}
                    typing={chapterTyping}
                    found={findChapters(chapterTyping.typed)}
                    onChoose={chooseChapter}
                    onBack={() => setTab('book')}
                  />
                ),
              },
              {
                key: 'verse',
                label: t('bibleSelector.verseTab'),
                icon: <UnorderedListOutlined aria-hidden />,
                disabled: !selectedBook || !selectedChapter,
                children: (
                  <VerseTab
                    place={place}
                    verses={verses}
                    isLoading={bible.chapterLoading}
                    emptyText={
                      bible.isChapterLoaded && !bible.chapterFailed
                        ? t('bible.notInVersion', { version: bible.selectedVersionName, reference: place })
                        : undefined
                    }
                    selection={verseSelection}
                    typed={typedVerses}
                    onSelect={setVerseSelection}
                    onBack={() => setTab('chapter')}
                  />
                ),
              },
            ]}
          />
        )}
      </div>
    </Modal>
  )
}
