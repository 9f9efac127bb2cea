import { bibleBooks } from '../../bridge/bible-books'
import { toPlainWords } from '../../bridge/plain-words'
import type { BibleBook } from '../../bridge/records'

/** Short forms that many people write and no name begins with, by book number. */
const OTHER_NAMES: Readonly<Record<string, number>> = {
  dt: 5,
  jdg: 7,
  '1kgs': 11,
  '2kgs': 12,
  mt: 40,
  mk: 41,
  lk: 42,
  jn: 43,
  phm: 57,
  '1jn': 62,
  '2jn': 63,
  '3jn': 64,
  约壹: 62,
  约贰: 63,
  约叁: 64,
}

const namesOf = ({ chinese, english }: (typeof bibleBooks)[number]) =>
  [chinese.name, chinese.shortName, english.name, english.shortName].map(toPlainWords)

/** Finds a book by its usual Chinese or English name, in whatever language the version writes its own. */
export function findByUsualName(text: string, books: readonly BibleBook[]): BibleBook | null {
  // "1 Sam." and "1sam" mean the same.
  const name = toPlainWords(text)
  if (name === '') return null
  const isLong = name.length > 1
  const number =
    bibleBooks.find((book) => namesOf(book).includes(name))?.number ??
    OTHER_NAMES[name] ??
    bibleBooks.find((book) => isLong && namesOf(book).some((known) => known.startsWith(name)))?.number
  return books.find(({ BookNumber }) => BookNumber === number) ?? null
}
