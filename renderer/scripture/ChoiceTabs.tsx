/*
 * Draws the book and chapter steps of a Bible picker, along with the header, back link and empty
 * notice that the verse step borrows. Both tabs keep no state: they are handed what has been typed
 * and its matches, and give a choice back through `onChoose`. Matches, when there are any, take
 * the place of the full list, and `typing.index` counts within them to name the current cell. Grid
 * and Cell meet in the DOM: the current cell carries `data-current`, and the grid looks for it to
 * scroll there.
 */
import { LeftOutlined } from '@ant-design/icons'
import { Button, Empty } from 'antd'
import { type ReactNode, useEffect, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import type { BibleBook } from '../../bridge/records'
import styles from './BibleSelector.module.css'
import { getBookColor } from './book-categories'
import type { Typing } from './picker-keys'

interface BookTabProps {
  readonly books: readonly BibleBook[]
  readonly isLoading: boolean
  /**
   * Compared with `BookName`, so it has to be spelled as the listed books spell it.
   */
  readonly selectedBook: string
  readonly typing: Typing
  /** the books that the typed letters stand for */
  readonly found: readonly BibleBook[]
  readonly onChoose: (bookName: string) => void
}

export function BookTab({ books, isLoading, selectedBook, typing, found, onChoose }: BookTabProps) {
  const { t } = useTranslation('editor')
  const input = typing.typed
  // An empty list means that there is nothing only once loading has ended; until then an empty
  // grid stands here instead of the notice.
  if (books.length === 0 && !isLoading) {
    return (
      <div className={styles.panel}>
        <NoVerses />
      </div>
    )
  }
  // Letters that match nothing leave all the books in place: `found[typing.index]` is then
  // undefined, so no cell is current and the hint has no count.
  return (
    <div className={styles.panel}>
      {input && <TypedHint text={t('bibleSelector.pinyinInput', { input })} count={found.length} />}
      <Grid className={styles.books} current={found[typing.index]?.BookName}>
        {(found.length > 0 ? found : books).map((book) => (
          <Cell
            key={book.BookNumber}
            label={book.BookName}
            isSelected={book.BookName === selectedBook}
            isFound={found.includes(book)}
            isCurrent={book === found[typing.index]}
            color={getBookColor(book.BookNumber)}
            onClick={() => onChoose(book.BookName)}
          >
            <strong>{book.BookAbbName}</strong>
            <small>{book.BookName}</small>
          </Cell>
        ))}
      </Grid>
    </div>
  )
}

interface ChapterTabProps {
  readonly bookName: string
  readonly chapters: readonly number[]
  readonly selectedChapter: number
  readonly typing: Typing
  /** the chapters that begin with the typed digits */
  readonly found: readonly number[]
  readonly onChoose: (chapter: number) => void
  readonly onBack: () => void
}

export function ChapterTab(props: ChapterTabProps) {
  const { bookName, chapters, selectedChapter, typing, found, onChoose, onBack } = props
  const { t } = useTranslation('editor')
  const input = typing.typed
  // With 21 chapters and "2" typed, `found` is 2, 20, 21 and the grid shows just these; index 1
  // makes 20 the current one.
  return (
    <div className={styles.panel}>
      <PanelHeader title={bookName}>
        <BackLink text={t('bibleSelector.backToBooks')} onClick={onBack} />
      </PanelHeader>
      {input && <TypedHint text={t('bibleSelector.chapterInputHint', { input })} count={found.length} />}
      <Grid className={styles.chapters} current={found[typing.index]}>
        {(found.length > 0 ? found : chapters).map((chapter) => (
          <Cell
            key={chapter}
            label={String(chapter)}
            isSelected={chapter === selectedChapter}
            isFound={found.includes(chapter)}
            isCurrent={chapter === found[typing.index]}
            onClick={() => onChoose(chapter)}
          >
            {chapter}
          </Cell>
        ))}
      </Grid>
    </div>
  )
}

export function PanelHeader({
  title,
  children,
}: {
  readonly title: ReactNode
  readonly children: ReactNode
}) {
  return (
    <div className={styles.panelHeader}>
      <h3>{title}</h3>
      {children}
    </div>
  )
}

/**
 * Because of `??`, a missing `text` gives way to the general wording, but an empty one would be
 * shown as it is.
 */
export function NoVerses({ text }: { readonly text?: string }) {
  const { t } = useTranslation('editor')
  return (
    <Empty
      className={styles.nothing}
      image={Empty.PRESENTED_IMAGE_SIMPLE}
      description={text ?? t('bibleSelector.noVerses')}
    />
  )
}

export function BackLink({ text, onClick }: { readonly text: string; readonly onClick: () => void }) {
  return (
    <Button type="link" size="small" icon={<LeftOutlined aria-hidden />} onClick={onClick}>
      {text}
    </Button>
  )
}

/**
 * The status role lets screen readers announce the hint as it changes, without moving the focus.
 */
function TypedHint({ text, count }: { readonly text: string; readonly count: number }) {
  const { t } = useTranslation('editor')
  return (
    <div className={styles.typed} role="status">
      {text}
      {count > 0 && ` ${t('bibleSelector.matchCount', { count })}`}
    </div>
  )
}

interface GridProps {
  readonly className: string
  /** names the cell that Enter takes; it is kept in view */
  readonly current: string | number | undefined
  readonly children: ReactNode
}

function Grid({ className, current, children }: GridProps) {
  const grid = useRef<HTMLDivElement>(null)
  useEffect(() => {
    // Effects run after the cells are in the DOM, so the query meets the new current cell.
    // "nearest" keeps the grid still if that cell is already in view.
    if (current !== undefined)
      grid.current?.querySelector('[data-current]')?.scrollIntoView({ block: 'nearest' })
  }, [current])
  return (
    <div ref={grid} className={className}>
      {children}
    </div>
  )
}

interface CellProps {
  readonly label: string
  readonly isSelected: boolean
  readonly isFound: boolean
  readonly isCurrent: boolean
  /** of the bar at the left edge */
  readonly color?: string
  readonly onClick: () => void
  readonly children: ReactNode
}

/**
 * `|| undefined` leaves the data attributes out. React would write a plain false as
 * `data-current="false"`, and the grid's `[data-current]` query would then stop at the first cell,
 * whichever it is.
 */
function Cell({ label, isSelected, isFound, isCurrent, color, onClick, children }: CellProps) {
  return (
    <button
      type="button"
      className={styles.cell}
      title={label}
      aria-label={label}
      aria-pressed={isSelected}
      data-found={isFound || undefined}
      data-current={isCurrent || undefined}
      style={color ? { borderLeftColor: color } : undefined}
      onClick={onClick}
    >
      {children}
    </button>
  )
}
