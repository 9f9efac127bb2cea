import { BookOutlined, CloseOutlined } from '@ant-design/icons'
import { Button, Select } from 'antd'
import { useEffect, useState } from 'react'
import type { BibleBook, BibleVersion } from '../../../bridge/records'
import { getDefaultVersion } from '../../scripture/use-bible'
import { bibleAPI } from '../../system/bible'
import styles from './BibleSearchPanel.module.css'
import { BookList } from './BookList'
import { ChapterView } from './ChapterView'
import { SearchView } from './SearchView'

const FALLBACK_VERSION = 'CUVS'

interface BibleSearchPanelProps {
  onInsertVerse(reference: string, verseText: string): void
  onSendToAI(prompt: string): void
  onClose(): void
}

/** A Bible beside the manuscript: to read, to search, and to quote from. */
export function BibleSearchPanel({ onInsertVerse, onSendToAI, onClose }: BibleSearchPanelProps) {
  const { versions, version, setVersion, books } = useVersions()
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
            onChange={setVersion}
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
      {view === 'browse' && <BookList books={books} onOpen={setView} onSearch={() => setView('search')} />}
      {view === 'search' && (
        <SearchView version={version} onInsertVerse={onInsertVerse} onCancel={() => setView('browse')} />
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

/** The versions there are, and the books of the chosen one. What can't be had leaves things as they are. */
function useVersions() {
  const [versions, setVersions] = useState<readonly BibleVersion[]>([])
  const [version, setVersion] = useState(FALLBACK_VERSION)
  const [books, setBooks] = useState<readonly BibleBook[]>([])

  useEffect(() => {
    const take = (listed: readonly BibleVersion[]) => {
      setVersions(listed)
      if (listed.length > 0) setVersion(getDefaultVersion(listed))
    }
    bibleAPI.getVersions().then(take, () => {})
  }, [])
  useEffect(() => {
    let isCurrent = true
    const take = (found: readonly BibleBook[]) => {
      if (isCurrent) setBooks(found)
    }
    bibleAPI.getBooks(version).then(take, () => {})
    return () => {
      isCurrent = false
    }
  }, [version])
  return { versions, version, setVersion, books }
}
