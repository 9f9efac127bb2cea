/*
 * Runs typed references through findReferences and compares the normalised names, joined with ";
 * ". The books are built from the real Chinese names but with made-up chapter counts, and no Bible
 * text is read.
 */
import { beforeAll, expect, test } from 'vitest'
import { bibleBooks } from '../../../bridge/bible-books'
import { loadCharacters } from '../../texts/traditional'
import { findReferences } from './read-references'

const books = bibleBooks.map(({ number, chinese }) => ({
  BookNumber: number,
  BookName: chinese.name,
  BookAbbName: chinese.shortName,
  ChapterCount: number === 19 ? 150 : 30,
}))

// Rows in Traditional characters are read on a second attempt, through toSimplified.
beforeAll(loadCharacters)

// In "罗8:28, 31-39、林前 13" the piece "31-39" is no reference by itself, so it goes back to the
// verses of 罗 8. An empty result means that nothing was found.
test.each([
  ['诗篇23', '诗篇 23'],
  ['林前13', '哥林多前书 13'],
  ['Psalm 23', '诗篇 23'],
  ['1Cor13', '哥林多前书 13'],
  ['诗篇第一百一十九篇 105节', '诗篇 119:105'],
  ['约翰福音三章16至18节', '约翰福音 3:16-18'],
  ['約翰福音 3 章 16-18 節', '约翰福音 3:16-18'],
  ['《约翰福音》第三章', '约翰福音 3'],
  ['（约３：１６上）', '约翰福音 3:16'],
  ['诗1:1-3上', '诗篇 1:1-3'],
  ['赛 40:28～31,5‑6', '以赛亚书 40:5-6,28-31'],
  ['John 3.16', '约翰福音 3:16'],
  ['John 3:16-18 (NIV)', '约翰福音 3:16-18'],
  ['读经：诗篇 23 和合本', '诗篇 23'],
  ['约壹4:7', '约翰一书 4:7'],
  ['創 1:1-3, 約 3:16, 太 2', '创世记 1:1-3; 约翰福音 3:16; 马太福音 2'],
  ['罗8:28, 31-39、林前 13', '罗马书 8:28,31-39; 哥林多前书 13'],
  ['约 3:5-3', ''],
  ['约 3:abc', ''],
  ['13:16', ''],
  ['公告23', ''],
])('%s', (text, expected) => {
  const references = findReferences(text, books)
  expect(references.map(({ reference }) => reference).join('; ')).toBe(expected)
})
