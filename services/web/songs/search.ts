import type { PlatformDatabase } from '../../database'
import type { CatalogueSong } from './catalogue'
import { makeVector } from './vectors'
import { type FoundSong, findByWords, toPlainParts } from './word-index'

/** What a song says, when it is sung, how people would ask for it, and its very words. */
export const SONG_VECTORS = ['summary', 'scenario', 'colloquial', 'lyrics'] as const

export type SongVectors = Readonly<Record<(typeof SONG_VECTORS)[number], readonly number[]>>

/**
 * The text behind each vector. Every one tells everything and one thing twice more, since a song that is missing among
 * the nearest of one kind falls far behind.
 */
export function describeSong(song: CatalogueSong): Readonly<Record<keyof SongVectors, string>> {
  const { title, otherTitle, knownAs, summary, themes, occasions, keywords, lyrics } = song
  const all = [title, otherTitle, ...knownAs, summary, ...themes, ...occasions, ...keywords].join(', ')
  const emphasise = (...texts: readonly string[]) => [all, ...texts, ...texts].join(', ')
  return {
    summary: emphasise(summary, ...themes),
    scenario: emphasise(...occasions),
    colloquial: emphasise(...keywords),
    lyrics: `${all}, ${lyrics}`,
  }
}

/**
 * How alike two songs are is told by the distance of their summaries, on a scale made for language models. Words that
 * are only counted lie further apart; shorter vectors bring them as near.
 */
const SUMMARY_LENGTH = 0.4

export function makeSongVectors(song: CatalogueSong): SongVectors {
  const { summary, scenario, colloquial, lyrics } = describeSong(song)
  return {
    summary: makeVector(summary).map((value) => value * SUMMARY_LENGTH),
    scenario: makeVector(scenario),
    colloquial: makeVector(colloquial),
    lyrics: makeVector(lyrics),
  }
}

const WEIGHTS: Readonly<Record<keyof SongVectors, number>> = {
  summary: 0.75,
  scenario: 0.2,
  colloquial: 0.35,
  lyrics: 0.15,
}

export interface Hit {
  readonly song: CatalogueSong
  /** 0 to 1 */
  readonly score: number
  readonly via: FoundSong['via'] | 'meaning'
}

const SCORES: Readonly<Record<FoundSong['via'], number>> = {
  title: 1,
  'first line': 0.95,
  lyrics: 0.9,
  author: 0.85,
  keyword: 0.8,
}

/** Songs that have the words themselves. */
export function searchByWords(
  database: PlatformDatabase,
  songs: readonly CatalogueSong[],
  query: string,
): Hit[] {
  const byId = new Map(songs.map((song) => [song.id, song]))
  return findByWords(database, toPlainParts(query)).flatMap(({ id, via }) => {
    const song = byId.get(id)
    return song ? [{ song, score: SCORES[via], via }] : []
  })
}

/** Songs that mean what is asked for, the closest first. */
export function searchByMeaning(
  songs: readonly CatalogueSong[],
  vectorsOf: (song: CatalogueSong) => SongVectors,
  wanted: readonly number[],
): Hit[] {
  const closeness = (vector: readonly number[]) =>
    vector.reduce((sum, value, place) => sum + value * (wanted[place] ?? 0), 0)
  return songs
    .map((song): Hit => {
      const vectors = vectorsOf(song)
      const score = SONG_VECTORS.reduce((sum, kind) => sum + WEIGHTS[kind] * closeness(vectors[kind]), 0)
      return { song, score, via: 'meaning' }
    })
    .filter(({ score }) => score > 0)
    .sort((one, other) => other.score - one.score)
}
