import { bibleBooks } from '../../bridge/bible-books'
import { toPlainWords } from '../../bridge/plain-words'
import type { BibleBook } from '../../bridge/records'

/** What many people write and no name begins with, by book number. */
const OTHER_NAMES: Readonly<Record<string, number>> = {
  创世纪: 1,
  列王记上: 11,
  列王记下: 12,
  songofsolomon: 22,
  revelations: 66,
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

/** "I Cor" and "First Corinthians" begin with a number, too. */
const withDigit = (name: string) =>
  name
    .replace(/^(?:iii|3rd|third)/, '3')
    .replace(/^(?:ii|2nd|second)/, '2')
    .replace(/^(?:i|1st|first)/, '1')

/** Finds a book by its usual Chinese or English name, in whatever language the version writes its own. */
export function findByUsualName(text: string, books: readonly BibleBook[]): BibleBook | null {
  // "1 Sam." and "1sam" mean the same.
  const name = toPlainWords(text)
  const number = findNumber(name) ?? findNumber(withDigit(name))
  return books.find(({ BookNumber }) => BookNumber === number) ?? null
}

function findNumber(name: string): number | undefined {
  if (name === '') return
  const isLong = name.length > 1
  return (
    bibleBooks.find((book) => namesOf(book).includes(name))?.number ??
    OTHER_NAMES[name] ??
    bibleBooks.find((book) => isLong && namesOf(book).some((known) => known.startsWith(name)))?.number
  )
}
