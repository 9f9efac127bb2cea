/*
 * Checks which books typed letters find, in lists with Chinese and with English names.
 */
import { expect, test } from 'vitest'
import { bibleBooks } from '../../bridge/bible-books'
import type { BibleBook } from '../../bridge/records'
import { findTypedBooks } from './book-pinyin'

/**
 * `findTypedBooks` doesn't read the chapter count, so 1 does for all books.
 */
const listBooks = (language: 'chinese' | 'english') =>
  bibleBooks.map(
    (book): BibleBook => ({
      BookNumber: book.number,
      BookName: book[language].name,
      BookAbbName: book[language].shortName,
      ChapterCount: 1,
    }),
  )

test.each([
  ['english', 'joh', ['John', '1 John', '2 John', '3 John']],
  ['english', 'songof', ['Song of Songs']],
  // Who is used to syllables goes on with them.
  ['english', 'yhfy', ['John']],
  ['chinese', 'yhfy', ['约翰福音']],
  ['chinese', 'joh', []],
  ['english', '', []],
] as const)('in a Bible with %s names, "%s" finds %j', (language, typed, names) => {
  expect(findTypedBooks(listBooks(language), typed).map(({ BookName }) => BookName)).toEqual(names)
})

// Syllables are tried before names, so a name that begins like another book's syllables would miss
// its own book. "Song of Songs" is typed as "songofsong", cut to ten letters.
test('every English name leads to its book', () => {
  const books = listBooks('english')
  const lost = books.filter((book) => {
    const typed = book.BookName.replace(/^\d|[^a-z]/gi, '').toLowerCase()
    return !findTypedBooks(books, typed.slice(0, 10)).includes(book)
  })
  expect(lost).toEqual([])
})
