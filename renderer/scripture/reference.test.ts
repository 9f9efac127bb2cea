/*
 * Reads typed references against four sample books, writes verse numbers in their short form, and
 * cuts a list into pieces that are then parsed. Rows of a table are separate cases, and the list
 * cases join the splitter and the parser as a caller would.
 */
import { expect, test } from 'vitest'
import { formatVerseRange, parseReference, splitReferences } from './reference'

const book = (BookNumber: number, BookName: string, BookAbbName: string, ChapterCount: number) => ({
  BookNumber,
  BookName,
  BookAbbName,
  ChapterCount,
})

/**
 * The chapter counts decide only references without verses: "太 29" is refused because this book
 * has 28 chapters, while "太 29:1" is read.
 */
const books = [
  book(1, '创世记', '创', 50),
  book(9, '1 Samuel', '1 Sam', 31),
  book(40, '马太福音', '太', 28),
  book(43, '约翰福音', '约', 21),
]

test.each([
  ['约3:16', '约翰福音 3:16', [16]],
  ['约 3：16', '约翰福音 3:16', [16]],
  [' 约翰 3 : 16abc ', '约翰福音 3:16', [16]],
  ['创 1:3,1-2', '创世记 1:1-3', [1, 2, 3]],
  ['创1:1，3—4', '创世记 1:1,3-4', [1, 3, 4]],
  ['约 3:0-2', '约翰福音 3:1-2', [1, 2]],
  ['创119:105', '创世记 119:105', [105]],
  ['1 Sam 3:16', '1 Samuel 3:16', [16]],
  ['太 2', '马太福音 2', []],
  ['太 29:1', '马太福音 29:1', [1]],
  ['John 3:16', '约翰福音 3:16', [16]],
  ['Jn 3:16', '约翰福音 3:16', [16]],
  ['matt. 2', '马太福音 2', []],
  ['撒上 3:16', '1 Samuel 3:16', [16]],
])('%s', (text, reference, verses) => {
  expect(parseReference(text, books)).toMatchObject({ reference, verses })
})

test.each(['太 29', '约 0:1', '约 3:abc', '约 3:5-3', '约 3:-2', '3:16', '13:16', '约3', '可 1:1', '', '  '])(
  '"%s" is no reference',
  (text) => {
    // "约 3:5-3" gives null because a backward range yields no verse, and "约3" because a whole
    // chapter needs a space before its number.
    expect(parseReference(text, books)).toBeNull()
  },
)

test('an endless range ends at the last verse there can be', () => {
  expect(parseReference('约 3:998-999999999', books)?.verses).toEqual([998, 999])
})

test.each([
  [[], ''],
  [[5], '5'],
  [[3, 1, 2], '1-3'],
  [[1, 2, 3, 5, 7, 8], '1-3,5,7-8'],
])('the verses %j are written "%s"', (verses, expected) => {
  expect(formatVerseRange(verses)).toBe(expected)
})

test.each([
  ['创 1:1-3；约 3:16; 太 2', ['创世记 1:1-3', '约翰福音 3:16', '马太福音 2']],
  ['创 1:1-3, 约 3:16, 太 2', ['创世记 1:1-3']],
  ['\r\n约 3:16\r\n 没有这卷书 1:1 \n\n太 2', ['约翰福音 3:16', '马太福音 2']],
  ['；\n', []],
])('a list of references: %j', (input, references) => {
  // A comma doesn't part references, so "约 3:16" after one is taken as unreadable verse text and
  // left out.
  const found = splitReferences(input).map((piece) => parseReference(piece, books)?.reference)
  expect(found.filter(Boolean)).toEqual(references)
})
