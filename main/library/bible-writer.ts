import { mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { closeDb, openDb } from '../db/gateway'
import { type BibleVersionInfo, getInfoPath } from './bible-files'

export interface BibleText {
  readonly info: BibleVersionInfo
  readonly books: readonly BookEntry[]
  readonly verses: readonly VerseEntry[]
}

export interface BookEntry {
  /** 1 to 66, in the order of the Protestant canon */
  readonly number: number
  readonly name: string
  readonly shortName: string | null
  readonly chapterCount: number
}

export interface VerseEntry {
  /** book number */
  readonly book: number
  readonly chapter: number
  readonly verse: number
  /** higher than the verse's own number where the printed text joins several */
  readonly lastVerse?: number
  readonly text: string
  readonly startsParagraph?: boolean
}

/** Makes the database of a version, and beside it the small file with its names. */
export function writeBibleVersion(dbPath: string, { info, books, verses }: BibleText): void {
  mkdirSync(dirname(dbPath), { recursive: true })
  // Under another ending until it is complete, so that half a Bible is never offered.
  const unfinished = `${dbPath}.tmp`
  rmSync(unfinished, { force: true })
  const hasParagraphs = verses.some((verse) => verse.startsParagraph)
  const joinsVerses = verses.some(isJoined)
  const db = openDb(unfinished, false)
  try {
    db.exec(`
      CREATE TABLE bible_books (
        bookId INTEGER PRIMARY KEY, bookName TEXT NOT NULL, bookAbbName TEXT, chapterCount INTEGER NOT NULL
      );
      CREATE TABLE bible_verses (
        Book INTEGER NOT NULL, Chapter INTEGER NOT NULL, Verse INTEGER NOT NULL, Scripture TEXT NOT NULL,
        ${joinsVerses ? 'LastVerse INTEGER,' : ''}
        ${hasParagraphs ? 'ParagraphStart INTEGER,' : ''}
        PRIMARY KEY (Book, Chapter, Verse)
      ) WITHOUT ROWID`)
    const addBook = db.prepare('INSERT INTO bible_books VALUES (?, ?, ?, ?)')
    const columns = 4 + Number(joinsVerses) + Number(hasParagraphs)
    const addVerse = db.prepare(`INSERT INTO bible_verses VALUES (${Array(columns).fill('?').join(', ')})`)
    db.transaction(() => {
      for (const { number, name, shortName, chapterCount } of books) {
        addBook.run(number, name, shortName, chapterCount)
      }
      for (const entry of verses) {
        addVerse.run(
          [entry.book, entry.chapter, entry.verse, entry.text],
          joinsVerses ? [isJoined(entry) ? entry.lastVerse : null] : [],
          hasParagraphs ? [entry.startsParagraph ? 1 : 0] : [],
        )
      }
    })()
  } finally {
    closeDb(unfinished)
  }
  // Windows replaces no file that is open.
  closeDb(dbPath)
  renameSync(unfinished, dbPath)
  const bookCount = new Set(verses.map(({ book }) => book)).size
  const scope = bookCount === books.length ? 'full' : 'partial'
  writeFileSync(getInfoPath(dbPath), JSON.stringify({ ...info, scope, bookCount }))
}

const isJoined = ({ verse, lastVerse = verse }: VerseEntry) => lastVerse > verse
