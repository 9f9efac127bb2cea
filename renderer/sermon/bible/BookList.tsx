/*
 * Shows the books as buttons under their testament and category. The books are first sorted into
 * BOOK_CATEGORIES by number, then the groups are divided by the prefix of their key. A click hands
 * the whole book to onOpen. The field on top doesn't search by itself: focusing it calls onSearch,
 * and the panel puts the search view in its place.
 */
import { SearchOutlined } from '@ant-design/icons'
import { Input } from 'antd'
import type { CSSProperties } from 'react'
import type { BibleBook } from '../../../bridge/records'
import { BOOK_CATEGORIES } from '../../scripture/book-categories'
import styles from './BookList.module.css'

/**
 * Taken from the categories themselves, so a category added there without a label here doesn't
 * compile.
 */
type CategoryKey = (typeof BOOK_CATEGORIES)[number]['key']

/**
 * Two groups are both called 历史书; the heading of the testament above tells them apart.
 */
const LABELS: Readonly<Record<CategoryKey, string>> = {
  'ot-pentateuch': '摩西五经',
  'ot-history': '历史书',
  'ot-poetry': '诗歌智慧书',
  'ot-major': '大先知书',
  'ot-minor': '小先知书',
  'nt-gospels': '四福音',
  'nt-history': '历史书',
  'nt-paul': '保罗书信',
  'nt-general': '普通书信',
  'nt-prophecy': '预言书',
}
/**
 * Matched against the start of a category's key. A group whose key has neither prefix would not be
 * drawn.
 */
const TESTAMENTS = [
  ['旧约', 'ot-'],
  ['新约', 'nt-'],
] as const

interface BookListProps {
  readonly books: readonly BibleBook[]
  onOpen(book: BibleBook): void
  onSearch(): void
}

/** All books in their groups. */
export function BookList({ books, onOpen, onSearch }: BookListProps) {
  // Both ends of a range belong to it: with [1, 5], books 1 and 5 are both in. Groups without
  // books are dropped, so a version that lacks some books shows no bare headings.
  const groups = BOOK_CATEGORIES.map((category) => ({
    ...category,
    books: books.filter(
      ({ BookNumber }) => category.range[0] <= BookNumber && BookNumber <= category.range[1],
    ),
  })).filter((group) => group.books.length > 0)
  // In English they are words, in Chinese a sign or two.
  const hasLongNames = books.some(({ BookAbbName }) => BookAbbName.length > 3)

  return (
    <>
      <div className={styles.search}>
        <Input
          allowClear
          prefix={<SearchOutlined aria-hidden />}
          placeholder="搜索经文关键词..."
          onFocus={onSearch}
        />
      </div>
      <div className={styles.books} data-wide={hasLongNames || undefined}>
        {TESTAMENTS.map(([testament, prefix]) => {
          const shown = groups.filter(({ key }) => key.startsWith(prefix))
          // A testament without books goes too, heading and all.
          if (shown.length === 0) return null
          return (
            <section key={testament} aria-label={testament}>
              <h3>{testament}</h3>
              {shown.map(({ key, color, books }) => (
                <div key={key} className={styles.group} style={{ '--group': color } as CSSProperties}>
                  <h4>{LABELS[key]}</h4>
                  {books.map((book) => (
                    <button
                      key={book.BookNumber}
                      type="button"
                      title={book.BookName}
                      onClick={() => onOpen(book)}
                    >
                      {book.BookAbbName}
                    </button>
                  ))}
                </div>
              ))}
            </section>
          )
        })}
      </div>
    </>
  )
}
