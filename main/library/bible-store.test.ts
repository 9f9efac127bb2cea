/*
 * Runs the Bible store against real database files in a temporary folder. Before a test,
 * `writeBibleVersion` puts one small version among the shipped ones; tests that need more write
 * them to the place for downloads, then ask the store and compare its answers. The data folders
 * have to be set before a path is asked for, and the databases closed before the folder goes. The
 * expectations rest on the marks, the order and the gaps of the shared sample verses.
 */
import { cpSync, existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { BibleVerse } from '../../bridge/records'
import { closeAllDbs } from '../db/gateway'
import { setDataFolders } from '../own-folders'
import { resourcesFolder } from '../page-locations'
import {
  ensureCloudResourcesTable,
  getCloudResource,
  updateCloudResourceStatus,
  upsertCloudResources,
} from '../resources/cloud-rows'
import { getBundledBibleDbPath, getDownloadedBibleDbPath } from './bible-files'
import { searchBibleVerses } from './bible-search.fixture'
import {
  deleteBibleVersion,
  getAvailableBibles,
  getBibleBooks,
  getBibleVerses,
  getBibleVersesByList,
  getBibleVersions,
  getChapterVerses,
  parseSearchKeyword,
} from './bible-store'
import { writeBibleVersion } from './bible-writer'

/**
 * Genesis has no short name here, yet '创' is expected further down, so a missing one has to be
 * filled in on reading.
 */
const books = [
  { number: 1, name: '创世记', shortName: null, chapterCount: 50 },
  { number: 43, name: '约翰福音', shortName: '约', chapterCount: 21 },
]
const verse = (book: number, chapter: number, number: number, text: string, startsParagraph = false) => ({
  book,
  chapter,
  verse: number,
  text,
  startsParagraph,
})
/**
 * Verse 17 stands before 16 and Genesis comes last, so the right order in an answer can't come
 * from the order of writing. Verse 18 has one closed pair of marks and one mark that stays open.
 */
const verses = [
  verse(43, 3, 17, '神差他的儿子降世', true),
  verse(43, 3, 16, '神<u>爱</u>世人'),
  verse(43, 3, 18, '有<m>注</m>光<m>未完'),
  verse(1, 1, 3, 'Love and 光'),
]

let folder: string

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'selvane-bibles-'))
  setDataFolders({ userData: join(folder, 'user'), resources: join(folder, 'program') })
  const script = 'init-user-resources-db.sql'
  cpSync(join(resourcesFolder, script), join(folder, 'program', script))
  writeBibleVersion(getBundledBibleDbPath('CUVSO'), { info: { chineseName: '和合本' }, books, verses })
})
afterEach(() => {
  // Windows deletes no open file, so the connections go first.
  closeAllDbs()
  setDataFolders({})
  rmSync(folder, { recursive: true })
})

test('a chapter comes in order, without the marks inside its text, and with its paragraphs', () => {
  const chapter = [
    { Book: 43, Chapter: 3, Verse: 16, Scripture: '神<u>爱</u>世人' },
    { Book: 43, Chapter: 3, Verse: 17, Scripture: '神差他的儿子降世', ParagraphStart: 1 },
    { Book: 43, Chapter: 3, Verse: 18, Scripture: '有光<m>未完' },
  ]
  expect(getChapterVerses('CUVSO', '约', 3)).toEqual(chapter)
  const range = { version: 'CUVSO', chapter: 3, verseStart: 1, verseEnd: 17 }
  expect(getBibleVerses({ ...range, book: '约翰福音' })).toEqual(chapter.slice(0, 2))
  // A range wants the full name of the book, where a whole chapter also takes the short one.
  expect(getBibleVerses({ ...range, book: '约' })).toEqual([])
  // 99 doesn't exist and is passed over; 17 before 16 still comes back in the order of the
  // chapter.
  expect(getBibleVersesByList('CUVSO', '约翰福音', 3, [99, 17, 16])).toEqual([
    chapter[0],
    { Book: 43, Chapter: 3, Verse: 17, Scripture: '神差他的儿子降世' },
  ])
  expect(getBibleBooks('CUVSO')[0]).toEqual({
    BookNumber: 1,
    BookName: '创世记',
    BookAbbName: '创',
    ChapterCount: 50,
  })
})

