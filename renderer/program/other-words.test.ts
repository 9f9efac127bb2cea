import { beforeAll, expect, test } from 'vitest'
import { loadCharacters, toTraditional } from '../texts/traditional'
import { hasOtherWords } from './other-words'

const files = import.meta.glob<string>('../../resources/songs/[a-o]*.txt', {
  query: '?raw',
  import: 'default',
  eager: true,
})
const songs = Object.values(files).map((text) => text.slice(text.indexOf('\n\n')).replace(/^\[.*\]$/gm, ''))

beforeAll(loadCharacters)

test('no song of the catalogue passes for another one', () => {
  const mistaken = songs.flatMap((song, index) =>
    songs.slice(index + 1).filter((other) => !hasOtherWords(song, other)),
  )
  expect(mistaken).toEqual([])
})

test.each<[string, (song: string) => string]>([
  ['written in the other script', toTraditional],
  ['without its marks', (song) => song.replace(/[，。！？,.!?;:]/gu, ' ')],
  ['with a word corrected in each line', (song) => song.replace(/^(\S{2,})(.{3})/gmu, '$1')],
  ['without all verses but the last', (song) => song.trim().split('\n\n').at(-1)!],
  ['with a second language below its own', (song) => `${song}\n\n${songs[0]}`],
])('a song is the same %s', (_name, change) => {
  expect(songs.filter((song) => hasOtherWords(song, change(song)))).toEqual([])
})

test('too little is typed yet to tell', () => {
  expect(hasOtherWords('奇异恩典 何等甘甜', '万古磐')).toBe(false)
  expect(hasOtherWords('奇异恩典 何等甘甜', '')).toBe(false)
})
