/*
 * Pins down how passages are added to a theme and taken from it, and how long their preview is.
 * References are compared by their full form in the given books, while words that can't be read
 * and references in another language keep their own wording. The passages come from a small
 * builder that makes verses of one chapter from their numbers.
 */
import { expect, test } from 'vitest'
import { addPassages, getPreviewExcerpt, isPreviewExpandable, removeReference } from './scripture-references'

const books = [{ BookNumber: 43, BookName: '约翰福音', BookAbbName: '约', ChapterCount: 21 }]
const passage = (...numbers: number[]) => ({
  bookName: '约翰福音',
  bookAbbName: '约',
  chapter: 3,
  reference: '',
  verses: numbers.map((Verse) => ({ Verse, Scripture: '<u>光</u>' })),
})

test.each([
  ['', [passage(16)], '约翰福音 3:16'],
  ['约 3:16', [passage(16)], '约翰福音 3:16'],
  ['约 3:16', [passage(18, 16, 17, 20)], '约翰福音 3:16; 约翰福音 3:16-18,20'],
  ['约3, 约 3:16', [passage(18)], '约翰福音 3; 约翰福音 3:16; 约翰福音 3:18'],
  // What the preacher wrote in his own way stays in its place.
  ['讲于青年团契；约 3:16', [passage()], '讲于青年团契; 约翰福音 3:16; 约翰福音 3'],
])('%j with another passage is %j', (scripture, passages, expected) => {
  expect(addPassages(scripture, passages, books)).toBe(expected)
})

test('a passage is taken away, and nothing else', () => {
  expect(removeReference('另一段; 约 3:16; 约 3', '约翰福音 3:16', books)).toBe('另一段; 约翰福音 3')
  expect(removeReference('约 3:16', '约翰福音 3:16', books)).toBe('')
})

test('a theme in another language than the Bible at hand stays as it is written', () => {
  const english = [{ BookNumber: 43, BookName: 'John', BookAbbName: 'John', ChapterCount: 21 }]
  const theme = '约翰福音 3:16; 约 4:1'
  const added = { ...passage(18), bookName: 'John' }
  expect(addPassages(theme, [added], english)).toBe(`${theme}; John 3:18`)
  // The Chinese reference counts as the same verse as John 3:16, so nothing is added, and the
  // English form also removes it below.
  expect(addPassages(theme, [{ ...passage(16), bookName: 'John' }], english)).toBe(theme)
  expect(removeReference(theme, 'John 3:16', english)).toBe('约 4:1')
})

// The verse number, its stop and a blank take three characters: 217 letters make 220, which still
// fits, while 218 make 221 and are cut to 220 plus three dots. Of four short verses three are
// shown: 3 * 4 characters and 2 blanks between them are 14.
test.each([
  [[216], 219, false],
  [[217], 220, false],
  [[218], 223, true],
  [[1, 1, 1, 1], 14, true],
])('verses of %j letters are previewed with %i characters, and unfold: %s', (lengths, length, unfolds) => {
  const verses = lengths.map((letters, index) => ({ Verse: index + 1, Scripture: '光'.repeat(letters) }))
  expect(getPreviewExcerpt({ ...passage(), verses })).toHaveLength(length)
  expect(isPreviewExpandable({ ...passage(), verses })).toBe(unfolds)
})