// A link needs blanks around it: '爱AND神' stays one term. AND is split before OR, so in 'A OR B AND
// C' the OR is left as plain text inside the first term.
test.each([
  ['爱 and 神', 'AND', ['%爱%', '%神%']],
  ['爱AND神', '', ['%爱AND神%']],
  [' A OR B AND C ', 'AND', ['%A OR B%', '%C%']],
  ['光 or 水', 'OR', ['%光%', '%水%']],
])('the keyword "%s"', (keyword, link, parameters) => {
  const parsed = parseSearchKeyword(keyword)
  expect(parsed.parameters).toEqual(parameters)
  // `match` answers null where there is no link, hence the empty list.
  expect(parsed.condition.match(/AND|OR/g) ?? []).toEqual(link ? [link] : [])
})

test('a search finds verses in the order of the Bible, page by page', () => {
  expect(searchBibleVerses('CUVSO', ' 光 ')).toEqual({
    total: 2,
    results: [
      expect.objectContaining({ bookNumber: 1, bookAbbName: '创', chapter: 1, verse: 3 }),
      expect.objectContaining({ bookName: '约翰福音', verse: 18, scripture: '有光<m>未完' }),
    ],
  })
  expect(searchBibleVerses('CUVSO', 'love').total).toBe(1)
  const page = (limit: number, offset: number) => {
    const { total, results } = searchBibleVerses('CUVSO', '神 or 光', limit, offset)
    return [total, results.length]
  }
  // Four verses match. A limit of 0 cuts none of them off, a negative one becomes 1 and a negative
  // offset 0. The total is counted for the first page alone: at offsets 1 and 3 it is 0, while 4 -
  // 1 = 3 and 4 - 3 = 1 verses are still found.
  expect([page(0, 0), page(-5, -3), page(1000, 1), page(2, 3)]).toEqual([
    [4, 4],
    [4, 1],
    [0, 3],
    [0, 1],
  ])
  expect(searchBibleVerses('CUVSO', '  ')).toEqual({ total: 0, results: [] })
  // 8 times 1500 is 12,000 characters, and even that gives an empty answer instead of an error.
  expect(searchBibleVerses('CUVSO', 'chapter '.repeat(1500))).toEqual({ total: 0, results: [] })
})

// '有光' is found across the note between its two characters, and '注' inside that note. Words parted
// by a blank may stand in either order but must share a verse: '儿子' and '神差' are both in 17, while
// '儿子' and '世人' are in different ones. A comma alone leaves no letters to look for.
test.each([
  ['神愛世人', [16]],
  ['神 差，他的兒子', [17]],
  ['有光', [18]],
  ['注', [18]],
  ['世_神 or LOVE, and', [3]],
  ['儿子 神差', [17]],
  ['儿子 世人', []],
  ['，', []],
])('script, marks and emphasis don’t count for "%s"', (keyword, found) => {
  expect(searchBibleVerses('CUVSO', keyword).results.map((hit) => hit.verse)).toEqual(found)
})

test('joined verses are read by either number', () => {
  // One row holds 29 and 30, so a question for 30 has to find the row numbered 29.
  const joined = [{ ...verse(1, 24, 29, '利百加有一个哥哥'), lastVerse: 30 }, verse(1, 24, 31, '便对他说')]
  writeBibleVersion(getDownloadedBibleDbPath('RCUV'), { info: {}, books, verses: joined })
  const ask = { version: 'RCUV', book: '创世记', chapter: 24 }
  const numbers = (found: readonly BibleVerse[]) => found.map(({ Verse, LastVerse }) => [Verse, LastVerse])
  expect(numbers(getBibleVerses({ ...ask, verseStart: 30, verseEnd: 31 }))).toEqual([
    [29, 30],
    [31, undefined],
  ])
  expect(numbers(getBibleVersesByList('RCUV', '创世记', 24, [30]))).toEqual([[29, 30]])
  expect(numbers(getBibleVersesByList('RCUV', '创世记', 24, [28]))).toEqual([])
  expect(searchBibleVerses('RCUV', '哥哥').results).toMatchObject([{ verse: 29, lastVerse: 30 }])
})

