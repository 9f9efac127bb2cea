import { bibleBooks } from '../../bridge/bible-books'
import { toPlainWords } from '../../bridge/plain-words'
import type { BibleBook } from '../../bridge/records'
import { countSlips } from '../../bridge/slips'

/** What many people write and no name begins with, by book number. */
const OTHER_NAMES: Readonly<Record<string, number>> = {
  创世纪: 1,
  列王记上: 11,
  列王记下: 12,
  songofsolomon: 22,
  songs: 22,
  revelations: 66,
  dt: 5,
  jdg: 7,
  '1kgs': 11,
  '2kgs': 12,
  pslam: 19,
  mt: 40,
  mk: 41,
  lk: 42,
  jn: 43,
  jhn: 43,
  jhon: 43,
  phm: 57,
  '1jn': 62,
  '2jn': 63,
  '3jn': 64,
}

const knownBooks = bibleBooks.map(({ number, chinese, english }) => ({
  number,
  names: [chinese.name, chinese.shortName, english.name, english.shortName].map(toPlainWords),
  englishName: toPlainWords(english.name),
}))

/** "I Cor" and "First Corinthians" begin with a number, too. */
const withDigit = (name: string) =>
  name
    .replace(/^(?:iii|3rd|third)/, '3')
    .replace(/^(?:ii|2nd|second)/, '2')
    .replace(/^(?:i|1st|first)/, '1')

/** Finds a book by its usual Chinese or English name, in whatever language the version writes its own. */
export function findByUsualName(text: string, books: readonly BibleBook[]): BibleBook | null {
  // "1 Sam." and "1sam" mean the same, and "约壹" is "约一".
  const name = toPlainWords(text)
    .replace('纪', '记')
    .replace(/[壹贰叁]/, (count) => '一二三'['壹贰叁'.indexOf(count)])
  const number =
    findNumber(name) ?? findNumber(withDigit(name)) ?? findWithSlips(withDigit(name)) ?? findWithSlips(name)
  return books.find(({ BookNumber }) => BookNumber === number) ?? null
}

/** Whether two versions mean the same book. Of names in a language that isn't known here nobody can tell. */
export function mayBeSameBook(name: string, other: string): boolean {
  if (name === other) return true
  const [one, two] = [name, other].map((text) => findNumber(toPlainWords(text)))
  return one === undefined || two === undefined ? one !== two : one === two
}

function findNumber(name: string): number | undefined {
  if (name === '') return
  const isLong = name.length > 1
  return (
    knownBooks.find(({ names }) => names.includes(name))?.number ??
    OTHER_NAMES[name] ??
    knownBooks.find(({ names }) => isLong && names.some((known) => known.startsWith(name)))?.number
  )
}

const numberOf = (name: string) => /^\d?/.exec(name)?.[0]

/** Shorter names are too much like other words. */
const FEWEST_LETTERS = 6

/** "Phillipians" and "Mathew". A name that is like two books equally is neither. */
function findWithSlips(name: string): number | undefined {
  if (!/^\d?[a-z]+$/.test(name)) return
  const near = knownBooks.flatMap(({ number, englishName: known }) => {
    // No letters may be left over on either side, and "Timothy" alone is not the first letter.
    const slips = [countSlips(known, name), countSlips(name, known)]
    const isOther =
      known.length < FEWEST_LETTERS || slips.includes(null) || numberOf(known) !== numberOf(name)
    return isOther ? [] : [{ number, slips: Math.max(...slips.map(Number)) }]
  })
  const fewest = Math.min(...near.map(({ slips }) => slips))
  const best = near.filter(({ slips }) => slips === fewest)
  return best.length === 1 ? best[0].number : undefined
}
