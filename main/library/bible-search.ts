import type { Database } from 'better-sqlite3-multiple-ciphers'
import { toPlainPattern, toPlainWords } from '../../bridge/plain-words'
import type { BibleSearchHit, BibleSearchResult } from '../../bridge/records'
import { countSlips } from '../../bridge/slips'
import { openDb } from '../db/gateway'
import { type BookRow, removeMarks, shortNameOf, type VerseRow } from './bible-rows'
import { keepWords } from './kept-words'

export interface VerseSearch {
  readonly dbPath: string
  readonly keyword: string
  readonly limit?: number
  readonly offset?: number
}

const DEFAULT_PAGE = 100
const LARGEST_PAGE = 500
/** More than any verse has. Whoever pastes a whole chapter would ask for more than the database can look for at once. */
const MOST_WORDS = 100

export const NOTHING_FOUND: BibleSearchResult = { total: 0, results: [] }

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

function toQuery(keyword: string) {
  const { condition, parameters } = parseSearchKeyword(keyword)
  return { condition, words: parameters.map(toPlainPattern) }
}

/** The same Chinese version is printed with either name of God, and people know it by heart with theirs. */
const inOtherEdition = (text: string) =>
  text.includes('上帝') ? text.replaceAll('上帝', '神') : text.replaceAll('神', '上帝')

/**
 * Verses with these words, in either script and whatever marks stand between them. When they follow one another nowhere,
 * those that have each of them: "信心 行为". And when there are none either, those that nearly have them.
 */
export function searchVerses({ dbPath, keyword, limit = 0, offset = 0 }: VerseSearch): BibleSearchResult {
  const db = openDb(dbPath)
  keepWords(db, () => writePlainVerses(db))
  const query = [keyword, inOtherEdition(keyword)]
    .flatMap((text) => [text, text.trim().split(/\s+/).slice(0, MOST_WORDS).join(' AND ')])
    .map(toQuery)
    // A mark alone would stand for every verse.
    .filter(({ words }) => !words.some((pattern) => /^[%_]*$/.test(pattern)))
    .find(({ condition, words }) =>
      db.prepare(`SELECT 1 FROM temp.plain_verses WHERE ${condition} LIMIT 1`).get(...words),
    )
  const pageSize = Math.min(Math.max(limit || DEFAULT_PAGE, 1), LARGEST_PAGE)
  const start = Math.max(offset || 0, 0)
  if (!query) return searchNearVerses(db, toPlainWords(keyword), pageSize, start)
  const { condition, words } = query
  const count = db
    .prepare<string[], number>(`SELECT COUNT(*) FROM temp.plain_verses WHERE ${condition}`)
    .pluck()
  const page = db.prepare<unknown[], BookRow & VerseRow>(`
    SELECT * FROM (SELECT Book, Chapter, Verse FROM temp.plain_verses WHERE ${condition})
    JOIN bible_verses USING (Book, Chapter, Verse) JOIN bible_books ON bookId = Book
    ORDER BY bookId, Chapter, Verse LIMIT ? OFFSET ?`)
  return {
    // Whoever turns the page knows the number already.
    total: start === 0 ? (count.get(...words) ?? 0) : 0,
    results: page.all(...words, pageSize, start).map(toSearchHit),
  }
}

/** For words that were mistyped or half forgotten, as "我是道路真理生命". The fewest slips come first. */
function searchNearVerses(db: Database, words: string, pageSize: number, start: number): BibleSearchResult {
  if (!words) return NOTHING_FOUND
  const near = db
    .prepare<[], VerseRow>('SELECT * FROM temp.plain_verses')
    .all()
    .flatMap(({ Scripture, ...place }) => {
      const slips = countSlips(Scripture, words)
      return slips === null ? [] : [{ ...place, slips }]
    })
    .sort((one, other) => one.slips - other.slips)
  const verse = db.prepare<number[], BookRow & VerseRow>(
    'SELECT * FROM bible_verses JOIN bible_books ON bookId = Book WHERE Book = ? AND Chapter = ? AND Verse = ?',
  )
  return {
    total: start === 0 ? near.length : 0,
    results: near.slice(start, start + pageSize).flatMap(({ Book, Chapter, Verse }) => {
      const row = verse.get(Book, Chapter, Verse)
      return row ? [toSearchHit(row)] : []
    }),
  }
}

/** They live as long as the connection: versions come from elsewhere, and their files are never written. */
function writePlainVerses(db: Database): void {
  const verses = db.prepare<[], VerseRow>('SELECT Book, Chapter, Verse, Scripture FROM bible_verses').all()
  db.pragma('temp_store = MEMORY')
  db.exec(`
    DROP TABLE IF EXISTS temp.plain_verses;
    CREATE TEMP TABLE plain_verses (
      Book INTEGER, Chapter INTEGER, Verse INTEGER, Scripture TEXT, PRIMARY KEY (Book, Chapter, Verse)
    ) WITHOUT ROWID`)
  const add = db.prepare('INSERT OR IGNORE INTO temp.plain_verses VALUES (?, ?, ?, ?)')
  db.transaction(() => {
    for (const { Book, Chapter, Verse, Scripture } of verses) {
      add.run(Book, Chapter, Verse, toSearchedWords(Scripture))
    }
  })()
}

/** As the verse is shown, and with the translators' marks, which are searched, too. */
function toSearchedWords(scripture: string): string {
  if (!scripture.includes('<')) return toPlainWords(scripture)
  const texts = [removeMarks(scripture), scripture].map((text) => toPlainWords(text.replace(/<[^>]*>/g, '')))
  return [...new Set(texts)].join('|')
}

function toSearchHit(row: BookRow & VerseRow): BibleSearchHit {
  return {
    bookNumber: row.bookId,
    bookName: row.bookName,
    bookAbbName: shortNameOf(row),
    chapter: row.Chapter,
    verse: row.Verse,
    ...(row.LastVerse && { lastVerse: row.LastVerse }),
    scripture: removeMarks(row.Scripture),
  }
}
