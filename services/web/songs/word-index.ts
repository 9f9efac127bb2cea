import type { Database } from 'better-sqlite3-multiple-ciphers'
import { toPlainWords } from '../../../bridge/plain-words'
import { countSlips } from '../../../bridge/slips'
import { findOtherNames } from './occasions'

/** What people remember of a song. */
export interface SongWords {
  readonly id: number
  readonly title: string
  /** its other names, parted by semicolons */
  readonly otherTitles: string | null
  readonly lyrics: string | null
  readonly author: string | null
  /** what it is about and when it is sung */
  readonly keywords: readonly string[]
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
  readonly via: 'title' | 'first line' | 'lyrics' | 'author' | 'keyword'
}

/**
 * Lays the songs' plain words beside an open database. They live as long as the connection and never reach its file.
 * A database that is only read can have them, too.
 */
export function writeWordIndex(db: Database, songs: Iterable<SongWords>): void {
  db.pragma('temp_store = MEMORY')
  db.exec(`
    DROP TABLE IF EXISTS temp.song_words;
    CREATE TEMP TABLE song_words (id INTEGER PRIMARY KEY, title TEXT, names TEXT, lyrics TEXT, author TEXT,
      keywords TEXT, occasions TEXT, occasions_abroad TEXT)`)
  const add = db.prepare('INSERT INTO temp.song_words VALUES (?, ?, ?, ?, ?, ?, ?, ?)')
  db.transaction(() => {
    for (const { id, title, otherTitles, lyrics, author, keywords } of songs) {
      const names = [title, ...(otherTitles?.split(/[;；]/) ?? [])].map(toPlainWords)
      const others = [lyrics ?? '', author ?? ''].map(toPlainWords)
      const plainKeywords = keywords.map(toPlainWords)
      const { alike, abroad } = findOtherNames(plainKeywords)
      add.run(id, names[0], list(names), ...others, plainKeywords.join('|'), list(alike), list(abroad))
    }
  })()
}

const list = (words: readonly string[]) => `|${words.join('|')}|`

/** The place of songs that only their keywords find, and all behind it. */
export const BY_KEYWORD = 8

/**
 * The place of each song in a search for plain words, among which "%" stands for any letters and "_" for any one: a
 * title comes before a first line, that before a word in the middle, and whole titles come first. Keywords come last.
 * Songs without the words have none.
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
    WHEN keywords LIKE @anywhere OR occasions LIKE @wholeName THEN ${BY_KEYWORD}
    WHEN occasions_abroad LIKE @wholeName THEN ${BY_KEYWORD + 1}
  END AS place FROM temp.song_words)`

const BEHIND_TITLES = ['first line', 'lyrics', 'author', 'keyword', 'keyword'] as const

/** What was typed, word by word, as it is compared. */
export const toPlainParts = (typed: string): string[] =>
  typed
    .split(/[^\p{L}\p{M}\p{N}]+/u)
    .map(toPlainWords)
    .filter(Boolean)

/** The songs in which these words follow one another; when there are none, those that nearly have them. */
export function findByWords(db: Database, parts: readonly string[]): FoundSong[] {
  const words = parts.join('')
  if (!words) return []
  const places = db
    .prepare<object, { id: number; place: number }>(
      `SELECT id, place FROM ${SONG_PLACES} WHERE place IS NOT NULL ORDER BY place, words, id`,
    )
    .all(toPlaceParameters(words))
  const found = places.map(({ id, place }): FoundSong => ({ id, via: BEHIND_TITLES[place - 5] ?? 'title' }))
  return found.some(({ via }) => via !== 'keyword') ? found : findByNearWords(db, parts, found)
}

/** Songs with the words first, then those that mean the same; what only a keyword names comes last. Each song once. */
export function withMeanings<Song>(
  byWords: readonly Song[],
  byMeaning: readonly Song[],
  read: (song: Song) => { readonly id: number; readonly via?: unknown },
): Song[] {
  const isByKeyword = (song: Song) => read(song).via === 'keyword'
  const songs = new Map<number, Song>()
  for (const song of [
    ...byWords.filter((song) => !isByKeyword(song)),
    ...byMeaning,
    ...byWords.filter(isByKeyword),
  ])
    if (!songs.has(read(song).id)) songs.set(read(song).id, song)
  return [...songs.values()]
}

