/*
 * Answers questions about Bible versions, each of them a database file of its own, with rows
 * reshaped into the records of the bridge. Lists of versions join the files on this computer with
 * what the catalogue offers. Reading goes from the code of a version through `read` to an open
 * database and, for verses, on to `readVerses`; a missing version or book gives an empty list.
 * Searches go to a worker that gets the path of the file, so a deletion has to end its work and
 * close the connection here first.
 */
import { existsSync, rmSync } from 'node:fs'
import type { Database } from 'better-sqlite3-multiple-ciphers'
import type {
  AvailableBible,
  BibleBook,
  BibleSearchResult,
  BibleVerseQuery,
  BibleVersion,
  ScriptureVerse,
} from '../../bridge/records'
import { closeDb, openDb } from '../db/gateway'
import { ensureCloudResourcesTable, updateCloudResourceStatus } from '../resources/cloud-rows'
import { QueryWorker } from '../workers/query-worker'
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
import { type BookRow, holdsVerse, removeMarks, shortNameOf, type VerseRow } from './bible-rows'
import { NOTHING_FOUND, parseSearchKeyword, type VerseSearch } from './bible-search'

/**
 * A variable with any text in it counts as set, so '0' turns the messages on as well.
 */
const log = (...values: unknown[]) => {
  if (process.env.QZ_BIBLE_DEBUG) console.log('[Bible Service]', ...values)
}

/** What is on this computer, then what can be fetched. */
export function getBibleVersions(): BibleVersion[] {
  const offered = listOfferedBibles()
  const local = listLocalVersions()
  // `||` also replaces an empty name by the code, while the default language steps in just for a
  // missing one.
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

/**
 * A code that is both on this computer and in the catalogue is listed once. Downloaded versions
 * come first, and within the two groups the Chinese name decides.
 */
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
      BookAbbName: shortNameOf(row),
      ChapterCount: row.chapterCount,
    }))
  })
}

/**
 * The book goes by its full name alone. An unknown one leaves the id undefined, for which
 * `readVerses` answers an empty list.
 */
export function getBibleVerses(query: BibleVerseQuery): ScriptureVerse[] {
  const { version, book, chapter, verseStart, verseEnd } = query
  return read(version, [], (db) => {
    const bookId = db
      .prepare<[string], number>('SELECT bookId FROM bible_books WHERE bookName = ?')
      .pluck()
      .get(book)
    // A row counts when its numbers overlap the range: 29 and 30 printed as one are found for 30
    // to 31, because 29 <= 31 and 30 >= 30.
    return readVerses(
      db,
      bookId,
      chapter,
      ({ Verse, LastVerse }) => Verse <= verseEnd && (LastVerse ?? Verse) >= verseStart,
    )
  })
}

/** The book goes by its full or its short name. */
export function getChapterVerses(version: string, book: string, chapter: number): ScriptureVerse[] {
  return read(version, [], (db) => readVerses(db, findBookId(db, book), chapter))
}

/**
 * The answer follows the chapter, not the order of `verses`. A joined row comes once, even when
 * two of its numbers are asked for.
 */
export function getBibleVersesByList(
  version: string,
  book: string,
  chapter: number,
  verses: readonly number[],
): ScriptureVerse[] {
  if (verses.length === 0) return []
  return read(version, [], (db) => {
    const found = readVerses(db, findBookId(db, book), chapter, (row) =>
      verses.some((number) => holdsVerse(row, number)),
    )
    // Chosen verses don't make paragraphs.
    return found.map(({ ParagraphStart: _, ...verse }) => verse)
  })
}

export { parseSearchKeyword }

/**
 * One worker serves all versions, since the path of the database goes along with the question.
 */
const searchWorker = new QueryWorker<VerseSearch, BibleSearchResult>(
  'bible-search-worker',
  20_000,
  'Bible search',
  'Bible Service',
)

/**
 * The first search of a version reads it whole, which would hold up a key press: a thread of its own does it. A search
 * for nothing lets it begin, and nobody waits for that.
 */
export async function searchBible(
  version: string,
  keyword: string,
  limit?: number,
  offset?: number,
): Promise<BibleSearchResult> {
  const dbPath = resolveBibleDbFile(version)
  if (!dbPath) return NOTHING_FOUND
  const answer = searchWorker.ask({ dbPath, keyword, limit, offset })
  if (keyword.trim()) return (await answer)[0]
  // Nobody awaits this answer, so a failure has to be caught here or it would become an unhandled
  // rejection.
  answer.catch((error) => console.warn('[Bible Service] Not ready for searches:', error))
  return NOTHING_FOUND
}

/** Shipped versions stay; false when there is nothing to delete or the file can't be removed. */
export function deleteBibleVersion(version: string): boolean {
  const dbPath = getDownloadedBibleDbPath(version)
  // The code is checked first, so that no path made from a bad one is looked up on the disk.
  if (!isVersionCode(version) || !existsSync(dbPath)) return false
  // This connection and the worker may both hold the file, and Windows deletes no open file.
  closeDb(dbPath)
  searchWorker.dispose()
  try {
    // If this fails, the file of names is still there and the version stays whole. `force` below
    // is for versions without such a file.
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

/** A version that isn't on this computer has nothing to read. */
function read<Result>(version: string, nothing: Result, query: (db: Database) => Result): Result {
  // The connection isn't closed after the query, which is why a deletion has to do it.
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

/** The verses of a chapter among whose numbers is a wanted one. */
function readVerses(
  db: Database,
  bookId: number | undefined,
  chapter: number,
  isWanted: (verse: VerseRow) => boolean = () => true,
): ScriptureVerse[] {
  if (bookId === undefined) return []
  // The choice is made here and not in SQL: `writeBibleVersion` leaves out the columns `LastVerse`
  // and `ParagraphStart` where no verse needs them, and a query that names a missing column fails.
  // Spreading null, undefined or 0 adds nothing, so the two fields are absent where they don't
  // apply.
  return db
    .prepare<unknown[], VerseRow>('SELECT * FROM bible_verses WHERE Book = ? AND Chapter = ? ORDER BY Verse')
    .all(bookId, chapter)
    .filter(isWanted)
    .map(({ Book, Chapter, Verse, LastVerse, Scripture, ParagraphStart }) => ({
      Book,
      Chapter,
      Verse,
      ...(LastVerse && { LastVerse }),
      Scripture: removeMarks(Scripture),
      ...(ParagraphStart && { ParagraphStart }),
    }))
}
