/*
 * Pins down how Bible texts are read, checked and turned into Traditional characters, with short
 * made-up texts and the Chinese Bible that ships. Plain texts go through readPlainText, and its
 * result feeds the checks and the conversion; the English module text has a reader of its own.
 * Nothing is written to a database here.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { findFaults, findGaps } from './check-text'
import { readPlainText } from './plain-text'
import { readSwordText } from './sword-text'
import { toTraditionalVersion } from './traditional'

/**
 * Files are named by position, so a refusal in the first text begins with "1.txt".
 */
const read = (...texts: string[]) =>
  readPlainText(...texts.map((text, index) => ({ name: `${index + 1}.txt`, text })))

test('a plain text becomes a version, whatever its books are called', () => {
  const version = read(`# A comment
name: 我们的译本

创 1:1 起初
约翰福音3:16  ¶神爱世人
約一 1:1　論到
2 Sam 1:1 After`)
  expect(version.info).toEqual({ chineseName: '我们的译本', englishName: '我们的译本', language: 'zh' })
  // 約一 is found only after conversion to Simplified, yet the verse keeps its own letters. Without
  // "¶" the reader leaves startsParagraph out instead of setting it to false.
  expect(version.verses).toEqual([
    { book: 1, chapter: 1, verse: 1, lastVerse: 1, text: '起初' },
    { book: 43, chapter: 3, verse: 16, lastVerse: 16, text: '神爱世人', startsParagraph: true },
    { book: 62, chapter: 1, verse: 1, lastVerse: 1, text: '論到' },
    { book: 10, chapter: 1, verse: 1, lastVerse: 1, text: 'After' },
  ])
  expect(version.books).toHaveLength(66)
  // The one verse read is in chapter 3, but the canon's 21 chapters are the larger number and win.
  expect(version.books[42]).toEqual({ number: 43, name: '约翰福音', shortName: '约', chapterCount: 21 })
})

test('the books are named in the language of the version', () => {
  const nameOf = (language: string, number: number) => read(`language: ${language}`).books[number - 1]
  expect(nameOf('zh-Hant', 12)).toMatchObject({ name: '列王紀下', shortName: '王下' })
  expect(nameOf('en', 12)).toMatchObject({ name: '2 Kings', shortName: '2 Kgs' })
})

// Empty lines count towards the line number. A joined verse takes every number it spans, so 1:1-3
// leaves no room for a later 1:2.
test.each([
  ['创 1:1 起初\n没有这卷书 1:1 什么', 'line 2 is no verse'],
  ['创 1:1', 'line 1 is no verse'],
  ['创 1:1 起初\n\n创世记 1:1 起初', 'line 3 repeats a verse'],
  ['创 1:1-3 起初\n创 1:2 地', '1.txt, line 2 repeats a verse'],
  ['language: fr', 'the language is none of'],
])('%j is refused with its place', (text, message) => {
  expect(() => read(text)).toThrow(message)
})

test('an English module becomes plain verses', () => {
  const verses = readSwordText(
    `$$$[ Module Heading ]

$$$Psalms 3:0
<chapter n="3" osisID="Ps.3" sID="Ps.3"/>
$$$Psalms 3:1
<div type="x-milestone" subType="x-preverse" sID="pv1"/><title type="psalm">A <w lemma="H1">Psalm</w>.</title> <lg sID="g1"/> <l sID="g2"/>How many<l eID="g2"/><l sID="g3"/>rise &amp; fall<note>1:1 a <w>note</w></note><w>now</w> !
$$$Tobit 1:1
The book
$$$I John 1:1
That which was, don’t
$$$Revelation of John 22:21
The grace. Amen. <div sID="g9" type="glossary"/>Abba: father
`,
    'Test',
  ).verses
  // Verse 0 and the book outside the canon drop out. The removed note leaves a gap, or "fall" and
  // "now" would run together.
  expect(verses).toEqual([
    { book: 19, chapter: 3, verse: 1, text: 'How many rise & fall now!', startsParagraph: true },
    { book: 62, chapter: 1, verse: 1, text: "That which was, don't", startsParagraph: false },
    { book: 66, chapter: 22, verse: 21, text: 'The grace. Amen.', startsParagraph: false },
  ])
})

test('the Chinese Bible that ships is whole and sound', () => {
  const folder = join(import.meta.dirname, '../../resources/bible/CUVSO')
  const files = readdirSync(folder).map((name) => ({ name, text: readFileSync(join(folder, name), 'utf8') }))
  const version = readPlainText(...files)
  expect([findGaps(version), findFaults(version)]).toEqual(['', []])
})

test('a Chinese text is checked for its form and its gaps', () => {
  // Each count is the number of verses in one chapter: 16, 15 gives 1:1 to 1:16 and 2:1 to 2:15.
  const book = (name: string, ...counts: number[]) =>
    counts
      .flatMap((count, chapter) =>
        Array.from({ length: count }, (_, verse) => `${name} ${chapter + 1}:${verse + 1} 道`),
      )
      .join('\n')
  const version = read(book('约三', 15), book('多', 16, 15), '犹 1:1-3 道\n犹 1:6 道')
  expect(findFaults(version)).toEqual([])
  // A book without verses is named alone, a missing chapter by its number, and missing verses as
  // ranges.
  expect(findGaps(version)).toMatch(/^创, .*, 多 3, 门, .*, 约二, 犹 1:4-5 1:7-25, 启$/)
  expect(findFaults(read('约三 1:16 道\n约三 2:1 道\n犹 1:1 Lord\n犹 1:2 後裡'))).toEqual([
    '约三 1:16 is more than the chapter has',
    '约三 2:1 is more than the chapter has',
    '犹 1:1 has Latin letters',
    '犹 1:2 has Traditional letters: 後裡',
  ])
})

// Most rows set two uses of one Simplified letter side by side. Corrections run in order, each on
// what the last one left, so moving or widening one can break a row about another word.
test.each([
  ['海便干了，并不干犯人的才干', '海便乾了，並不干犯人的才幹'],
  ['王后在后；里面走一里路', '王后在後；裏面走一里路'],
  ['从一点面酵，到他面前', '從一點麵酵，到他面前'],
  ['头发不动，怒气却发动', '頭髮不動，怒氣卻發動'],
  ['邻舍为羊舍命', '鄰舍為羊捨命'],
  ['那只在今生的一只羊', '那只在今生的一隻羊'],
  ['放在斗底下的争斗', '放在斗底下的爭鬥'],
  ['耶和华发怒，云彩停在希伯仑', '耶和華發怒，雲彩停在希伯崙'],
  ['亚干的干葡萄', '亞干的乾葡萄'],
  ['他准备好了，就准他们去', '他準備好了，就准他們去'],
  ['天明了，就显明了瞭望的人', '天明了，就顯明了瞭望的人'],
  ['并且一并鞭打那肮脏的，违背的恶心', '並且一併鞭打那骯髒的，違背的惡心'],
  ['盖脏的脂油、金链和发绺', '蓋臟的脂油、金鏈和髮綹'],
])('%s in Traditional letters', (text, expected) => {
  expect(toTraditionalVersion(read(`创 1:1 ${text}`), '', '').verses[0].text).toBe(expected)
})
