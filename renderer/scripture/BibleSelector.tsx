/*
 * Shows the dialog in which passages are picked and hands them to the caller. `useBible` holds
 * version, book and chapter, `usePassageChoice` builds the choice in the tabs upon it, and
 * `useVerseSearch` finds verses by their words; while a search is on, its results take the place
 * of the tabs. Both ways end in `finish`, which delivers and closes. The state lives in this
 * component and outlasts the hidden dialog, so `close` has to reset it.
 */
import {
  BookOutlined,
  CopyOutlined,
  NumberOutlined,
  SearchOutlined,
  UnorderedListOutlined,
} from '@ant-design/icons'
import { App, Button, Input, Modal, Tabs } from 'antd'
import { useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import type { BiblePassage, BibleSearchHit } from '../../bridge/records'
import { modKey } from '../system/modifier-key'
import { ESCAPE_PRIORITY, useEscapeHandler, useEscapeToClose } from '../ui/escape-chain'
import { BibleSearchPanel } from './BibleSearchPanel'
import styles from './BibleSelector.module.css'
import { groupHitsByChapter, hitsToText, passageToText } from './build-passage'
import { BookTab, ChapterTab } from './ChoiceTabs'
import { useBible } from './use-bible'
import { type PickerTab, usePassageChoice } from './use-passage-choice'
import { usePickerKeys } from './use-picker-keys'
import { usePreparedSearch, useVerseSearch } from './use-verse-search'
import { VerseTab } from './VerseTab'
import { VersionNotice } from './VersionNotice'

interface BibleSelectorProps {
  readonly open: boolean
  readonly onClose: () => void
  /**
   * The tabs give one passage at a time, ticked hits possibly several.
   */
  readonly onSelect: (passages: readonly BiblePassage[]) => void
  /** used while the dialog is open */
  readonly defaultVersion?: string
}

/** Else the close button would have it, and an Enter that finds no book would close the dialog. */
const takeFocus = (element: HTMLElement | null) => element?.focus()

/** Finds passages: book, chapter and verses in turn, by mouse or by typing, or any verse by its words. */
export function BibleSelector({ open, onClose, onSelect, defaultVersion }: BibleSelectorProps) {
  const { t } = useTranslation('editor')
  const { message } = App.useApp()
  const bible = useBible()
  const { versions, books, selectedVersion, selectedBook, selectedChapter, setSelectedVersion } = bible
  const search = useVerseSearch(selectedVersion, books)
  usePreparedSearch(selectedVersion, open)

  // A newly listed version brings its name along, so the choice is made again with each list.
  useEffect(() => {
    if (open && defaultVersion && versions) setSelectedVersion(defaultVersion)
  }, [open, defaultVersion, versions, setSelectedVersion])

  // Hands the passages over before `close` resets the choice they came from.
  const finish = (passages: readonly BiblePassage[]) => {
    onSelect(passages)
    close()
  }
  // The callback reaches `close`, which is defined further down, so it may be called only after
  // this render and never during it.
  const choice = usePassageChoice(bible, (passage) => finish([passage]))
  const { tab, setTab, book, chapter, verse, passage } = choice

  // The hits belong to the version that was searched, which need not be the one selected now, so
  // that version is chosen before going to the place. Emptying the keyword then brings the tabs
  // back.
  const openHit = (hit: BibleSearchHit) => {
    if (search.version) setSelectedVersion(search.version.id)
    choice.goTo(hit)
    search.setKeyword('')
  }
  // Every way out comes through here: the cancel button, the dialog's own closing, Escape and
  // `finish`. Whatever is not reset here would still be there at the next opening.
  const close = () => {
    choice.beginAnew()
    choice.forgetTyping()
    search.setKeyword('')
    onClose()
  }
  // Delivers like `finish` but leaves the dialog open, with only the choice begun anew, so the
  // next passage can be picked at once.
  const addAndContinue = (added: BiblePassage) => {
    onSelect([added])
    choice.beginAnew()
  }
  // Reports success only; the empty second handler keeps a refused write from ending as an
  // unhandled rejection.
  const copy = (text: string) =>
    navigator.clipboard.writeText(text).then(
      () => message.success(t('bibleSelector.copiedToClipboard')),
      () => {},
    )

  usePickerKeys({
    isOpen: open,
    isWaiting: choice.isWaiting,
    // The tabs lie hidden under the search results: nothing is typed into them.
    handle: (event) => !search.isSearching && choice.pressKey(event),
  })

  // Tells whether there was something to clear. The keyword goes first, as what was typed for the
  // tabs lies hidden while it stands.
  const clearTyped = (): boolean => {
    if (!search.keyword) return choice.clearTyped()
    search.setKeyword('')
    return true
  }
  // Comes before closing: with a word in the search field, the first Escape empties it and the
  // next one closes the dialog. While the dialog is closed it answers false and leaves the key to
  // others.
  useEscapeHandler('bible-selector-input', () => open && clearTyped(), ESCAPE_PRIORITY.INPUT_BUFFER)
  useEscapeToClose(open, close, ESCAPE_PRIORITY.MODAL)

  const { selectedHits } = search
  // Hits are added under the version they were found in; the selected one steps in only when the
  // search names none.
  const versionOfHits = search.version ?? { id: selectedVersion, name: bible.selectedVersionName }
  // The two groups of buttons exclude each other through `isSearching`. Each appears only when it
  // has something to deliver: ticked hits, or a passage while the verse tab is in front.
  const footer = (
    <div className={styles.footer}>
      <Button onClick={close}>{t('bibleSelector.cancel')}</Button>
      {search.isSearching && selectedHits.length > 0 && (
        <>
          <Button icon={<CopyOutlined aria-hidden />} onClick={() => copy(hitsToText(selectedHits))}>
            {t('bibleSelector.copySelected')}
          </Button>
          <Button type="primary" onClick={() => finish(groupHitsByChapter(selectedHits, versionOfHits))}>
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

  // Heads the verses and also names the chapter in the notice that this version lacks it. That
  // notice is given only after loading has ended without failure, so a chapter that is still on
  // its way or has failed is not called missing.
  const place = t('bibleSelector.chapterReference', { book: selectedBook, chapter: selectedChapter })
  const version = bible.selectedVersionName || t('bibleSelector.loadingVersion')
  // The content is destroyed when hidden, so `takeFocus` runs at each opening, and `tabIndex={-1}`
  // lets the plain div accept the focus. It has to remain one function outside the component:
  // React calls a new ref function after every render, and each letter typed into the search field
  // would then lose the field its focus.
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
                    typing={book.typing}
                    found={book.found}
                    onChoose={book.choose}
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
                    chapters={chapter.all}
                    selectedChapter={selectedChapter}
                    typing={chapter.typing}
                    found={chapter.found}
                    onChoose={chapter.choose}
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
                    verses={verse.all}
                    isLoading={bible.chapterLoading}
                    emptyText={
                      bible.isChapterLoaded && !bible.chapterFailed
                        ? t('bible.notInVersion', { version: bible.selectedVersionName, reference: place })
                        : undefined
                    }
                    selection={verse.selection}
                    typed={verse.typed}
                    onSelect={verse.select}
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
