/*
 * Checks how written Bible references are recognised, from short Chinese forms to English number
 * words. Most cases go through one table, which compares the typed text with the normalised
 * references in their order. The others make sure that the name of a version isn't reported as
 * unread, and that very long input comes to an end with hardly a result.
 */
import { expect, test } from 'vitest'
import { bibleBooks } from '../../bridge/bible-books'
import { findReferences, readWrittenReferences } from './written-references'

/**
 * By book number; books not listed get 28. The counts decide some rows: with a single chapter, "犹
 * 3" becomes verse 1:3 while "犹 1" stays a chapter, and "创60" is named although this book ends at
 * 50.
 */
const chapters: Readonly<Record<number, number>> = { 1: 50, 19: 150, 43: 21, 65: 1 }
/**
 * Only Chinese names are given here, so "John 3:16" has to be recognised by the code under test
 * and still comes out as "约翰福音 3:16".
 */
const books = bibleBooks.map(({ number, chinese }) => ({
  BookNumber: number,
  BookName: chinese.name,
  BookAbbName: chinese.shortName,
  ChapterCount: chapters[number] ?? 28,
}))

test('the name of a version is no piece of its own', () => {
  expect(readWrittenReferences('诗篇 23:1-6（和合本）', books)).toMatchObject({
    references: [{ reference: '诗篇 23:1-6' }],
    unread: [],
  })
})

// What stands before a number decides its meaning: in "诗 23、24" no verse was named, so 24 is a
// chapter, but in "约 3:16,18" the 18 joins the verses. "约 3:16-4:2" is cut at the chapter's end,
// which gives 3:16-36 and 4:1-2.
test.each([
  ['约3', ['约翰福音 3']],
  ['诗篇23', ['诗篇 23']],
  ['詩篇第23篇', ['诗篇 23']],
  ['诗 1:1, 约 3:16', ['诗篇 1:1', '约翰福音 3:16']],
  ['约 3:16,18, 太 2，约 4:1', ['约翰福音 3:16,18', '马太福音 2', '约翰福音 4:1']],
  ['約三 1:16；创1', ['约翰三书 1:16', '创世记 1']],
  ['约翰福音3章16-18节', ['约翰福音 3:16-18']],
  ['John 3:16; ps 23', ['约翰福音 3:16', '诗篇 23']],
  ['约壹4:7', ['约翰一书 4:7']],
  ['约一三16；约十三16', ['约翰一书 3:16', '约翰福音 13:16']],
  // As input methods and printed books write them.
  ['诗２３：１－６', ['诗篇 23:1-6']],
  ['诗 23:1～3；太5:3至12', ['诗篇 23:1-3', '马太福音 5:3-12']],
  ['约翰福音三章十六至十八节', ['约翰福音 3:16-18']],
  ['诗篇一百零三篇、诗篇第一一九篇', ['诗篇 103', '诗篇 119']],
  ['約三16，太十28', ['约翰福音 3:16', '马太福音 10:28']],
  ['詩二十三；诗篇一百零三，约一三', ['诗篇 23', '诗篇 103', '约翰一书 3']],
  ['约三', []],
  ['约一 4:7；约一4:7', ['约翰一书 4:7', '约翰一书 4:7']],
  ['约3:16和罗8:28', ['约翰福音 3:16', '罗马书 8:28']],
  ['约3:16和18，出埃及记 3', ['约翰福音 3:16,18', '出埃及记 3']],
  ['John 3:16-17 and Jude 3', ['约翰福音 3:16-17', '犹大书 1:3']],
  ['犹 3', ['犹大书 1:3']],
  ['犹 1', ['犹大书 1']],
  ['犹 3-5', ['犹大书 1:3-5']],
  ['约 3:16-4:2', ['约翰福音 3:16-36', '约翰福音 4:1-2']],
  ['创世记 1章1节-3章4节, 约 1:1', ['创世记 1', '创世记 2', '创世记 3:1-4', '约翰福音 1:1']],
  ['诗 1-2；约 3:16-18', ['诗篇 1', '诗篇 2', '约翰福音 3:16-18']],
  ['罗8:28; 12:1-2，诗 23、24', ['罗马书 8:28', '罗马书 12:1-2', '诗篇 23', '诗篇 24']],
  ['约 3:16, 创 1-2', ['约翰福音 3:16', '创世记 1', '创世记 2']],
  ['John 3.16; Jn 3v16; 约3 16', ['约翰福音 3:16', '约翰福音 3:16', '约翰福音 3:16']],
  ['John chapter 3 verse 16; Psalm chapter 23', ['约翰福音 3:16', '诗篇 23']],
  ['约3:16-17上；约三：16；诗篇廿三篇', ['约翰福音 3:16-17', '约翰福音 3:16', '诗篇 23']],
  ['创世纪1:1; I John 4:7; Second Samuel 7', ['创世记 1:1', '约翰一书 4:7', '撒母耳记下 7']],
  ['诗 23:1-6 和合本', ['诗篇 23:1-6']],
  ['（诗篇23:1-6）；詩篇 23:1-6（和合本）；Ps 23:1-6 KJV', ['诗篇 23:1-6', '诗篇 23:1-6', '诗篇 23:1-6']],
  ['约3:16-17 罗马书8章28节 1 Cor 13', ['约翰福音 3:16-17', '罗马书 8:28', '哥林多前书 13']],
  ['John three sixteen; psalm one hundred and twenty-one', ['约翰福音 3:16', '诗篇 121']],
  ['One Corinthians thirteen four to eight', ['哥林多前书 13:4-8']],
  [
    '1 cor 13 4-8; Rev 21 1 to 4; Gen 1:1 to 2:3',
    ['哥林多前书 13:4-8', '启示录 21:1-4', '创世记 1', '创世记 2:1-3'],
  ],
  ['John 3, verse 16；约翰福音第三章，第十六节到第十八节', ['约翰福音 3:16', '约翰福音 3:16-18']],
  ['诗篇一一九篇一○五节', ['诗篇 119:105']],
  [
    'Phillipians 4:13; isiah 9:6; 出埃及纪3章；約翰壹書4:7',
    ['腓立比书 4:13', '以赛亚书 9:6', '出埃及记 3', '约翰一书 4:7'],
  ],
  // Nobody knows which of the two letters.
  ['timothy 3', []],
  ['two are better than one', []],
  // Named, so that somebody can be told that there is none.
  ['创60', ['创世记 60']],
  ['神爱世人', []],
  ['3:16, 18', []],
  ['约0', []],
])('"%s" names %j', (typed, references) => {
  // Order and repetition count, so a reference typed twice is expected twice.
  expect(findReferences(typed, books).map(({ reference }) => reference)).toEqual(references)
})

// Each took minutes, in which no window answered.
test.each(['一', '和', '1,', '约3:16，罗'])(
  '12,000 characters of "%s" are no reference, and read at once',
  (text) => {
    // repeat drops the fraction: the seven characters of the last sample are repeated 1,714 times,
    // which makes 11,998.
    expect(findReferences(text.repeat(12_000 / text.length), books).length).toBeLessThan(2)
  },
)