test('shipped versions win over added ones, and only added ones can be deleted', () => {
  const added = { info: { chineseName: '我们的译本' }, books, verses: verses.slice(0, 1) }
  // The added CUVSO has one verse of John 3 and the shipped one three, so the number of verses
  // tells which file was read.
  for (const code of ['CUVSO', 'RCUV']) writeBibleVersion(getDownloadedBibleDbPath(code), added)
  // Without the file of names beside it, a version goes by its code.
  rmSync(getDownloadedBibleDbPath('RCUV').replace('.db', '.json'))
  // What is left of an unfinished writing must not show up in the list as KJV.
  writeFileSync(`${getDownloadedBibleDbPath('KJV')}.tmp`, 'half')
  expect(getBibleVersions()).toEqual([
    { id: 'CUVSO', name: '和合本', language: 'zh', downloaded: true },
    { id: 'RCUV', name: 'RCUV', language: 'zh', downloaded: true },
  ])
  expect(getAvailableBibles().map(({ code, bundled }) => [code, bundled])).toContainEqual(['CUVSO', true])
  expect(getChapterVerses('CUVSO', '约', 3)).toHaveLength(3)
  expect(getChapterVerses('RCUV', '约', 3)).toHaveLength(1)

  expect(deleteBibleVersion('RCUV')).toBe(true)
  expect(getChapterVerses('RCUV', '约', 3)).toEqual([])
  // The first call removes the added copy; the second finds just the shipped one and refuses.
  expect([deleteBibleVersion('CUVSO'), deleteBibleVersion('CUVSO')]).toEqual([true, false])
  expect(getChapterVerses('CUVSO', '约', 3)).toHaveLength(3)
})

test('the catalogue names versions and offers what is not here', () => {
  ensureCloudResourcesTable()
  const offer = (code: string, size: number | null, metadata: object | null) => ({
    id: `bible-${code}`,
    resourceType: 'bible' as const,
    filename: `${code}.db`,
    downloadUrl: '',
    checksum: null,
    size,
    metadataJson: metadata && JSON.stringify(metadata),
    stylePresetsJson: null,
    catalogVersion: 1,
    spaceId: null,
  })
  // OLD has no metadata and falls back to its code and to 'zh'. The name of CUVSO differs from the
  // one in its own file, which shows that the catalogue's wins.
  upsertCloudResources([
    offer('WEB', 5, {
      code: 'WEB',
      chineseName: '世界英文圣经',
      language: 'en',
      scope: 'full',
      bookCount: 66,
    }),
    offer('OLD', null, null),
    offer('CUVSO', 7, { code: 'CUVSO', chineseName: '和合本（简体）' }),
  ])
  expect(getBibleVersions()).toEqual([
    { id: 'CUVSO', name: '和合本（简体）', language: 'zh', downloaded: true },
    { id: 'WEB', name: '世界英文圣经', language: 'en', downloaded: false },
    { id: 'OLD', name: 'OLD', language: 'zh', downloaded: false },
  ])
  const [here, ...offered] = getAvailableBibles()
  expect(here).toMatchObject({ code: 'CUVSO', downloaded: true, bundled: true, size: 7 })
  expect(offered).toContainEqual({
    code: 'WEB',
    chineseName: '世界英文圣经',
    englishName: 'WEB',
    language: 'en',
    scope: 'full',
    bookCount: 66,
    size: 5,
    downloaded: false,
    bundled: false,
  })

  writeBibleVersion(getDownloadedBibleDbPath('WEB'), { info: {}, books, verses })
  // Marked as downloaded first, so that the last expectation sees the deletion turn the status
  // back and clear the path.
  updateCloudResourceStatus('bible-WEB', 'downloaded', getDownloadedBibleDbPath('WEB'))
  expect(deleteBibleVersion('WEB')).toBe(true)
  expect(getCloudResource('bible-WEB')).toMatchObject({ downloadStatus: 'available', localPath: null })
})

test.each(['../secret', '..', '', 'a\\b', 'C:x'])('the code "%s" reaches no file', (code) => {
  // `deleteBibleVersion` logs an error when a file can't be removed; silence means that the code
  // was turned away before that.
  const error = vi.spyOn(console, 'error')
  const secret = join(folder, 'user', 'secret.db')
  writeBibleVersion(secret, { info: {}, books, verses })
  expect(deleteBibleVersion(code)).toBe(false)
  expect(getBibleBooks(code)).toEqual([])
  expect(existsSync(secret)).toBe(true)
  expect(error).not.toHaveBeenCalled()
})
