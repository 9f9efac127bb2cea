/*
 * Checks how a song's text is read: its sections, pages and repeats, the problems named for faulty
 * files, and a folder with a file in another encoding. Most cases put a few lines of words under
 * one shared header, so the line numbers in the expected messages depend on its length. The last
 * test reads the folder of shipped songs itself.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { readSongFile } from './song-file'
import { readSongFolder } from './song-folder'

const header = `title: 晨光
author: 某人
source: 诗集
year: 1820
language: zh
themes: 早晨、感恩
summary: 早晨向主感恩。`

const song = (words: string, more = '') => `${header}\n${more}\n\n${words}\n`

test('a song names its sections once and is sung with its repeats', () => {
  const { lyrics, lyricsAsSung, themes, composer } = readSongFile(
    song('[一]\n晨光照耀\n\n我心歌唱\n[副歌]\n哈利路亚\n[二]\n夜幕低垂\n[副歌]\n'),
  )
  expect(lyrics).toBe('晨光照耀\n\n我心歌唱\n\n哈利路亚\n\n夜幕低垂')
  // The second [副歌] has no words and so repeats the first. Without any repeat the field is null,
  // as the last check shows.
  expect(lyricsAsSung).toBe(`${lyrics}\n\n哈利路亚`)
  expect(themes).toEqual(['早晨', '感恩'])
  expect(composer).toBeNull()
  expect(readSongFile(song('[一]\n晨光照耀')).lyricsAsSung).toBeNull()
})

test.each([
  ['no words', header, 'there are no words'],
  ['a repeated section that never had words', song('[副歌]\n[一]\n晨光'), 'line 10: [副歌] has no words'],
  [
    'a section written twice',
    song('[一]\n晨光\n[一]\n夜幕'),
    'line 12: [一] has its words in line 10 already',
  ],
  ['a misspelt field', song('[一]\n晨光', 'composr: 某人'), 'line 8: "composr" is none of title'],
  ['a line that belongs to no section', song('晨光照耀'), 'line 10 is neither'],
  ['a page that fills the screen', song(`[一]\n${'晨光\n'.repeat(7)}`), 'a page of 7 lines'],
  ['marks in Chinese lyrics', song('[一]\n晨光，照耀'), 'without marks'],
  ['an unknown language', song('[一]\n晨光').replace('zh', 'cn'), 'the language is none of'],
])('%s is named', (_name, text, problem) => {
  // A string given to toThrow only has to be part of the message, which joins all problems of the
  // file.
  expect(() => readSongFile(text)).toThrow(problem)
})

test('a song that Windows has saved as "Unicode" is read like any other', () => {
  const folder = mkdtempSync(join(tmpdir(), 'selvane-songs-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  // Written as utf16le, the leading mark becomes the bytes FF FE.
  writeFileSync(join(folder, 'light.txt'), `\uFEFF${song('[一]\n晨光照耀')}`, 'utf16le')
  const { songs, problems } = readSongFolder(folder)
  expect(problems).toEqual([])
  expect(songs.get('light')?.title).toBe('晨光')
})

test('every song that ships can be read and is free to sing', () => {
  const { songs, problems } = readSongFolder(join(import.meta.dirname, '../../../resources/songs'))
  expect(problems).toEqual([])
  const tooYoung = [...songs].filter(([, { year }]) => year > 1925).map(([name]) => name)
  expect(tooYoung).toEqual([])
})