interface PlainSong {
  readonly id: number
  readonly title: string
  readonly names: string
  readonly lyrics: string
  readonly author: string
}

/**
 * For words that were mistyped or half forgotten: songs with each word in the title, then those that were found by their
 * keywords, in which nothing is mistyped, those with a slip or two, those whose name the words begin with, and those with
 * each word somewhere.
 */
export function findByNearWords(
  db: Database,
  parts: readonly string[],
  byKeyword: readonly FoundSong[] = [],
): FoundSong[] {
  const songs = db
    .prepare<[], PlainSong>('SELECT id, title, names, lyrics, author FROM temp.song_words')
    .all()
  const words = parts.join('')
  const withEachWord = findWithEachWord(songs, parts)
  const found = new Map<number, FoundSong>()
  for (const song of [
    ...withEachWord.filter(({ via }) => via === 'title'),
    ...byKeyword,
    ...findWithSlips(songs, words),
    ...findCalledLike(songs, words),
    ...withEachWord,
  ])
    if (!found.has(song.id)) found.set(song.id, song)
  return found.size > 0 ? [...found.values()] : findShortNames(songs, words)
}

const SHORT_NAME = /^\p{Script=Han}{3}$/u

/**
 * Many songs have names of three characters, of which whoever types by ear easily gets one wrong. In a text that would be
 * too much like anything, so it counts for whole names, and only where nothing else is found.
 */
function findShortNames(songs: readonly PlainSong[], words: string): FoundSong[] {
  if (!SHORT_NAME.test(words)) return []
  const isLike = (name: string) =>
    name.length === words.length && [...name].filter((letter, at) => letter !== words[at]).length === 1
  const own = songs.filter(({ title }) => isLike(title))
  const others = songs.filter((song) => !own.includes(song) && song.names.split('|').some(isLike))
  return [...own, ...others].map(({ id }) => ({ id, via: 'title' }))
}

/** Shorter names, as "God", begin all sorts of sentences. */
const SHORTEST_NAME = 4

/**
 * Songs are often called by how they begin, and sung in more than one translation: whoever types the first line of
 * another one has at least begun with the name. The longest one comes first, and among equals a song's own title.
 */
function findCalledLike(songs: readonly PlainSong[], words: string): FoundSong[] {
  const lengthIn = (name: string) =>
    name.length >= SHORTEST_NAME && words.startsWith(name) ? name.length : 0
  return songs
    .map(({ id, title, names }) => ({
      id,
      length: Math.max(...names.split('|').map(lengthIn)),
      ownLength: lengthIn(title),
    }))
    .filter(({ length }) => length > 0)
    .sort((one, other) => other.length - one.length || other.ownLength - one.ownLength)
    .map(({ id }) => ({ id, via: 'title' }))
}

/** The fewest slips first, and among equals a song's own title, then its other names, then its lyrics. */
function findWithSlips(songs: readonly PlainSong[], words: string): FoundSong[] {
  return songs
    .flatMap(({ id, title, names, lyrics }) => {
      const slips = [title, names, lyrics].map((text) => countSlips(text, words) ?? Number.POSITIVE_INFINITY)
      const fewest = Math.min(...slips)
      return Number.isFinite(fewest) ? { id, fewest, place: slips.indexOf(fewest) } : []
    })
    .sort((one, other) => one.fewest - other.fewest || one.place - other.place)
    .map(({ id, place }) => ({ id, via: place === 2 ? 'lyrics' : 'title' }))
}

/**
 * Songs that have every word, wherever it stands: "grace wretch", "Wesley born". People remember how a song begins, so
 * those that have them all the soonest come first.
 */
function findWithEachWord(songs: readonly PlainSong[], parts: readonly string[]): FoundSong[] {
  if (parts.length < 2) return []
  return songs
    .flatMap(({ id, names, author, lyrics }) => {
      const text = `${names}${author}|${lyrics}`
      const places = parts.map((part) => text.indexOf(part))
      if (places.includes(-1)) return []
      const last = Math.max(...places)
      return { id, via: last < names.length ? ('title' as const) : ('lyrics' as const), last }
    })
    .sort((one, other) => one.last - other.last)
    .map(({ id, via }) => ({ id, via }))
}
