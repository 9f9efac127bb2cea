/*
 * Puts the songs of the resources folder into a word index in memory and checks which songs a
 * typed question brings up, and in what order. The index is written once while the module loads,
 * so all tests read the same database. A question passes through toPlainParts before findByWords
 * looks it up, and the ids that come back are turned into songs again by their place in one array.
 */
import { join } from 'node:path'
import Database from 'better-sqlite3-multiple-ciphers'
import { Converter } from 'opencc-js'
import { afterAll, expect, test } from 'vitest'
import { readSongFolder } from './song-folder'
import { findByWords, toPlainParts, writeWordIndex } from './word-index'

const { songs } = readSongFolder(join(import.meta.dirname, '../../../resources/songs'))
/**
 * The id is the song's position in this array, and find looks hits up with all[id]. Sorting or
 * filtering the array once the index is written would pair hits with the wrong songs.
 */
const all = [...songs.values()].map((song, id) => ({
  ...song,
  id,
  otherTitles: [song.otherTitle, ...song.knownAs].filter(Boolean).join('; '),
  keywords: [...song.occasions, ...song.themes, ...song.keywords],
}))
const database = new Database(':memory:')
writeWordIndex(database, all)
afterAll(() => void database.close())

const find = (words: string) => findByWords(database, toPlainParts(words)).map(({ id }) => all[id])

const toTraditional = Converter({ from: 'cn', to: 't' })
const typings = [
  ['as it is written', (text: string) => text],
  ['in Traditional characters', toTraditional],
  ['without marks and blanks', (text: string) => text.replaceAll(/[\s\p{P}]/gu, '')],
  ['in capitals', (text: string) => text.toUpperCase()],
] as const

test.each(typings)(
  'every song is among the first five by its title and its first line, typed %s',
  (_name, type) => {
    const missing = all.filter((song) => {
      const firstLine = song.lyrics.split('\n', 1)[0]
      // One failing question is enough to list a song. includes compares by identity, which works
      // because find hands out the very objects of this array.
      return [song.title, firstLine].some((words) => !find(type(words)).slice(0, 5).includes(song))
    })
    expect(missing.map(({ title }) => title)).toEqual([])
  },
)

test.each([
  ['何等恩友', '有友如耶稣'],
  ['詩篇23篇', '耶和华是我的牧者'],
  ['when peace like a river', 'It Is Well with My Soul'],
  ['奇异恩典', '奇异恩典'],
  ['平安夜圣善夜', '平安夜'],
  ['更近我主', '与主更近'],
  ['joy world', 'Joy to the World'],
  // As other hymnals begin them.
  ['何等恩友慈仁救主', '有友如耶稣'],
  ['圣哉圣哉圣哉全能大主宰', '圣哉 圣哉 圣哉'],
])('"%s" finds %s first', (words, title) => {
  expect(find(words)[0]?.title).toBe(title)
})

test.each([
  ['amazing grase', ['Amazing Grace', '奇异恩典']],
  ['slient night', ['Silent Night', '平安夜']],
  ['奇異恩點', ['奇异恩典', 'Amazing Grace']],
  ['耶和华是我牧者', ['耶和华是我的牧者']],
  ['没有这样的一句', []],
  ['三衣颂', ['三一颂', 'Praise God, from Whom All Blessings Flow']],
  ['平按夜', ['平安夜', 'Silent Night']],
  ['wretch grace', ['Amazing Grace']],
  ['牛顿 盲眼', ['奇异恩典']],
  [
    'sound sweet grace',
    ['Amazing Grace', 'How Sweet the Name of Jesus Sounds', 'My Hope Is Built on Nothing Less'],
  ],
])('with a slip of the keys or the memory, "%s" still finds %j', (words, titles) => {
  // The whole list is compared in order, so one song too many fails just like a lost one.
  expect(find(words).map(({ title }) => title)).toEqual(titles)
})

test.each(['圣餐', '聖餐', '复活节', '婚礼', "Lord's Supper"])(
  'songs for %s are found, behind those that have the words',
  (words) => {
    const places = findByWords(database, toPlainParts(words)).map(({ via }) => via)
    expect(places.filter((via) => via === 'keyword').length).toBeGreaterThan(1)
    // With title, title, keyword, keyword this compares 1 with 2. Without a title hit lastIndexOf
    // gives -1, which passes too; the line above makes sure that indexOf finds a keyword.
    expect(places.lastIndexOf('title')).toBeLessThan(places.indexOf('keyword'))
  },
)

test.each([
  ['葬礼', 'funeral'],
  ['受难节', 'Good Friday'],
  ['communion', "Lord's Supper"],
])('%s finds all that %s finds', (word, other) => {
  const titles = find(word).map(({ title }) => title)
  const byKeyword = findByWords(database, toPlainParts(other)).filter(({ via }) => via === 'keyword')
  expect(byKeyword.length).toBeGreaterThan(5)
  // Order doesn't matter here, and the first word may find more songs than the second one does.
  expect(titles).toEqual(expect.arrayContaining(byKeyword.map(({ id }) => all[id].title)))
})

test.each(['Easter', 'Christmas Eve', 'New Year', '众圣徒日'])(
  'songs for %s come before those that only have something like it',
  (words) => {
    const [first] = findByWords(database, toPlainParts(words))
    expect(first.via).toBe('keyword')
  },
)

test('a title comes before a first line, that before a word in the middle, and an author brings all songs', () => {
  const places = findByWords(database, toPlainParts('主啊')).map((found) => found.via)
  // A Set keeps the order of first insertion, so each name stands where its first hit came.
  expect([...new Set(places)]).toEqual(['title', 'first line', 'lyrics'])
  expect(find('范妮·克罗斯比').length).toBeGreaterThan(3)
  expect(find('，')).toEqual([])
})
