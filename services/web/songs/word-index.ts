import type { Database } from 'better-sqlite3-multiple-ciphers'
import { toPlainWords } from '../../../bridge/plain-words'
import { countSlips } from './slips'

/** What people remember of a song. */
export interface SongWords {
  readonly id: number
  readonly title: string
  /** its other names, parted by semicolons */
  readonly otherTitles: string | null
  readonly lyrics: string | null
  readonly author: string | null
}

/** The parameters of a statement with SONG_PLACES. */
export const toPlaceParameters = (words: string) => ({
  words,
  wholeName: `%|${words}|%`,
  beginning: `${words}%`,
  anywhere: `%${words}%`,
})

export interface FoundSong {
  readonly id: number
  readonly via: 'title' | 'first line' | 'lyrics' | 'author'
}

/**
 * Lays the songs' plain words beside an open database. They live as long as the connection and never reach its file.
 * A database that is only read can have them, too.
 */
export function writeWordIndex(db: Database, songs: Iterable<SongWords>): void {
  db.pragma('temp_store = MEMORY')
  db.exec(`
    DROP TABLE IF EXISTS temp.song_words;
    CREATE TEMP TABLE song_words (id INTEGER PRIMARY KEY, title TEXT, names TEXT, lyrics TEXT, author TEXT)`)
  const add = db.prepare('INSERT INTO temp.song_words VALUES (?, ?, ?, ?, ?)')
  db.transaction(() => {
    for (const { id, title, otherTitles, lyrics, author } of songs) {
      const names = [title, ...(otherTitles?.split(/[;；]/) ?? [])].map(toPlainWords)
      add.run(id, names[0], `|${names.join('|')}|`, toPlainWords(lyrics ?? ''), toPlainWords(author ?? ''))
    }
  })()
}

/**
 * The place of each song in a search for plain words, among which "%" stands for any letters and "_" for any one: a
 * title comes before a first line, that before a word in the middle, and whole titles come first. Songs without the
 * words have none.
 */
export const SONG_PLACES = `(
  SELECT id, title AS words, CASE
    WHEN names LIKE @anywhere THEN CASE
      WHEN title LIKE @words THEN 0
      WHEN names LIKE @wholeName THEN 1
      WHEN title LIKE @beginning THEN 2
      WHEN title LIKE @anywhere THEN 3
      ELSE 4 END
    WHEN lyrics LIKE @beginning THEN 5
    WHEN lyrics LIKE @anywhere THEN 6
    WHEN author LIKE @anywhere THEN 7
  END AS place FROM temp.song_words)`

const BEHIND_TITLES = ['first line', 'lyrics', 'author'] as const

/** The songs with these plain words; when there are none, those that nearly have them. */
export function findByWords(db: Database, words: string): FoundSong[] {
  if (!words) return []
  const found = db
    .prepare<object, { id: number; place: number }>(
      `SELECT id, place FROM ${SONG_PLACES} WHERE place IS NOT NULL ORDER BY place, words, id`,
    )
    .all(toPlaceParameters(words))
    .map(({ id, place }): FoundSong => ({ id, via: BEHIND_TITLES[place - 5] ?? 'title' }))
  return found.length > 0 ? found : findByNearWords(db, words)
}

/** For words that were mistyped or half forgotten: the songs with the fewest slips first, names before lyrics. */
export function findByNearWords(db: Database, words: string): FoundSong[] {
  const songs = db
    .prepare<[], { id: number; names: string; lyrics: string }>(
      'SELECT id, names, lyrics FROM temp.song_words',
    )
    .all()
  return songs
    .flatMap(({ id, names, lyrics }) => {
      const [inNames, inLyrics] = [countSlips(names, words), countSlips(lyrics, words)]
      if (inNames !== null && inNames <= (inLyrics ?? inNames))
        return { id, via: 'title' as const, slips: inNames }
      return inLyrics === null ? [] : { id, via: 'lyrics' as const, slips: inLyrics }
    })
    .sort(
      (one, other) =>
        one.slips - other.slips || Number(one.via === 'lyrics') - Number(other.via === 'lyrics'),
    )
    .map(({ id, via }) => ({ id, via }))
}
