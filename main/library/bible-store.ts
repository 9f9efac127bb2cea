import { existsSync, rmSync } from 'node:fs'
import type { Database } from 'better-sqlite3-multiple-ciphers'
import type {
  AvailableBible,
  BibleBook,
  BibleSearchHit,
  BibleSearchResult,
  BibleVerseQuery,
  BibleVersion,
  ScriptureVerse,
} from '../../bridge/records'
import { closeDb, openDb } from '../db/gateway'
import { ensureCloudResourcesTable, updateCloudResourceStatus } from '../resources/cloud-rows'
import { getBibleCatalogueId, listOfferedBibles, type OfferedBible } from './bible-catalogue'
import {
  type BibleVersionInfo,
  getDownloadedBibleDbPath,
  getInfoPath,
  isVersionCode,
  listBundledVersions,
  listLocalVersions,
  readVersionInfo,
  resolveBibleDbFile,
} from './bible-files'

const DEFAULT_PAGE = 100
const LARGEST_PAGE = 500

const NOTHING_FOUND: BibleSearchResult = { total: 0, results: [] }

const log = (...values: unknown[]) => {
  if (process.env.QZ_BIBLE_DEBUG) console.log('[Bible Service]', ...values)
}

/** What is on this computer, then what can be fetched. */
export function getBibleVersions(): BibleVersion[] {
  const offered = listOfferedBibles()
  const local = listLocalVersions()
  const toVersion = (id: string, { chineseName, language = 'zh' }: BibleVersionInfo, downloaded: boolean) => {
    return { id, name: chineseName || id, language, downloaded }
  }
  const versions = [
    ...local.map((id) => {
      const info = describeVersion(id, offered)
      log(info.chineseName ? `${id} -> ${info.chineseName}` : `${id} -> (未找到中文名，使用代码)`)
      return toVersion(id, info, true)
    }),
    ...[...offered]
      .filter(([id]) => !local.includes(id))
      .map(([id, version]) => toVersion(id, version, false)),
  ]
  log('返回版本列表:', versions)
  return versions
}

export function getAvailableBibles(): AvailableBible[] {
  const offered = listOfferedBibles()
  const bundled = new Set(listBundledVersions())
  const local = new Set(listLocalVersions())
  return [...new Set([...local, ...offered.keys()])]
    .map((code) => {
      const { chineseName, englishName, language = 'zh', ...more } = describeVersion(code, offered)
      const names = { chineseName: chineseName || code, englishName: englishName || code }
      return { ...more, code, ...names, language, downloaded: local.has(code), bundled: bundled.has(code) }
    })
    .sort((a, b) => Number(b.downloaded) - Number(a.downloaded) || a.chineseName.localeCompare(b.chineseName))
}

/** The catalogue knows best what a version is called; one that it doesn't list tells it itself. */
const describeVersion = (code: string, offered: ReadonlyMap<string, OfferedBible>): Partial<OfferedBible> =>
  offered.get(code) ?? readVersionInfo(code)

export function getBibleBooks(version: string): BibleBook[] {
  return read(version, [], (db) => {
    const rows = db.prepare<[], BookRow>('SELECT * FROM bible_books ORDER BY bookId').all()
    return rows.map((row) => ({
      BookNumber: row.bookId,
      BookName: row.bookName,
      BookAbbName: shortName(row),
      ChapterCount: row.chapterCount,
    }))
  })
}

export function getBibleVerses(query: BibleVerseQuery): ScriptureVerse[] {
  const { version, book, chapter, verseStart, verseEnd } = query
  return read(version, [], (db) => {
    const bookId = db
      .prepare<[string], number>('SELECT bookId FROM bible_books WHERE bookName = ?')
      .pluck()
      .get(book)
    return readVerses(db, bookId, chapter, 'AND Verse BETWEEN ? AND ?', [verseStart, verseEnd])
  })
}

/** The book goes by its full or its short name. */
export function getChapterVerses(version: string, book: string, chapter: number): ScriptureVerse[] {
  return read(version, [], (db) => readVerses(db, findBookId(db, book), chapter))
}

export function getBibleVersesByList(
  version: string,
  book: string,
  chapter: number,
  verses: readonly number[],
): ScriptureVerse[] {
  if (verses.length === 0) return []
  return read(version, [], (db) => {
    const condition = `AND Verse IN (${verses.map(() => '?').join(', ')})`
    const found = readVerses(db, findBookId(db, book), chapter, condition, verses)
    // Chosen verses don't make paragraphs.
    return found.map(({ ParagraphStart: _, ...verse }) => verse)
  })
}

