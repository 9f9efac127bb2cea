/*
 * Draws the Bible panel: a header with the choice of version, and below it one of three views.
 * useBible supplies versions and books, and the view state decides whether the list of books, the
 * search or one chapter is drawn. The views report back through callbacks: those for verses and
 * prompts go straight on to the panel's owner, the others only change the view.
 */
import { BookOutlined, CloseOutlined } from '@ant-design/icons'
import { Button, Select } from 'antd'
import { useState } from 'react'
import type { BibleBook } from '../../../bridge/records'
import { useBible } from '../../scripture/use-bible'
import { VersionNotice } from '../../scripture/VersionNotice'
import styles from './BibleSearchPanel.module.css'
import { BookList } from './BookList'
import { ChapterView } from './ChapterView'
import { SearchView } from './SearchView'

interface BibleSearchPanelProps {
  onInsertVerse(reference: string, verseText: string): void
  onSendToAI(prompt: string): void
  onClose(): void
}

/** A Bible beside the manuscript: to read, to search, and to quote from. */
export function BibleSearchPanel({ onInsertVerse, onSendToAI, onClose }: BibleSearchPanelProps) {
  // Passed on whole to VersionNotice, while the views get only the version and books they need.
  const bible = useBible()
  const { versions, selectedVersion: version, books } = bible
  // A book stands for its open chapter view, the two words for the other views, which is why
  // typeof tells them apart below. Going back to 'browse' unmounts the chapter view, so its
  // chapter and chosen verses are gone when a book is opened again.
  const [view, setView] = useState<BibleBook | 'browse' | 'search'>('browse')

  return (
    <section className={styles.panel} aria-label="圣经">
      <header className={styles.header}>
        <h2>
          <BookOutlined aria-hidden /> 圣经
        </h2>
        {versions.length > 0 && (
          <Select
            size="small"
            variant="filled"
            aria-label="圣经版本"
            popupMatchSelectWidth={false}
            value={version}
            options={versions.map(({ id, name }) => ({ value: id, label: name }))}
            onChange={bible.chooseVersion}
          />
        )}
        <Button
          type="text"
          size="small"
          icon={<CloseOutlined aria-hidden />}
          aria-label="关闭圣经"
          onClick={onClose}
        />
      </header>
      <VersionNotice bible={bible} />
      {view === 'browse' && <BookList books={books} onOpen={setView} onSearch={() => setView('search')} />}
      {view === 'search' && (
        <SearchView
          version={version}
          books={books}
          onInsertVerse={onInsertVerse}
          onCancel={() => setView('browse')}
        />
      )}
      {typeof view === 'object' && (
        <ChapterView
          version={version}
          book={view}
          onInsertVerse={onInsertVerse}
          onSendToAI={onSendToAI}
          onBack={() => setView('browse')}
        />
      )}
    </section>
  )
}