/** "love AND light" asks for both words, "love OR light" for any; everything else is one text. */
export function parseSearchKeyword(keyword: string) {
  const term = keyword.trim()
  const allOf = term.split(/\s+and\s+/i)
  const anyOf = term.split(/\s+or\s+/i)
  const [parts, link] = allOf.length > 1 ? [allOf, ' AND '] : [anyOf, ' OR ']
  return {
    condition: `(${parts.map(() => 'Scripture LIKE ?').join(link)})`,
    parameters: parts.map((part) => `%${part.trim()}%`),
  }
}

export function searchBibleVerses(
  version: string,
  keyword: string,
  limit = 0,
  offset = 0,
): BibleSearchResult {
  if (!keyword.trim()) return NOTHING_FOUND
  return read(version, NOTHING_FOUND, (db) => {
    const { condition, parameters } = parseSearchKeyword(keyword)
    const pageSize = Math.min(Math.max(limit || DEFAULT_PAGE, 1), LARGEST_PAGE)
    const start = Math.max(offset || 0, 0)
    const count = db.prepare<string[], number>(`SELECT COUNT(*) FROM bible_verses WHERE ${condition}`).pluck()
    const page = db.prepare<unknown[], BookRow & VerseRow>(`
      SELECT * FROM bible_verses JOIN bible_books ON bookId = Book
      WHERE ${condition} ORDER BY bookId, Chapter, Verse LIMIT ? OFFSET ?`)
    return {
      // Counting reads the whole Bible; whoever turns the page knows the number already.
      total: start === 0 ? (count.get(...parameters) ?? 0) : 0,
      results: page.all(...parameters, pageSize, start).map(toSearchHit),
    }
  })
}

/** Shipped versions stay; false when there is nothing to delete or the file can't be removed. */
export function deleteBibleVersion(version: string): boolean {
  const dbPath = getDownloadedBibleDbPath(version)
  if (!isVersionCode(version) || !existsSync(dbPath)) return false
  closeDb(dbPath)
  try {
    rmSync(dbPath)
    rmSync(getInfoPath(dbPath), { force: true })
  } catch (error) {
    console.error(`[Bible Service] Failed to delete ${version}:`, error)
    return false
  }
  ensureCloudResourcesTable()
  updateCloudResourceStatus(getBibleCatalogueId(version), 'available', null)
  return true
}

interface BookRow {
  readonly bookId: number
  readonly bookName: string
  readonly bookAbbName: string | null
  readonly chapterCount: number
}

interface VerseRow {
  readonly Book: number
  readonly Chapter: number
  readonly Verse: number
  readonly Scripture: string
  /** only in versions that know their paragraphs */
  readonly ParagraphStart?: number | null
}

/** A version that isn't on this computer has nothing to read. */
function read<Result>(version: string, nothing: Result, query: (db: Database) => Result): Result {
  const dbPath = resolveBibleDbFile(version)
  return dbPath ? query(openDb(dbPath)) : nothing
}

function findBookId(db: Database, book: string): number | undefined {
  return db
    .prepare<[string, string], number>(
      'SELECT bookId FROM bible_books WHERE bookName = ? OR bookAbbName = ? ORDER BY bookId',
    )
    .pluck()
    .get(book, book)
}

function readVerses(
  db: Database,
  bookId: number | undefined,
  chapter: number,
  condition = '',
  parameters: readonly number[] = [],
): ScriptureVerse[] {
  if (bookId === undefined) return []
  return db
    .prepare<unknown[], VerseRow>(
      `SELECT * FROM bible_verses WHERE Book = ? AND Chapter = ? ${condition} ORDER BY Verse`,
    )
    .all(bookId, chapter, ...parameters)
    .map(({ Book, Chapter, Verse, Scripture, ParagraphStart }) => ({
      Book,
      Chapter,
      Verse,
      Scripture: removeMarks(Scripture),
      ...(ParagraphStart && { ParagraphStart }),
    }))
}

function toSearchHit(row: BookRow & VerseRow): BibleSearchHit {
  return {
    bookNumber: row.bookId,
    bookName: row.bookName,
    bookAbbName: shortName(row),
    chapter: row.Chapter,
    verse: row.Verse,
    scripture: removeMarks(row.Scripture),
  }
}

const shortName = ({ bookAbbName, bookName }: BookRow) => bookAbbName || (([...bookName][0] ?? '') as string)

/** Some versions carry translators' marks inside the text. */
const removeMarks = (scripture: string) => scripture.replace(/<m>.*?<\/m>/g, '')
